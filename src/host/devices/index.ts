import { sortBy } from 'lodash-es';
import { SHELL_CHANNELS } from '@/protocol/channels';
import { isIP } from '@/protocol/device-address';
import { DeviceChannel } from '@/protocol/device-channels';
import type { PortCall } from '@/protocol/machine-requests';
import type { AppManager } from '../app-manager';
import type { RequestContext } from '../request-server';
import { DiscoveryRequests } from './discovery-requests';
import { MachineViews } from './machine-views';
import { MachinesAtWork } from './machines-at-work';
import { NetworkDeviceManager, type NetworkWay } from './network/network-device-manager';
import { type PortApis, type ProductData, SerialDeviceManager } from './serial/serial-device-manager';
import { Speakers } from './speakers';
import { hasJob } from './reported-runs';
import { type MachineAtWork, Steering } from './steering';
import { startUsbDetection } from './usb-detection';
import { migrateUsedDevices, readUsedDevices } from './used-devices';

const callPort = (serial: SerialDeviceManager) => (event: RequestContext, call: PortCall) => {
  const { connectIdentity, apiName, params } = call;
  const record = typeof params === 'object' && !Array.isArray(params) ? { ...params } : {};
  // New firmware needs no connection, and ends one that is there.
  if (apiName === 'updateFirmware') return serial.updateFirmware({ ...record, connectIdentity });
  if (apiName === 'updateFirmwareByUsb') return serial.updateFirmwareByUsb({ connectIdentity });
  const apis = serial.getById(connectIdentity)?.apis;
  const operation = apis && Object.hasOwn(apis, apiName) ? apis[apiName as keyof PortApis] : undefined;
  if (typeof operation !== 'function') throw new Error(`=> apiName: ${apiName}`);
  const run = operation as (...args: unknown[]) => unknown;
  return Array.isArray(params) ? run(...params) : run({ ...record, event });
};

/** Milliseconds. A page that is loaded anew needs its connections again before they have been unused for so long. */
const KEPT = 15_000;

/** Machines for pages: found, connected and commanded by serial port and network. Gives the function that ends it. */
export const registerDevices = ({ ipc, winManager }: Pick<AppManager, 'ipc' | 'winManager'>): (() => unknown) => {
  const { viewManager } = winManager;
  const steering: Steering = new Steering({
    ask: async (id, cmd, { protocol }, timeout, args) => {
      if (!isIP(id)) return serial.getData(id, cmd, args, timeout, protocol);
      const session = netManager.getById(id);
      if (!session) throw new Error(`The machine at ${id} is not connected.`);
      return session.execCmd({ cmd, args, type: 'get', timeout, protocol });
    },
    tell: report => viewManager.commonView?.tell('GetProcessTaskInfo', report),
    reopen: async (id, machine) => {
      if (!isIP(id) && discovery.asksPorts) throw new Error('A search asks there.');
      if (!isIP(id)) {
        if (await serial.open(id)) return true;
        // What stays open is known, and may only be off.
        if (serial.getById(id)) throw new Error(`The machine at ${id} is silent.`);
        return false;
      }
      if (await netManager.reopen(id, machine)) return true;
      throw new Error(`No machine answers at ${id}.`);
    },
    fallSilent(id) {
      // A network tells by itself. The port stays open: if the machine lives, it would start anew with another opening.
      if (!isIP(id) && !serial.isBusy(id)) views.disconnect(id, 'The machine has fallen silent.');
    },
    note(id, machine) {
      // Nobody looks for it any more, but it goes on there.
      if (!machine && serial.isLeftAtWork(id)) return;
      const { productData } = serial.getById(id) ?? {};
      atWork.note(id, machine && { ...machine, way: netManager.ways.get(id), productData });
    },
  });
  const atWork = new MachinesAtWork<MachineAtWork & { productData?: ProductData; way?: NetworkWay }>();
  // A board at a cable starts anew when its port is opened: that would end a job, and has to end framing.
  const left = atWork.all.flatMap(([path, { productData, last }]) =>
    productData && hasJob(last) ? [[path, productData] as const] : [],
  );
  const speakers = new Speakers();
  const views = new MachineViews(viewManager, {
    hear: (id, message) => steering.hear(id, message),
    waysBeside: id => steering.waysBeside(id),
    lost(id) {
      speakers.lose(id);
      steering.lost(id);
    },
  });
  const serial = new SerialDeviceManager(
    views,
    path => discovery.release(path),
    path => steering.hasJob(path),
    new Map(left),
  );
  const netManager = new NetworkDeviceManager(views);
  const discovery: DiscoveryRequests = new DiscoveryRequests(serial);
  const close = (id: string) => (isIP(id) ? netManager.closeById(id) : serial.closeById(id));
  /** A job that goes line by line would stand still with its beam on. */
  const rests = (id: string) => steering.rests(id) && !serial.isBusy(id);
  // Other programs may want the port. A machine at work stays connected, so that it can be stopped.
  const tidying = setInterval(() => {
    const open = [...serial.items, ...netManager.items].map(({ connectIdentity }) => connectIdentity);
    for (const id of speakers.findUnused(open))
      if (rests(id)) close(id).catch((error: unknown) => console.error('=> unused connection', id, error));
  }, KEPT).unref();
  migrateUsedDevices();
  let stopUsbDetection = () => {};
  // The start has the processors for itself.
  const stopWaiting = ipc.on(SHELL_CHANNELS.MAIN_WINDOW_LOADED, async () => {
    stopWaiting();
    stopUsbDetection = startUsbDetection(viewManager);
    await serial.findLeftAtWork().catch((error: unknown) => console.error('=> serial ports', error));
    // One that is left alone at its cable may be in the network as well, where it can be looked for.
    for (const [id, { way, ...machine }] of sortBy(atWork.all, ([id]) => serial.isLeftAtWork(id))) {
      if (way) netManager.ways.set(id, way);
      steering.recall(id, machine);
      if (serial.isLeftAtWork(id)) steering.giveUp(id);
    }
  });
  // A tab bar that was loaded again knows of no machine at work.
  ipc.on(SHELL_CHANNELS.MAIN_WINDOW_LOADED, () => steering.tellAll());

  ipc.registerHandlers({
    discover: (context, request) => discovery.discover(context, request),
    [DeviceChannel.STOP_DISCOVERY]: () => discovery.stop(),
  });
  ipc.injectIPCHandler({
    [DeviceChannel.PORT_LIST]: (context, filter) => serial.list(context, filter),
    [DeviceChannel.PORT_OPEN]: async (context, path) => {
      speakers.hear(path, context);
      const apis = await serial.open(path);
      return { ...apis?.productData, connectIdentity: path };
    },
    [DeviceChannel.PORT_API_CALL]: (context, call) => {
      speakers.hear(call.connectIdentity, context);
      return callPort(serial)(context, call);
    },
    [DeviceChannel.GET_INFO_BY_PORT]: (context, path, isUnasked) => {
      if (isUnasked && serial.isLeftAtWork(path)) return undefined;
      speakers.hear(path, context);
      return serial.getInfoByPort(path);
    },
    [DeviceChannel.NET_LIST]: (context, request) => netManager.list(request, context),
    [DeviceChannel.NET_OPEN]: (context, { connectIdentity, useSocket, newHeartBeat, clientId }) => {
      if (!isIP(connectIdentity)) throw new Error(`"${connectIdentity}" is no address.`);
      speakers.hear(connectIdentity, context);
      return netManager.setup(connectIdentity, useSocket, newHeartBeat, clientId);
    },
    [DeviceChannel.GET_INFO_BY_IP]: (_, ip) => (isIP(ip) ? netManager.getInfoByIp(ip) : undefined),
    [DeviceChannel.SOCKET_EXEC_CMD]: (context, { data }) => {
      const { ip, cmd = '', args, options, protocol } = data;
      speakers.hear(ip, context);
      const session = netManager.getById(ip);
      // What stands in quotes may be a password.
      const shown = String(args).replace(/"[^"]*"/g, '"***"');
      if (!session) throw new Error(`=> ip: ${ip}, cmd: ${cmd}, args: ${shown}`);
      return session.execCmd({ cmd, args, protocol, ...options });
    },
    [DeviceChannel.USB_LIST]: context => netManager.getUsbList(context),
    [DeviceChannel.ETH_LIST]: () => netManager.getEthList(),
    [DeviceChannel.CLOSE_CONNECT]: async (context, id, isGivenUp) => {
      speakers.leave(id, context);
      // Another project speaks with it, or it works, and has to be stoppable.
      if (isGivenUp && (speakers.isAnyLeft(id) || !rests(id))) return;
      // A job goes on, and its list follows it; nobody would stop this.
      await steering.endFraming(id);
      await close(id);
      if (!isGivenUp) steering.giveUp(id);
    },
    [DeviceChannel.GET_USED_DEVICES]: readUsedDevices,
    [DeviceChannel.ENTRUST_MACHINE]: (context, id, orders) => {
      speakers.hear(id, context);
      // It reaches its machine by another way from now on.
      for (const way of steering.waysTo(orders.machine)) if (way !== id) speakers.leave(way, context);
      steering.entrust(id, orders);
    },
    [DeviceChannel.ORDER_MACHINE]: (context, target, name) => steering.order(context, target, name),
  });
  ipc.injectSyncIPCHandler({
    [DeviceChannel.GET_CONNECT_INFO]: () => [...serial.items, ...netManager.items],
    [DeviceChannel.CANCEL_UPLOAD_FILE]: ({ viewId }, path) => {
      serial.cancelUploads(viewId, path);
      return true;
    },
  });
  return async () => {
    clearInterval(tidying);
    await steering.endFraming();
    discovery.stop();
    stopUsbDetection();
    netManager.dispose();
    await serial.dispose();
    steering.giveUp();
  };
};
