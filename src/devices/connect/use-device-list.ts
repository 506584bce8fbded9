import { computed, ref } from 'vue';
import { deviceService } from '@/platform/bridge';
import { logger } from '@/platform/logger';
import { useMessageStore } from '@/platform/message-store';
import { postMessageToMain } from '@/platform/view-messages';
import { CONNECT_TYPE, DTDeviceMode, PROCESSING_EVENT } from '@/protocol/processing';
import { COMMON_VIEW_EVENT, PROJECT_VIEW_EVENT } from '@/protocol/view-events';
import { useEditorStore } from '@/project/stores/editor-store';
import type { DeviceInfo } from '@/project/device-extension';
import { t } from '@/texts';
import { waysTo } from '../connector/connect-machine';
import type { SwitchEntry } from '../connector/connector-state';
import { useConnectorStore } from '../connector/connector-store';
import { distinctName, usedKeyOf } from '../connector/instance-id';
import { ExtIndexDBWrapper } from '../used-devices';
import { chooseMachine, isBusy } from './choose-machine';
import { showConnectFailure } from './failure-messages';

export type MachineState = 'notConnected' | 'connected' | 'processing';

const KINDS: Record<string, 'device.connect.usb' | 'device.connect.wifi' | 'device.connect.eth'> = {
  [CONNECT_TYPE.SERIAL]: 'device.connect.usb',
  [CONNECT_TYPE.USB]: 'device.connect.usb',
  [CONNECT_TYPE.WIFI]: 'device.connect.wifi',
  [CONNECT_TYPE.ETH]: 'device.connect.eth',
};

const STATES = {
  processing: 'device.list.in_processing',
  connected: 'device.list.connected',
  notConnected: 'device.list.un_connected',
} as const;

/** Milliseconds. Nobody waits for a page that has crashed. */
const ANSWER_LIMIT = 1000;
const NOT_AT_WORK: unknown[] = [PROCESSING_EVENT.DISCONNECT, PROCESSING_EVENT.FINISH_PROCESS];

/** As far as the list of jobs knows. */
async function isAtWork(instanceId: string): Promise<boolean> {
  const { processingTasks = [] } = (await postMessageToMain(COMMON_VIEW_EVENT.GetLocalTasks)) ?? {};
  return processingTasks.some(
    ({ extInstanceId, currentStatus }) =>
      usedKeyOf(String(extInstanceId)) === usedKeyOf(instanceId) && !NOT_AT_WORK.includes(currentStatus),
  );
}

/** What the list of used machines does with them. */
export function useDeviceList() {
  const connector = useConnectorStore();
  const isConnecting = ref(false);
  /** After a failure: whether to look for the machine in the connect dialog. */
  const isAsking = ref(false);

  function stateOf(instanceId: string): MachineState {
    const { isInProcessing, isInTjProcessing } = connector.data[instanceId] ?? {};
    if (isInProcessing || isInTjProcessing) return 'processing';
    return connector.getExtById(instanceId)?.connected ? 'connected' : 'notConnected';
  }
  /** Of a connection that is there: one that was lost leaves the machine at work. */
  const kindOf = (instanceId: string) =>
    connector.getExtById(instanceId)?.connected ? KINDS[connector.data[instanceId]?.type ?? ''] : undefined;

  const canSleep = (instanceId: string): boolean => {
    const ext = connector.getExtById(instanceId);
    const isAwake = connector.getCurrentDataById(instanceId)?.status !== DTDeviceMode.P_SLEEP;
    return ext?.connected === true && ext.deviceInfo.isTjDevice === true && Boolean(ext.toggoleSleepOrWake) && isAwake;
  };

  async function switchTo(entry: SwitchEntry): Promise<void> {
    if (isBusy()) return;
    const choice = chooseMachine();
    try {
      const ext = await connector.loadExt(entry.instanceId, entry as Partial<DeviceInfo>);
      if (choice.isToFollow(ext)) await connector.updateCurrentInstanceId(ext);
    } catch (error) {
      choice.giveUp();
      logger.error('=> switch device', error);
      useMessageStore().pushMessage({ type: 'error', contentI18nKey: 'device.connect.connect_failed' });
    }
  }

  async function connectCurrent(): Promise<void> {
    const { ext, currentData } = connector;
    if (!ext || isConnecting.value) return;
    const choice = chooseMachine();
    isConnecting.value = true;
    try {
      const options = { ...currentData, extId: ext.id, instanceId: ext.instanceId, from: 'list' as const };
      const back = await connector.connectExtByList(waysTo(ext.instanceId), options);
      if (choice.isToFollow(back)) await connector.updateCurrentInstanceId(back);
    } catch (error) {
      choice.giveUp();
      logger.error('=> connect from list', error);
      showConnectFailure(currentData?.type);
      isAsking.value = true;
    } finally {
      isConnecting.value = false;
    }
  }

  async function disconnect(instanceId: string): Promise<void> {
    const ext = connector.getExtById(instanceId);
    const record = connector.data[instanceId];
    if (ext) ext.deviceInfo = { shouldTryConnect: false };
    if (record) {
      record.shouldTryConnect = false;
      if (record.connectIdentity) await deviceService.closeConnect(record.connectIdentity);
    }
    if (instanceId === connector.currentInstanceId) ext?.onDisconnectDevice?.();
  }

  /** Only what no open project works with. One whose page has crashed says nothing, but its job may go on. */
  async function forget(instanceId: string): Promise<void> {
    const ids = (await postMessageToMain(COMMON_VIEW_EVENT.GetAllTabId)) ?? [];
    const isUsedIn = (projectId: string) =>
      postMessageToMain(PROJECT_VIEW_EVENT.CheckIsProcessingDevice, { projectId, instanceId }, ANSWER_LIMIT);
    const answers = await Promise.all([isAtWork(instanceId), ...ids.map(id => isUsedIn(id).catch(() => false))]);
    if (answers.some(answer => answer === true))
      useMessageStore().pushMessage({ type: 'warning', contentI18nKey: 'device.list.delete_device_tip' });
    else await ExtIndexDBWrapper.getInstance().remove(usedKeyOf(instanceId));
  }

  const used = computed(() => Object.entries(connector.usedDevices).map(([id, { name }]) => ({ id, name })));
  const nameOf = (instanceId: string, { snCode, name }: { snCode?: unknown; name?: unknown }) =>
    snCode ? distinctName(instanceId, String(name ?? ''), used.value) : t('device.list.unknown');
  const currentState = computed(() => stateOf(connector.currentInstanceId));
  const currentName = computed(() => nameOf(connector.currentInstanceId, connector.deviceInfo));

  return {
    isConnecting,
    isAsking,
    stateOf,
    kindOf,
    canSleep,
    switchTo,
    connectCurrent,
    disconnect,
    forget,
    sleep: (instanceId: string) => connector.getExtById(instanceId)?.toggoleSleepOrWake?.(DTDeviceMode.P_SLEEP),
    nameOf,
    currentState,
    currentName,
    currentHint: computed(() => `${currentName.value} - ${t(STATES[currentState.value])}`),
    openList(): void {
      useEditorStore().exitCanvasAllEditing();
      connector.toggleConnectModalVisible(true);
    },
    /** To look for a machine that isn't connected. */
    openSearch(): void {
      useEditorStore().exitCanvasAllEditing();
      connector.updateConnectVisible(true);
    },
  };
}
