import { delay } from '@/platform/async';
import { logger } from '@/platform/logger';
import { useMessageStore } from '@/platform/message-store';
import { useSettingsLocal } from '@/platform/settings';
import { SETTING_CACHE_KEYS } from '@/protocol/settings';
import { useDeviceOperation } from '@/project/history/material-operation';
import { neighbours, type SwitchOptions } from '@/project/neighbours';
import { useEditorStore } from '@/project/stores/editor-store';
import { announceChange } from '@/project/announce-change';
import type { DeviceExtension } from '@/project/device-extension';
import { QCanvasManager } from '@/project/canvases/registry';
import { useProjectStorage } from '@/recovery/project-storage';
import { useSwitchExtConfirm } from '../connect/switch-ext-confirm';
import { ExtManager } from '../extension/ext-manager';
import { useProjectGuideStore } from '../guide/project-guide-store';
import type { ConnectorState, StatusRecord } from './connector-state';
import { isEqualPower } from './instance-id';
import { setLastDisplayData, takeKeptSettings } from './rebuild-parameters';

interface Update {
  checkExtShouldUpdate(instanceId: string): Promise<unknown>;
  downloadExt(options: { instanceId: string }): Promise<void>;
  actionAfterActive(ext: DeviceExtension, previous: string): void;
}

/** The parameters are those of the machine that is current, and only making one current binds them. */
function bindDataSource(ext: DeviceExtension): void {
  const { DataSourceManage } = neighbours.job;
  if (!DataSourceManage) return;
  if (DataSourceManage.dataSource) DataSourceManage.update(ext);
  else DataSourceManage.init(ext, QCanvasManager, parametersOf => announceChange({ parametersOf }));
}

const log = (error: unknown) => logger.error('=> switch device', error);

/** What lies in one machine says nothing of another. */
function forgetRecognition(): void {
  const { materials } = neighbours;
  materials.cancelRecognitionMaterial?.();
  materials.showQrRecommendMaterialModal?.(false);
  materials.resetReportData?.();
  materials.resetImgRecommendMaterialList?.();
}

function clearBackdrop(): void {
  const editor = useEditorStore();
  editor.clearCanvasBackdrop();
  editor.setHasCloseImg(false);
}

/** The guide may have selected something itself. */
function endSelection(): void {
  const guide = useProjectGuideStore();
  if (!guide.isGuide && guide.currentStep?.to !== 'canvas') useEditorStore().canvas?.clearSelected();
}

export const makingCurrent = (state: ConnectorState, update: Update) => {
  const { currentInstanceId, data, connectVisible, connectDeviceModalVisible, versionMatchConfig } = state;

  /** The parameters of machines that the user went away from, the last one first. */
  const left: { machine: StatusRecord; parameters: unknown }[] = [];
  /** The machine that was made current last. */
  let entered: DeviceExtension | undefined;

  function compare(ext: DeviceExtension, before: StatusRecord | undefined = data[currentInstanceId.value]) {
    const isOtherModel = Boolean(before?.extId) && before.extId !== ext.id;
    const isOtherPower =
      Boolean(before?.extId) &&
      !isOtherModel &&
      !ext.useEqualPowerInSwitch &&
      !isEqualPower(before.power, ext.deviceInfo.power);
    return { isOtherModel, isOtherPower };
  }

  /** Whoever comes back to a machine finds the parameters that were left with it. */
  function exchangeParameters(ext: DeviceExtension, dataSource: { whatIsLeft(): unknown }): unknown {
    const { extId, power } = data[currentInstanceId.value];
    const place = left.findIndex(({ machine }) => {
      const { isOtherModel, isOtherPower } = compare(ext, machine);
      return !isOtherModel && !isOtherPower;
    });
    const [known] = place < 0 ? [] : left.splice(place, 1);
    left.unshift({ machine: { extId, power }, parameters: dataSource.whatIsLeft() });
    return known?.parameters;
  }

  async function bringUpToDate(ext: DeviceExtension): Promise<void> {
    const answer = (await update.checkExtShouldUpdate(ext.instanceId)) as { shouldUpdate?: boolean } | undefined;
    const isWanted = useSettingsLocal(SETTING_CACHE_KEYS.SettingUpdateDevice).value;
    if (answer?.shouldUpdate && isWanted && !ext.hasUpdatePlugin)
      await update.downloadExt({ instanceId: ext.instanceId });
  }

  function leave(instanceId: string): void {
    state.getExtById(instanceId)?.onInactivate();
    // Coming back to it, they would show the next machine's job.
    neighbours.job.useProcessingStore?.().leaveScreens();
  }

  function enter(ext: DeviceExtension): void {
    entered = ext;
    // Also watchers of a machine that stays have something to do.
    currentInstanceId.value = '';
    currentInstanceId.value = ext.instanceId;
    data[ext.instanceId] ??= { ...ext.deviceInfo };
    neighbours.job.useProcessingStore?.().addState(ext.instanceId);
  }

  /** Job, materials and recovery copy know the machine from now on. */
  function tellOthers({ instanceId }: DeviceExtension): void {
    neighbours.job.useProcessingStore?.().updateTaskId(instanceId);
    Promise.resolve(neighbours.materials.updateLocalMaterial?.()).catch(log);
    useProjectStorage().handleUpdateDevice().catch(log);
  }

  async function apply(
    ext: DeviceExtension,
    { rebuildData = true, closeDialogs = true }: SwitchOptions,
  ): Promise<void> {
    const { materials, job } = neighbours;
    const previous = currentInstanceId.value;
    // One that only comes back, as it does a moment after a project has begun, disturbs nobody's work.
    const isBack = previous === ext.instanceId;
    const { isOtherModel, isOtherPower } = compare(ext);
    forgetRecognition();
    if (!isBack) endSelection();
    if (Array.isArray(ext.deviceInfo.power)) materials.setLaserSource?.('blue');

    const dataSource = job.DataSourceManage?.dataSource;
    const projectData = dataSource?.projectData;
    const isOther = projectData && (isOtherModel || isOtherPower);
    const known = isOther ? exchangeParameters(ext, dataSource) : undefined;
    bindDataSource(ext);
    if (closeDialogs) connectVisible.value = connectDeviceModalVisible.value = false;
    clearBackdrop();
    if (isOtherModel || !previous) bringUpToDate(ext).catch(log);
    if (isOtherModel) useMessageStore().setKeepAlive({ content: null });
    if (!isBack) leave(previous);
    enter(ext);

    if (isOther) useDeviceOperation().clearDeviceHistory();
    const isFirst = !previous && rebuildData;
    const isRestored = isFirst && (await takeKeptSettings(ext));
    if (!isRestored && (isFirst || isOther))
      await setLastDisplayData(projectData, materials.transformParams, materials.localMaterial, known);
    // While a slow disk was writing, the user may have gone on to another one.
    if (entered !== ext) return;
    tellOthers(ext);
    update.actionAfterActive(ext, previous);
    // The next project begins with the machine that was worked with last. One that is connected later tells it itself.
    if (ext.connected && !isBack) ext.updateUsedDevice({}).catch(log);
    versionMatchConfig.value = ext.updateVersionMatchConfig() ?? {};
  }

  /** Resolves when the machine is current, or when the user is asked first. */
  async function updateCurrentInstanceId(
    ext: DeviceExtension | null | undefined,
    options: SwitchOptions = {},
  ): Promise<void> {
    if (!ext) return;
    ExtManager.outputExt();
    const { isOtherModel, isOtherPower } = compare(ext);
    const guide = useProjectGuideStore();
    const isGuided = guide.isGuide && Boolean(ext.config.guideConfig);
    const proceed = async () => {
      await apply(ext, options);
      if (entered === ext) await options.onDone?.();
    };
    if (isOtherPower && isGuided) {
      await proceed();
      guide.reloadFor(ext);
      return;
    }
    if (!isOtherModel && !isOtherPower) return proceed();
    useSwitchExtConfirm().ask({
      type: isOtherModel ? 'extId' : 'power',
      confirm: () => void proceed().catch(log),
      cancel() {
        const current = state.ext.value;
        if (current) bindDataSource(current);
        void options.onCancel?.();
      },
    });
    await delay(0);
  }

  return { updateCurrentInstanceId };
};
