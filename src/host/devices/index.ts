import { SHELL_CHANNELS } from '@/protocol/channels';
import { isIP } from '@/protocol/device-address';
import { DeviceChannel } from '@/protocol/device-channels';
import type { AppManager } from '../app-manager';
import type { ChannelHandlers } from '../request-server';
import { MachineConnections } from './machine-connections';
import { callPort } from './serial/call-port';
import { startUsbDetection } from './usb-detection';
import { migrateUsedDevices, readUsedDevices } from './used-devices';

/** Milliseconds. A page that is loaded anew needs its connections again before they have been unused for so long. */
const KEPT = 15_000;

/** Machines for pages: found, connected and commanded by serial port and network. Gives the function that ends it. */
export const registerDevices = ({ ipc, winManager }: Pick<AppManager, 'ipc' | 'winManager'>): (() => unknown) => {
  const { viewManager } = winManager;
  const connections = new MachineConnections(viewManager);
  const { serial, discovery, steering } = connections;
  const tidying = setInterval(() => connections.closeUnused(), KEPT).unref();
  migrateUsedDevices();
  let stopUsbDetection = () => {};
  // The start has the processors for itself.
  const stopWaiting = ipc.on(SHELL_CHANNELS.MAIN_WINDOW_LOADED, async () => {
    stopWaiting();
    stopUsbDetection = startUsbDetection(viewManager);
    await connections.recallMachines();
  });
  // A tab bar that was loaded again knows of no machine at work.
  ipc.on(SHELL_CHANNELS.MAIN_WINDOW_LOADED, () => steering.tellAll());

  ipc.registerHandlers({
    discover: (context, request) => discovery.discover(context, request),
    [DeviceChannel.STOP_DISCOVERY]: () => discovery.stop(),
  });
  ipc.injectIPCHandler({
    ...portRequests(connections),
    ...networkRequests(connections),
    ...steeringRequests(connections),
    [DeviceChannel.CLOSE_CONNECT]: (context, id, isGivenUp) => connections.leave(context, id, isGivenUp),
    [DeviceChannel.GET_USED_DEVICES]: readUsedDevices,
  });
  ipc.injectSyncIPCHandler({
    [DeviceChannel.GET_CONNECT_INFO]: () => connections.open,
    [DeviceChannel.CANCEL_UPLOAD_FILE]: ({ viewId }, path) => {
      serial.cancelUploads(viewId, path);
      return true;
    },
  });
  return async () => {
    clearInterval(tidying);
    await steering.endFraming();
    stopUsbDetection();
    await connections.dispose();
  };
};

const portRequests = ({ serial, speakers }: MachineConnections): ChannelHandlers => ({
  [DeviceChannel.PORT_LIST]: (context, filter) => serial.list(context, filter),
  [DeviceChannel.PORT_OPEN]: async (context, path) => {
    speakers.hear(path, context);
    const apis = await serial.open(path);
    return { ...apis?.productData, connectIdentity: path };
  },
  [DeviceChannel.PORT_API_CALL]: (context, call) => {
    speakers.hear(call.connectIdentity, context);
    return callPort(serial, context, call);
  },
  [DeviceChannel.GET_INFO_BY_PORT]: (context, path, isUnasked) => {
    if (isUnasked && serial.isLeftAtWork(path)) return undefined;
    speakers.hear(path, context);
    return serial.getInfoByPort(path);
  },
});

const networkRequests = ({ netManager, speakers }: MachineConnections): ChannelHandlers => ({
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
});

const steeringRequests = ({ steering, speakers }: MachineConnections): ChannelHandlers => ({
  [DeviceChannel.ENTRUST_MACHINE]: (context, id, orders) => {
    speakers.hear(id, context);
    // It reaches its machine by another way from now on.
    for (const way of steering.waysTo(orders.machine)) if (way !== id) speakers.leave(way, context);
    steering.entrust(id, orders);
  },
  [DeviceChannel.ORDER_MACHINE]: (context, target, name) => steering.order(context, target, name),
});
