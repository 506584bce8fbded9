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
import { isIP } from '@/protocol/device-address';
import type { TextKey } from '@/texts';
import { useConnectorStore } from '../connector/connector-store';
import { NOT_INSTALLED } from '../extension/ext-manager';
import { showNetworkSetupHint } from '../guide/notices';
import { chooseMachine, isBusy } from './choose-machine';
import { showConnectFailure, showWeakSignal, WEAK_SIGNAL } from './failure-messages';
import type { FoundMachine } from './found-machine';
import { useLocalDeviceIpsStore } from './local-device-ips';
import { TABS, type ConnectTab } from './tabs';

/** Answers of the tab bar, which fetches a missing package. */
const CANCELLED = 2;

const say = (type: 'info' | 'error', contentI18nKey: TextKey) =>
  useMessageStore().pushMessage({ type, contentI18nKey });

/** What happens after a click on a machine or an address. */
export function useConnecting(currentTab: () => ConnectTab) {
  const connector = useConnectorStore();
  const addresses = useLocalDeviceIpsStore();
  const loadingIds = ref<string[]>([]);
  const isConnectingAddress = ref(false);

  /** Whether the package is there by now, without which a model can't be connected. */
  async function fetchPackage(): Promise<boolean> {
    if (!useNetwork().isOnline.value) {
      say('error', 'v2_4.please_connect_network');
      return false;
    }
    gtmDialogShow({ name: 'pluginDownloading' });
    try {
      const answer = await postMessageToMain(COMMON_VIEW_EVENT.DownloadExt, undefined, 0);
      return answer !== undefined && answer !== CANCELLED;
    } catch (error) {
      logger.error('=> download ext', error);
      return false;
    }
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

  /** The project goes on with the machine, unless it has found another one meanwhile. */
  async function open(
    machine: FoundMachine & { extId: string },
    { isToFollow }: ReturnType<typeof chooseMachine>,
  ): Promise<void> {
    const { connectIdentity: ip, type } = machine;
    const used = Object.values(connector.usedDevices);
    const ext = await connector.connectExt({ ...machine, from: 'connect' });
    if (type === CONNECT_TYPE.WIFI) addresses.add({ ip, ...machine });
    if (!isToFollow(ext)) return;
    const { snCode, signalStrength } = ext.deviceInfo;
    await makeCurrent(
      ext,
      used.some(record => record.snCode === snCode),
    );
    const isChecked = ext.updateVersionMatchConfig()?.wifiStrength;
    if (isChecked && type === CONNECT_TYPE.WIFI && signalStrength < WEAK_SIGNAL) showWeakSignal();
  }

  async function connect(machine: FoundMachine): Promise<void> {
    const { extId, connectIdentity, type } = machine;
    if (!extId || loadingIds.value.includes(connectIdentity) || isBusy()) return;
    const way = currentTab() === TABS.USB ? CONNECT_TYPE.USB : type;
    const choice = chooseMachine();
    loadingIds.value.push(connectIdentity);
    let hasNewPackage = false;
    try {
      await open({ ...machine, extId }, choice);
    } catch (error) {
      if ((error as { code?: unknown }).code === NOT_INSTALLED) hasNewPackage = await fetchPackage();
      else {
        logger.error('=> connect', connectIdentity, error);
        showConnectFailure(way, () => gtmButtonClick({ name: 'WIFIFailureAssist' }));
      }
      if (!hasNewPackage) choice.giveUp();
    } finally {
      loadingIds.value = loadingIds.value.filter(id => id !== connectIdentity);
    }
    if (hasNewPackage) await connect(machine);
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
