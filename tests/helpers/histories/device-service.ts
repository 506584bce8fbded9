import type { CommandProtocol } from '@/protocol/machine-requests';
import { DeviceChannel } from '@/protocol/device-channels';
import { world } from '@/host/devices/testing/virtual-network';

interface Entry {
  name: string;
  cmd: string;
  protocol?: CommandProtocol;
  options: { timeout: number; dataTransform?: (text: unknown) => unknown };
}

const isPort = (id: string) => id.startsWith('/');

/** The bridge's way to the host, for the page that asks. */
export const deviceService = {
  getConnectInfo: (id: string, isUnasked?: boolean) =>
    world.here().invoke(isPort(id) ? DeviceChannel.GET_INFO_BY_PORT : DeviceChannel.GET_INFO_BY_IP, id, isUnasked),
  async getById(id: string, entries: Entry[], useSocket: boolean, newHeartBeat: boolean) {
    const page = world.here();
    const isOpen = page.computer.holds(id);
    if (!isOpen && isPort(id)) await page.invoke(DeviceChannel.PORT_OPEN, id);
    if (!isOpen && !isPort(id))
      await page.invoke(DeviceChannel.NET_OPEN, { connectIdentity: id, useSocket, newHeartBeat, clientId: 'own' });
    const callPort = (apiName: string, params: unknown) =>
      page.invoke(DeviceChannel.PORT_API_CALL, { connectIdentity: id, apiName, params });
    const ask = ({ cmd, options: { timeout } }: Entry, args: unknown) =>
      isPort(id)
        ? callPort('getData', [cmd, [args], timeout, {}])
        : page.invoke(DeviceChannel.SOCKET_EXEC_CMD, {
            type: 'execCmd',
            data: { cmd, args, ip: id, options: { timeout, type: 'get' } },
          });
    const apiOf = (entry: Entry) => async (args: unknown) => {
      const answer = await ask(entry, args);
      return entry.options.dataTransform ? entry.options.dataTransform(answer) : answer;
    };
    return {
      connectIdentity: id,
      apis: Object.fromEntries(entries.map(entry => [entry.name, apiOf(entry)])),
      uploadFile({ data, onCancel }: { data: unknown; onCancel?: (stop: () => void) => void }) {
        onCancel?.(() => void page.invoke(DeviceChannel.CANCEL_UPLOAD_FILE, id));
        return callPort('uploadFile', { data });
      },
    };
  },
  getUsingConnectById: (id: string) => (world.here().computer.holds(id) ? { connectIdentity: id } : undefined),
  closeConnect: (id: string, isGivenUp?: boolean) => world.here().invoke(DeviceChannel.CLOSE_CONNECT, id, isGivenUp),
};
