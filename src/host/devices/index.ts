import { DeviceChannel } from '@/protocol/device-channels';
import { fileHelper } from '../files';
import type { RequestContext, RequestServer } from '../request-server';
import { DiscoverProcess, type DiscoverRequest } from './discover-process';

/** Nothing can be connected yet, so whoever wants to talk to a machine hears that it isn't there. */
const notOpen = () => {
  throw new Error('get data, port is not open.');
};

/** Machines for pages: so far none is found. Gives the function that ends a running search. */
export const registerDevices = ({ ipc }: { ipc: RequestServer }): (() => void) => {
  const searches = new Set<DiscoverProcess>();
  const stop = () => searches.forEach(search => search.destroy());

  const discover = async (context: RequestContext, request: DiscoverRequest) => {
    const search = new DiscoverProcess();
    searches.add(search);
    search.on('message', ({ eventKey, info }) => context.send(eventKey, info));
    try {
      return await search.discover(request);
    } finally {
      searches.delete(search);
      search.destroy();
    }
  };

  ipc.registerHandlers({ discover, [DeviceChannel.STOP_DISCOVERY]: stop });
  ipc.injectIPCHandler({
    [DeviceChannel.PORT_LIST]: () => [],
    [DeviceChannel.USB_LIST]: () => [],
    [DeviceChannel.ETH_LIST]: () => [],
    [DeviceChannel.NET_LIST]: (_, { reqId }: { reqId?: unknown } = {}) => reqId,
    [DeviceChannel.GET_INFO_BY_PORT]: () => undefined,
    [DeviceChannel.GET_INFO_BY_IP]: () => undefined,
    [DeviceChannel.CLOSE_CONNECT]: () => undefined,
    [DeviceChannel.GET_USED_DEVICES]: () => fileHelper.readJSON('usedDevice.json'),
    // Extensions are updated by a service of their own; until it is there, nothing is to be updated.
    [DeviceChannel.CHECK_EXTENSION_CONFIG]: () => undefined,
    [DeviceChannel.CHECK_EXT_SHOULD_UPDATE]: () => undefined,
    [DeviceChannel.GET_BUILTIN_EXT_VERSION]: () => undefined,
    [DeviceChannel.PORT_OPEN]: notOpen,
    [DeviceChannel.NET_OPEN]: notOpen,
    [DeviceChannel.PORT_API_CALL]: notOpen,
    [DeviceChannel.SOCKET_EXEC_CMD]: notOpen,
  });
  ipc.injectSyncIPCHandler({
    [DeviceChannel.GET_CONNECT_INFO]: () => [],
    [DeviceChannel.CANCEL_UPLOAD_FILE]: () => true,
    [DeviceChannel.GET_EXT_SHOULD_DOWNLOAD]: () => undefined,
  });
  return stop;
};
