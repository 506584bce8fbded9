import type { MachineHandle } from '@/bridge/device-types';
import { gtmConnectDevice, gtmDeviceInfoVariableData } from '@/platform/analytics/device-events';
import { deviceService } from '@/platform/bridge';
import { logger } from '@/platform/logger';
import { postMessageToMain } from '@/platform/view-messages';
import { CONNECT_TYPE } from '@/protocol/processing';
import { HOME_VIEW_EVENT } from '@/protocol/view-events';
import { neighbours } from '@/project/neighbours';
import { updateProjectStatus } from '@/project/project-status';
import { useDeviceErrorStore } from '@/project/stores/device-error-store';
import { useProjectStore } from '@/project/stores/project-store';
import { useUserStore } from '@/project/stores/user-store';
import type { ConnectionWay, DeviceExtension, DeviceInfo, Values } from '@/project/device-extension';
import type { ConnectorState } from './connector-state';
import { toFoundMachine } from '../connect/found-machine';
import { discover } from '../discovery';
import { calcInstanceId, FakeSnCode } from './instance-id';
import { loadExt } from './load-extension';

/** Who asks: the connect dialog, the device list, or something that brings a machine back by itself. */
export type ConnectOrigin = 'connect' | 'list' | 'disConnect' | 'actionAfterActive' | 'EventManager';

export interface ConnectOptions extends Values {
  /** Serial port path or IPv4 address. */
  connectIdentity: string;
  type: CONNECT_TYPE;
  extId: string;
  /** The machine that is expected there. */
  instanceId?: string;
  version?: string;
  from: ConnectOrigin;
}

export async function getWifiLevel({ apis }: MachineHandle): Promise<number> {
  try {
    return (await apis.getWifiSignalStrength?.({ data: { name: 'wlan0' } })) ?? 0;
  } catch (error) {
    logger.warn('=> Wi-Fi level', error);
    return 0;
  }
}

/**
 * A cable in another socket has another port. To ask there starts most boards anew, so only the user may want it, and only
 * when none of the machine's own ports is there.
 */
async function findAtOtherPorts(ways: readonly ConnectionWay[], extId: string): Promise<ConnectionWay[]> {
  const known = ways.filter(({ type }) => type === CONNECT_TYPE.SERIAL).map(({ id }) => id);
  if (!known.length) return [];
  const ports = (await deviceService.serial.list(false)) as { path: string }[];
  if (ports.some(({ path }) => known.includes(path))) return [];
  const found: ConnectionWay[] = [];
  const receive = (report: Values) => {
    const { connectIdentity: id, extId: model, type } = toFoundMachine(report);
    if (model === extId) found.push({ id, type });
  };
  await discover({ type: 'usb', receive });
  return found;
}

/** In the way in which machines of its kind and version talk. */
async function openChannel(probe: DeviceExtension, { connectIdentity, type, version }: ConnectOptions) {
  const useSocket = !(version && probe.useSocket === false);
  const { heartbeat } = probe.updateVersionMatchConfig() ?? {};
  const channel = await deviceService.getById(connectIdentity, probe.getProtocolConfig(type), useSocket, heartbeat);
  if (!channel) throw new Error('Connection channel opening failed');
  return channel;
}

/** Where the wanted one was expected. */
class OtherMachine extends Error {}

const serialNumberIn = (instanceId = '') => instanceId.split(':')[1];

export const connecting = ({ currentInstanceId, usedDevices, ext: currentExt }: ConnectorState) => {
  /** A machine that doesn't tell its power has the one that it had before. */
  function knownPower(extId: string, snCode: string): number | number[] | undefined {
    return Object.values(usedDevices.value).find(record => record.extId === extId && record.snCode === snCode)?.power;
  }

  /** What the host finds there now, unless a search has just heard it: a port may be listed as it was last known. */
  async function checkMachine(options: ConnectOptions): Promise<ConnectOptions> {
    const isChosen = options.from === 'connect';
    if (isChosen && options.type !== CONNECT_TYPE.SERIAL) return options;
    const found = await deviceService.getConnectInfo(options.connectIdentity, !isChosen && options.from !== 'list');
    if (!found)
      throw new Error(
        'The connection was not initiated by the device discovery panel, and the device model could not be retrieved.',
      );
    // Another machine may have got the old one's address.
    if (found.extId !== options.extId) throw new OtherMachine(`There is a ${found.extId} now, no ${options.extId}.`);
    return { ...options, version: options.version || found.version };
  }

  /** Asks the machine who it is. */
  async function identify({ apis }: MachineHandle, { extId, instanceId, from }: ConnectOptions) {
    const ask = async () => ((await (apis.snPower ?? apis.deviceInfo)?.()) ?? {}) as Partial<DeviceInfo>;
    let facts = await ask();
    // One answer may get lost, and without it this would be another machine.
    if (!facts.snCode) facts = await ask();
    const snCode = facts.snCode || FakeSnCode;
    const expected = serialNumberIn(instanceId);
    if (expected && from !== 'connect' && expected !== snCode) {
      if (!facts.snCode) throw new Error('The machine doesn’t say who it is.');
      throw new OtherMachine('Another machine answers there now.');
    }
    return { snCode, power: facts.power ?? knownPower(extId, snCode) ?? 0 };
  }

  async function open(options: ConnectOptions): Promise<DeviceExtension> {
    const { connectIdentity, type, extId, version, signalStrength: _, ...rest } = options;
    const probe = await loadExt(options.instanceId ?? extId, { version });
    const channel = await openChannel(probe, options);
    const { snCode, power } = await identify(channel, options);
    const signalStrength = await getWifiLevel(channel);

    const instanceId = calcInstanceId({ extId, snCode, power: probe.useEqualPowerInSwitch ? 0 : power });
    const ext = await loadExt(instanceId, { snCode, power });
    const told = (await ext.init(channel, type)) ?? {};
    if (!told.snCode) gtmConnectDevice({ result: 'fail', extId, connectType: type, failReason: '未获取到设备SN码' });
    const isWifi = type === CONNECT_TYPE.WIFI;
    ext.deviceInfo = {
      snCode,
      signalStrength,
      ...rest,
      version,
      connectIdentity,
      type,
      ...withoutEmpty(told),
      extId: ext.id,
      ip: isWifi ? connectIdentity : '',
      instanceId: ext.instanceId,
      shouldTryConnect: true,
      wifiConnect: isWifi,
    };
    await ext.onConnected();
    return ext;
  }

  function tellOthers(ext: DeviceExtension, { from, type }: ConnectOptions, addDeviceInfo: unknown): void {
    const { snCode } = ext.deviceInfo;
    gtmDeviceInfoVariableData(ext.deviceInfo, { extVersion: ext.version });
    useDeviceErrorStore().errorIgnoreList = [];
    if (from !== 'disConnect')
      gtmConnectDevice({ result: 'success', extId: ext.id, connectType: type, identity_SN: snCode, addDeviceInfo });
    useUserStore()
      .reportUserConnectDeviceInfo()
      .catch(error => logger.warn('=> report device', error));
    Promise.resolve(postMessageToMain(HOME_VIEW_EVENT.UpdateUserBadge)).catch(() => {});
  }

  /** Connects one machine. It isn't current yet. */
  async function connectExt(given: ConnectOptions): Promise<DeviceExtension> {
    const begin = performance.now();
    const { connectIdentity, from, extId, type } = given;
    const wasOpen = Boolean(deviceService.getUsingConnectById(connectIdentity));
    try {
      const options = await checkMachine(given);
      const ext = await open(options);
      tellOthers(ext, options, { time: Math.round(performance.now() - begin) });
      ext.connected = Boolean(deviceService.getUsingConnectById(connectIdentity));
      if (!currentInstanceId.value) updateProjectStatus(useProjectStore().projectID, true);
      return ext;
    } catch (error) {
      // What another view has opened stays open.
      if (!wasOpen) await deviceService.closeConnect(connectIdentity, true).catch(() => {});
      if (from === 'list' || from === 'connect') {
        const failReason = error instanceof Error ? error.message : String(error);
        gtmConnectDevice({ result: 'fail', extId, connectType: type, identity_SN: given.snCode, failReason });
      }
      if (from === 'connect')
        currentExt.value?.checkCharValidity?.(
          currentExt.value.deviceInfo.name,
          'v2_5.device_connection_nameerrorHalde',
        );
      throw error;
    }
  }

  /** The first of a machine's ways that leads to it. `onOther` hears where another one is. */
  async function connectExtByList(
    list: ConnectionWay[] | undefined,
    options: Omit<ConnectOptions, 'connectIdentity' | 'type'>,
    onOther?: (connectIdentity: string) => void,
  ): Promise<DeviceExtension> {
    if (!Array.isArray(list) || !list.length) throw new Error('无有效连接方式');
    const connectFirst = async (ways: readonly ConnectionWay[], from: ConnectOrigin) => {
      for (const { id, type } of ways)
        try {
          return await connectExt({ ...options, connectIdentity: id, type, from } as ConnectOptions);
        } catch (error) {
          logger.warn('=> connect by list', id, error);
          if (error instanceof OtherMachine) onOther?.(id);
        }
      return undefined;
    };
    let ext = await connectFirst(list, options.from);
    // Nobody has chosen these: a machine that was left at work there stays undisturbed.
    const isKnown = ![undefined, '', FakeSnCode].includes(serialNumberIn(options.instanceId));
    if (!ext && options.from === 'list' && isKnown)
      ext = await connectFirst(await findAtOtherPorts(list, options.extId), 'disConnect');
    if (ext) return ext;
    throw new Error('所有连接方式都失败');
  }

  return { connectExt, connectExtByList };
};

const withoutEmpty = (record: Values) =>
  Object.fromEntries(Object.entries(record).filter(([, value]) => value !== undefined && value !== ''));

/** All ways to a machine that was used before. */
export function waysTo(instanceId: string): ConnectionWay[] {
  const key = instanceId.split(':').slice(0, 2).join(':');
  const record = neighbours.device.usedDevices?.[key] as
    { connectList?: ConnectionWay[]; type?: CONNECT_TYPE; connectIdentity?: string } | undefined;
  const { connectList = [], type, connectIdentity } = record ?? {};
  if (connectList.length) return connectList;
  return type && connectIdentity ? [{ type, id: connectIdentity }] : [];
}
