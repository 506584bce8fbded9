import { defineStore } from 'pinia';
import { watch } from 'vue';
import { gtmUpdatePlugin } from '@/platform/analytics/device-events';
import { deviceService } from '@/platform/bridge';
import { logger } from '@/platform/logger';
import { useMessageStore } from '@/platform/message-store';
import { getServiceSettings } from '@/platform/services/service-settings';
import { postMessageToMain } from '@/platform/view-messages';
import { COMMON_VIEW_EVENT } from '@/protocol/view-events';
import { neighbours } from '@/project/neighbours';
import { useProjectStore } from '@/project/stores/project-store';
import { tellTab } from '@/project/tell-tab';
import type { DeviceExtension } from '@/project/device-extension';
import { stopDiscovery } from '../discovery';
import { ExtManager } from '../extension/ext-manager';
import { ExtIndexDBWrapper } from '../used-devices';
import { connecting, getWifiLevel } from './connect-machine';
import { createConnectorState } from './connector-state';
import { followingStatus } from './follow-status';
import { loadExt } from './load-extension';
import { makingCurrent } from './make-current';
import { setLastDisplayData } from './rebuild-parameters';
import { reconnecting } from './reconnect';

/** The machines of a project's view: which one is current, what all have reported, and the way to each. */
export const useConnectorStore = defineStore('connector', () => {
  const state = createConnectorState();
  const { currentInstanceId, data, usedDevices, connectVisible } = state;

  async function downloadExt({ instanceId, callback }: { instanceId: string; callback?: () => void }): Promise<void> {
    const ext = ExtManager.ext(instanceId);
    const { pushMessage, destroyMessage } = useMessageStore();
    const updateInfo = { version: ext?.version, latestVersion: ext?.data.latestVersion, contentId: ext?.contentId };
    try {
      await ExtManager.downloadExt({ instanceId });
      const key = 'downloadExt';
      const onClick = () => {
        destroyMessage({ key, immediateClose: true });
        const href = ext?.config.supportUrls.updateLog || getServiceSettings().extensionUpdateLog;
        if (href) window.open(href, '_blank', 'noopener');
      };
      pushMessage({
        key,
        type: 'success',
        options: { duration: 0, keepAliveOnHover: true, closable: true },
        render: {
          textI18nKey: 'device.common.ext_updated_tip',
          contentI18nArgs: { deviceName: ExtManager.getNameById(ext?.id) ?? ext?.id ?? '' },
          link: { labelI18nKey: 'device.common.check_change_log', onClick },
        },
      });
      gtmUpdatePlugin({ result: 'success', updateInfo });
    } catch (error) {
      logger.error('=> download ext', error);
      pushMessage({ type: 'error', contentI18nKey: 'v2_4.download_failed' });
      gtmUpdatePlugin({ result: 'fail', fail_reason: String(error), updateInfo });
    } finally {
      callback?.();
    }
  }
  const checkExtShouldUpdate = (instanceId: string) => ExtManager.checkShouldUpdate(instanceId);

  function actionAfterActive(ext: DeviceExtension, previous: string): void {
    ext.onActive(previous === ext.instanceId ? undefined : ExtManager.ext(previous));
    if (!ext.connected) void reconnects.tryToConnectExt(ext, 'actionAfterActive');
  }

  const connects = connecting(state);
  const switches = makingCurrent(state, { checkExtShouldUpdate, downloadExt, actionAfterActive });
  const reconnects = reconnecting(state, { ...connects, ...switches });
  const statuses = followingStatus(state);

  async function updateUsedDevices(): Promise<void> {
    // What is installed decides which of them can be shown.
    await ExtManager.init();
    const records = await ExtIndexDBWrapper.getInstance().getAllData();
    const before = usedDevices.value;
    usedDevices.value = Object.fromEntries(records.map(record => [record.instanceId, record]));
    // Another project may have given a machine a new name.
    for (const ext of ExtManager.exts) {
      const { name } = usedDevices.value[ext.usedInstanceId] ?? {};
      if (name && name !== before[ext.usedInstanceId]?.name) ext.deviceInfo = { name };
    }
  }

  // Without a machine the project has the window's whole width.
  watch(
    state.isEmptyDevice,
    isEmpty => {
      if (isEmpty)
        Promise.resolve(postMessageToMain(COMMON_VIEW_EVENT.FullProjectView, { full: false })).catch(() => {});
    },
    { immediate: true },
  );

  // Its tab names the machine.
  watch(
    () => [state.extId.value, String(state.currentPower.value)] as const,
    ([extId, power]) => {
      if (!extId) return;
      void tellTab({ id: useProjectStore().projectID, extId, power: power === '0' ? '' : power });
    },
  );

  /** While a dialog was open nobody looked for the machine, which may have been plugged in meanwhile. */
  function searchBehindDialogs(): void {
    if (!connectVisible.value && !state.connectDeviceModalVisible.value) reconnects.tryAgainNow();
  }

  return {
    ...state,
    ...connects,
    ...switches,
    ...reconnects,
    ...statuses,
    loadExt,
    downloadExt,
    checkExtShouldUpdate,
    actionAfterActive,
    setLastDisplayData,
    getWifiLevel,
    updateUsedDevices,
    usbList: deviceService?.usbList,
    async wifiList(request: Parameters<typeof deviceService.net.list>[0]) {
      await stopDiscovery();
      return deviceService.net.list(request);
    },
    netList: () => deviceService.ethList(),
    updateConnectVisible(visible: boolean): void {
      connectVisible.value = visible;
      void stopDiscovery();
      searchBehindDialogs();
    },
    toggleConnectModalVisible(visible: boolean): void {
      state.connectDeviceModalVisible.value = visible;
      searchBehindDialogs();
    },
    toggleProcessEntranceVisible(visible: boolean): void {
      state.processSettingEntranceVisible.value = visible;
    },
    printData(): void {
      const jobs = neighbours.job.useProcessingStore?.().data;
      logger.info('=> connector', currentInstanceId.value, ExtManager.getInstanceIds(), Object.keys(jobs ?? {}), data);
    },
  };
});
