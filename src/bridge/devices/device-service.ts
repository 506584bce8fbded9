import { CANCEL_DOWNLOAD } from '@/protocol/file-requests';
import { isIP } from '@/protocol/device-address';
import { DeviceChannel } from '@/protocol/device-channels';
import type { DeviceService, RequestSettings, SerialApiEntry } from '../device-types';
import { invoke, off, on, post, sendSync, type HostListener } from '../transport';
import { net } from './net-service';
import { openConnection, openConnections, serial } from './serial-service';

export const deviceService: DeviceService = {
  getConnectInfo: (id, isUnasked) => (isIP(id) ? net.getInfoByIp(id) : serial.getInfo(id, isUnasked)),
  getById: (id, entries, useSocket = true, newHeartBeat = false) =>
    isIP(id)
      ? net.getById(id, entries as RequestSettings[], useSocket, newHeartBeat)
      : serial.getById(id, entries as SerialApiEntry[]),
  getUsingConnectById: openConnection,
  usbList: async ({ tabId, callback, reqId }) => {
    const listener: HostListener = (_, device) => callback(device);
    const channels = [DeviceChannel.PORT_DISCOVERY_CALLBACK, DeviceChannel.USB_DISCOVERY_CALLBACK];
    channels.forEach(channel => on(channel, listener));
    try {
      await Promise.all([serial.list(true), net.usbList(tabId)]);
      return reqId;
    } finally {
      channels.forEach(channel => off(channel, listener));
    }
  },
  ethList: net.ethList,
  closeConnect: (id, isGivenUp) => invoke(DeviceChannel.CLOSE_CONNECT, id, isGivenUp),
  entrust: (id, orders) => invoke(DeviceChannel.ENTRUST_MACHINE, id, orders),
  order: (target, name) => invoke(DeviceChannel.ORDER_MACHINE, target, name),
  getConnectList: openConnections,
  getUsedDevices: () => invoke(DeviceChannel.GET_USED_DEVICES),
  checkUpdateConfig: query => invoke(DeviceChannel.CHECK_EXTENSION_CONFIG, query),
  downloadExt: file => invoke(DeviceChannel.DOWNLOAD_EXT, file),
  checkExtShouldUpdate: query => invoke(DeviceChannel.CHECK_EXT_SHOULD_UPDATE, query),
  getBuildInExtVersion: extId => invoke(DeviceChannel.GET_BUILTIN_EXT_VERSION, extId),
  getExtShouldDownload: () => sendSync(DeviceChannel.GET_EXT_SHOULD_DOWNLOAD),
  updateExt: async request =>
    request.filePath || request.extId ? invoke(DeviceChannel.UPDATE_EXT, request) : undefined,
  cancelRequest: key => post(CANCEL_DOWNLOAD, key),
  serial,
  net,
};
