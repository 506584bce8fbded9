import { IPC_SERVER } from '@/protocol/channels';
import { DeviceChannel } from '@/protocol/device-channels';
import type { NetService } from '../device-types';
import { installationId } from '../installation-id';
import { invoke, off, on, type HostListener } from '../transport';
import { apiParser } from './http-api';
import { openConnection } from './serial-service';

/** A new search takes over from the one before. */
let listener: HostListener | undefined;

const stopListening = (one = listener) => {
  if (one) off(DeviceChannel.WIFI_DISCOVERY_CALLBACK, one);
  if (one === listener) listener = undefined;
};

export const net: NetService = {
  list: async ({ tabId, callback, useGateway, reqId }) => {
    stopListening();
    const own: HostListener = (_, device) => callback(device);
    listener = own;
    on(DeviceChannel.WIFI_DISCOVERY_CALLBACK, own);
    try {
      return await invoke(DeviceChannel.NET_LIST, { tabId, useGateway, reqId });
    } finally {
      stopListening(own);
    }
  },
  getById: async (ip, entries, useSocket = true, newHeartBeat = false) => {
    if (!openConnection(ip)) {
      const clientId = installationId();
      await invoke(DeviceChannel.NET_OPEN, { connectIdentity: ip, useSocket, clientId, newHeartBeat });
    }
    return { connectIdentity: ip, apis: apiParser(ip, entries) };
  },
  getUsingConnectById: openConnection,
  getInfoByIp: ip => invoke(DeviceChannel.GET_INFO_BY_IP, ip),
  usbList: tabId => invoke(DeviceChannel.USB_LIST, tabId),
  ethList: () => invoke(DeviceChannel.ETH_LIST),
  stopDiscovery: async () => void (await invoke(IPC_SERVER, { type: DeviceChannel.STOP_DISCOVERY })),
};
