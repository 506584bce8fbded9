import { logger } from '@/platform/logger';
import { useMessageStore } from '@/platform/message-store';
import type { PROCESSING_EVENT } from '@/protocol/processing';
import { ALL_PROJECT_VIEW_EVENT, ALL_VIEW_EVENT, BROWSER_VIEW_EVENT, PROJECT_VIEW_EVENT } from '@/protocol/view-events';
import type { MessageHandlers } from '@/platform/event-manager';
import { neighbours } from '@/project/neighbours';
import type { DeviceExtension } from '@/project/device-extension';
import { isActiveTab, isOwn } from '@/project/own-tab';
import { translate } from '@/texts';
import { waysTo, type ConnectOrigin } from '../connector/connect-machine';
import { chooseMachine } from '../connect/choose-machine';
import { useConnectorStore } from '../connector/connector-store';
import { ExtManager } from '../extension/ext-manager';
import { configTaskAfterExtGuide, createGuideSafetyNotify, sendNotice } from '../guide/notices';
import { isGuideUnderWay, useProjectGuideStore } from '../guide/project-guide-store';

const jobs = () => neighbours.job.useProcessingStore?.();
const current = () => useConnectorStore().ext;

function extOf(instanceId: string): DeviceExtension {
  const ext = ExtManager.ext(instanceId);
  if (!ext) throw new Error(`The machine "${instanceId}" is not known here.`);
  return ext;
}

function connectAgain(instanceId: string): Promise<DeviceExtension> {
  const { extId = instanceId.split(':')[0], ...record } = neighbours.device.usedDevices?.[instanceId] ?? {};
  const from: ConnectOrigin = 'EventManager';
  return useConnectorStore().connectExtByList(waysTo(instanceId), { ...record, extId, instanceId, from });
}

/** One machine may serve several packages for a moment, while it is being recognised. */
const extsOn = (connectIdentity: string) =>
  [...ExtManager.exts].filter(({ device }) => device?.connectIdentity === connectIdentity);

/** The garment printer of a task, if it is one and, where asked, works in this view. */
function printerOf(instanceId: string, mustBeActive = false): DeviceExtension | undefined {
  const ext = ExtManager.ext(instanceId) ?? current();
  return ext?.deviceInfo.isTjDevice && (!mustBeActive || ext.activeView) ? ext : undefined;
}

/** What machines and the host say to the project's view. */
export const deviceMessages: MessageHandlers = {
  // ---- the life of the view
  [BROWSER_VIEW_EVENT.BrowserViewActive]: () => current()?.onViewActive(),
  [BROWSER_VIEW_EVENT.BrowserViewExtInActive]({ data }) {
    for (const ext of ExtManager.exts) ext.onViewInActive(data);
  },
  [BROWSER_VIEW_EVENT.BrowserViewDestroy]: () => current()?.dispose(),
  async [BROWSER_VIEW_EVENT.ChangeTab]({ data }) {
    if (isOwn(data?.id)) await current()?.onPageActive(data.needInitDeviceInfo);
  },
  [ALL_VIEW_EVENT.AddNewViewProject]() {
    // Sending takes minutes over a cable, is called off nowhere else, and the machine begins by itself afterwards.
    if (!current()?.isUploadingGCode) jobs()?.leaveScreens();
  },

  // ---- machines
  usbChange: ({ data }) => void (data?.status === 'add' && useConnectorStore().tryAgainNow()),
  [ALL_VIEW_EVENT.UpdateUsedDevice]: () => useConnectorStore().updateUsedDevices(),
  [BROWSER_VIEW_EVENT.DeviceMessage]({ data: { connectIdentity, msg, id } }) {
    for (const ext of extsOn(connectIdentity)) {
      ext.latestDeviceMessageId = id ?? '';
      ext.deviceCmdParsing(msg);
      if (!ext.connected)
        useConnectorStore()
          .followAgain(ext)
          .catch(error => logger.warn('=> follow again', error));
    }
  },
  [BROWSER_VIEW_EVENT.DeviceError]({ data: { connectIdentity, error } }) {
    if (extsOn(connectIdentity).length) logger.error('设备连接通道异常', error);
  },
  [BROWSER_VIEW_EVENT.DeviceDisconnect]({ data: { connectIdentity, error } }) {
    const connector = useConnectorStore();
    for (const ext of extsOn(connectIdentity).filter(({ connected }) => connected)) {
      jobs()?.pauseTimer(ext);
      ext.onDisconnect(error);
      if (ext.instanceId === connector.currentInstanceId) void connector.tryToConnectExt(ext, 'disConnect');
    }
  },
  async [PROJECT_VIEW_EVENT.ReconnectDevice]({ data: { extInstanceId } }) {
    try {
      await connectAgain(extInstanceId);
      return true;
    } catch (error) {
      logger.warn('=> reconnect device', error);
      return false;
    }
  },
  [PROJECT_VIEW_EVENT.CheckIsProcessingDevice]({ data: { instanceId } }) {
    const { currentInstanceId, data } = useConnectorStore();
    const isBusy = data[instanceId]?.isInProcessing === true || ExtManager.ext(instanceId)?.connected === true;
    return instanceId === currentInstanceId || isBusy;
  },
  [PROJECT_VIEW_EVENT.isCurrentExtProcessing]({ data: { instanceId } }) {
    const ext = current();
    if (!ext?.connected || instanceId === useConnectorStore().currentInstanceId) return false;
    // What is on its way can be called off on its screens alone.
    return ext.isInProcessing || ext.isUploadingGCode;
  },
  async [ALL_VIEW_EVENT.OpenDeviceWifiConfigPanel]() {
    if (!(await isActiveTab())) return;
    const ext = current();
    if (ext?.connected) ext.updateReactiveData('wifiConfigVisible', true);
    else useMessageStore().pushMessage({ type: 'info', contentI18nKey: 'device.status.please_connect_device' });
  },
  getBatchFillSupport: () => Boolean(current()?.batchFill),

  // ---- jobs
  async [PROJECT_VIEW_EVENT.UpdateCurrentInstanceId]({ data: { extInstanceId, taskId = '' } }) {
    const { currentInstanceId, updateCurrentInstanceId } = useConnectorStore();
    const call = () => jobs()?.callProcessing(extInstanceId, taskId);
    // One that was chosen before, and answers only then, takes nobody away from this job.
    const choice = chooseMachine();
    if (extInstanceId === currentInstanceId) return void (await call());
    const known = ExtManager.ext(extInstanceId);
    if (known) return updateCurrentInstanceId(known, { onDone: call });
    // A project that was opened anew may have found another machine. Until this one answers, a job may be on its way to
    // that one, and is called off on its screens alone.
    const ext = await connectAgain(extInstanceId);
    if (choice.isToFollow(ext)) await updateCurrentInstanceId(ext, { onDone: call });
  },
  [PROJECT_VIEW_EVENT.CallProcessing]: ({ data: { extInstanceId, taskId = '' } }) =>
    jobs()?.callProcessing(extInstanceId, taskId),
  [PROJECT_VIEW_EVENT.StartProcess]: ({ data }) => extOf(data.extInstanceId).continueProcess(),
  [PROJECT_VIEW_EVENT.PauseProcess]: ({ data }) => extOf(data.extInstanceId).pauseProcessing(),
  [PROJECT_VIEW_EVENT.CancelProcess]: ({ data }) => extOf(data.extInstanceId).cancelProcessing(),
  [PROJECT_VIEW_EVENT.StopProcess]: ({ data }) => jobs()?.resetTimer(data.extInstanceId),
  [PROJECT_VIEW_EVENT.SetTaskToHistory]({ data }) {
    const ext = ExtManager.ext(data.extInstanceId);
    if (ext) ext.hasUploadGcode = false;
  },

  // ---- tasks of the garment printer
  async [ALL_PROJECT_VIEW_EVENT.CallDTProcessing]({ data }) {
    if (await isActiveTab()) await printerOf(data.extInstanceId, true)?.callProcessing?.(data.taskId ?? '');
  },
  [ALL_PROJECT_VIEW_EVENT.CancelDTTask]: ({ data }) =>
    (printerOf(data.extInstanceId, true) ?? current())?.cancelTjProcessing?.(data.taskId ?? ''),
  [ALL_PROJECT_VIEW_EVENT.PauseDTTask]: ({ data }) => printerOf(data.extInstanceId)?.pauseProcessing(data.taskId ?? ''),
  [ALL_PROJECT_VIEW_EVENT.StartDTTask]: ({ data }) =>
    printerOf(data.extInstanceId)?.startProcessing?.(data.taskId ?? '', (data.status ?? '') as PROCESSING_EVENT),

  // ---- guides
  [ALL_VIEW_EVENT.SkipProjectGuide]({ projectID, fromDevice }) {
    if (isOwn(projectID) && fromDevice) return useProjectGuideStore().runAfterGuideTasks();
  },
  [ALL_VIEW_EVENT.CompleteProjectGuide]({ projectID, fromDevice }) {
    const hasNoGuide = current()?.config.guideConfig === false;
    if (isOwn(projectID) && fromDevice && hasNoGuide) return useProjectGuideStore().runAfterGuideTasks();
  },
  [ALL_VIEW_EVENT.OpenDeviceGuide]({ projectID }) {
    const config = useConnectorStore().currentData?.guideConfig;
    if (isOwn(projectID) && config && !isGuideUnderWay() && !current()?.isInProcessing)
      useProjectGuideStore().prepareGuide(config, true);
  },
  [ALL_VIEW_EVENT.OpenConnectDevice]({ projectID }) {
    if (isOwn(projectID)) useConnectorStore().updateConnectVisible(true);
  },
  async [ALL_VIEW_EVENT.showLearningGuide]({ payload }) {
    if (!(await isActiveTab())) return;
    const { machineType, snCode, noDefinedGuide, storageTimeKey } = payload ?? {};
    const notice = createGuideSafetyNotify({ t: translate, machineType });
    if (storageTimeKey) localStorage.setItem(storageTimeKey, String(Date.now()));
    if (noDefinedGuide) await sendNotice(notice);
    else configTaskAfterExtGuide(notice, snCode ?? '', 'shouldShowSafeConfigNotify');
  },
};
