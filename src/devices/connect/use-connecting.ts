import { ref } from 'vue';
import { gtmButtonClick, gtmDialogShow } from '@/platform/analytics/application-events';
import { deviceService } from '@/platform/bridge';
import { logger } from '@/platform/logger';
import { useMessageStore } from '@/platform/message-store';
import { useNetwork } from '@/platform/use-network';
import { postMessageToMain } from '@/platform/view-messages';
import { CONNECT_TYPE } from '@/protocol/processing';
import { COMMON_VIEW_EVENT } from '@/protocol/view-events';
import type { DeviceExtension } from '@/project/device-extension';
import { areJobScreensShown } from '@/project/job-screens';
import { isIP } from '@/protocol/device-address';
import type { TextKey } from '@/texts';
import { useConnectorStore } from '../connector/connector-store';
import { NOT_INSTALLED } from '../extension/ext-manager';
import { showNetworkSetupHint } from '../guide/notices';
import { showConnectFailure, showWeakSignal, WEAK_SIGNAL } from './failure-messages';
import type { FoundMachine } from './found-machine';
import { useLocalDeviceIpsStore } from './local-device-ips';
import { TABS, type ConnectTab } from './tabs';

/** Answers of the tab bar, which fetches a missing package. */
const CANCELLED = 2;

const say = (type: 'info' | 'error', contentI18nKey: TextKey) =>
  useMessageStore().pushMessage({ type, contentI18nKey });

/**
 * Whether the current machine works on a job; then nothing is switched. One that was lost may be back at another port, or
 * another one has to do.
 */
export function isBusy(): boolean {
  const { ext } = useConnectorStore();
  if (!ext?.connected || !ext.isInProcessing || !ext.hasUploadGcode) return false;
  say('info', 'v2_5.wait_switching_device');
  return true;
}

/** The last one is at the end. */
let choices: object[] = [];

/**
 * Chooses a machine, which answers in its own time. Until then somebody may choose another one, or go on to a job with
 * the present one: whether the project still follows is decided when it's there.
 */
export function chooseMachine() {
  const connector = useConnectorStore();
  const wasAtJob = areJobScreensShown();
  const choice = {
    isToFollow(ext: DeviceExtension): boolean {
      if (!connector.ext || ext === connector.ext) return true;
      const isAtJob = areJobScreensShown() && !wasAtJob;
      return choice === choices.at(-1) && !isAtJob && !isBusy();
    },
    /** It can't be reached: the one before may still come. */
    giveUp: () => void (choices = choices.filter(other => other !== choice)),
  };
  choices.push(choice);
  return choice;
}

/** What happens after a click on a machine or an address. */
export function useConnecting(currentTab: () => ConnectTab) {
  const connector = useConnectorStore();
  const addresses = useLocalDeviceIpsStore();
  const loadingIds = ref<string[]>([]);
  const isConnectingAddress = ref(false);

  /** The package of the model has to come first. Whether it is worth trying again. */
  async function fetchPackage(): Promise<boolean> {
    if (!useNetwork().isOnline.value) {
      say('error', 'v2_4.please_connect_network');
      return false;
    }
    gtmDialogShow({ name: 'pluginDownloading' });
    const answer = await postMessageToMain(COMMON_VIEW_EVENT.DownloadExt, undefined, 0);
    return answer !== undefined && answer !== CANCELLED;
  }

  async function makeCurrent(ext: DeviceExtension, isKnown: boolean): Promise<void> {
    const tab = currentTab();
    const needsHint = tab === TABS.USB && !isKnown;
    await connector.updateCurrentInstanceId(ext, {
      onDone: () => needsHint && showNetworkSetupHint(ext),
      onCancel: () => needsHint && showNetworkSetupHint(ext, { afterGuide: true }),
    });
    connector.updateConnectVisible(false);
    connector.toggleConnectModalVisible(false);
  }

  async function connect(machine: FoundMachine): Promise<void> {
    const { extId, connectIdentity, type } = machine;
    if (!extId || loadingIds.value.includes(connectIdentity) || isBusy()) return;
    const tab = currentTab();
    const used = Object.values(connector.usedDevices);
    const choice = chooseMachine();
    loadingIds.value.push(connectIdentity);
    let isToRepeat = false;
    try {
      const ext = await connector.connectExt({ ...machine, extId, from: 'connect' });
      if (type === CONNECT_TYPE.WIFI) addresses.add({ ip: connectIdentity, ...machine });
      if (!choice.isToFollow(ext)) return;
      const { snCode, signalStrength } = ext.deviceInfo;
      await makeCurrent(
        ext,
        used.some(record => record.snCode === snCode),
      );
      const isChecked = ext.updateVersionMatchConfig()?.wifiStrength;
      if (isChecked && type === CONNECT_TYPE.WIFI && signalStrength < WEAK_SIGNAL) showWeakSignal();
    } catch (error) {
      if ((error as { code?: unknown }).code === NOT_INSTALLED)
        isToRepeat = await fetchPackage().catch(reason => {
          logger.error('=> download ext', reason);
          return false;
        });
      else {
        logger.error('=> connect', connectIdentity, error);
        const way = tab === TABS.USB ? CONNECT_TYPE.USB : type;
        showConnectFailure(way, () => gtmButtonClick({ name: 'WIFIFailureAssist' }));
      }
      if (!isToRepeat) choice.giveUp();
    } finally {
      loadingIds.value = loadingIds.value.filter(id => id !== connectIdentity);
    }
    if (isToRepeat) await connect(machine);
  }

  async function connectAddress(text: string): Promise<void> {
    const ip = text.trim();
    if (isConnectingAddress.value || isBusy()) return;
    if (!ip) return say('info', 'device.connect.enter_ip_address');
    if (!isIP(ip)) return say('info', 'device.connect.ip_input_error_massage');
    const choice = chooseMachine();
    isConnectingAddress.value = true;
    try {
      const info = await deviceService.net.getInfoByIp(ip);
      if (!info?.extId) throw new Error(`No machine answers at ${ip}.`);
      addresses.add(info);
      const type = (info.type ?? CONNECT_TYPE.WIFI) as CONNECT_TYPE;
      const ext = await connector.connectExt({
        ...info,
        connectIdentity: ip,
        extId: info.extId,
        type,
        from: 'connect',
      });
      if (choice.isToFollow(ext)) await makeCurrent(ext, true);
    } catch (error) {
      choice.giveUp();
      logger.error('=> connect by address', error);
      say('error', 'device.connect.connect_failed');
    } finally {
      isConnectingAddress.value = false;
    }
  }

  return { loadingIds, isConnectingAddress, connect, connectAddress };
}
