/*
 * Stands in for the device service with machines kept in a map by port path, so that tests can
 * connect, unplug or mute them without hardware. Asking a machine for anything opens its port,
 * which stays in `open` until `closeConnect`. Before each test the editor, the loaded extensions
 * and both collections start afresh with four machines. `connect` then takes one of them through
 * the connector store, where loading an extension yields a plain `BaseExtension`, and `bound.ext`
 * holds the one last handed to the job's data source.
 */
import { host } from '@/project/testing/fake-host';
import '@/project/testing/database';
import { beforeEach, vi } from 'vitest';
import { neighbours } from '@/project/neighbours';
import type { Contexts } from '@/devices/extension/contexts';
import type { DeviceExtension, ExtensionConfig } from '@/project/device-extension';
import { openEditor } from '@/project/testing/open-editor';
import { CONNECT_TYPE, MachineType, PROCESSING_MODE } from '@/protocol/processing';
import { BaseExtension } from '../extension/base-extension';
import { ExtManager } from '../extension/ext-manager';
import { useConnectorStore } from '../connector/connector-store';

// Machines at the ports of this computer, new for each test of a file that imports this.

/** What lies behind a port. */
interface Machine {
  extId: string;
  snCode: string;
  power: number;
  isPlugged?: boolean;
  isMute?: boolean;
}

/**
 * Vitest lifts `vi.mock` above the imports, so what its factories use has to be created in
 * `vi.hoisted`. An ordinary constant might not be initialised yet when they run.
 */
const there = vi.hoisted(() => {
  const machines = new Map<string, Machine>();
  const open = new Set<string>();
  const find = (path: string) => {
    const machine = machines.get(path);
    // An unknown path and an unplugged machine fail alike, and before `open` is touched, so a
    // failed attempt leaves no open port behind.
    if (!machine?.isPlugged) throw new Error('No such port.');
    open.add(path);
    return machine;
  };
  const deviceService = {
    getConnectInfo: async (path: string) => ({ connectIdentity: path, version: 'V1', extId: find(path).extId }),
    async getById(path: string) {
      const { snCode, power, isMute } = find(path);
      // A mute machine is still found and its port opened; only this question is rejected. For
      // usb4, `getById` therefore resolves and `snPower` throws.
      const snPower = async () => {
        if (isMute) throw new Error('No answer.');
        return { snCode, power };
      };
      return { connectIdentity: path, apis: { snPower } };
    },
    // Asks `open` and not `find`, so that looking up a connection never opens one.
    getUsingConnectById: (path: string) => (open.has(path) ? { connectIdentity: path } : undefined),
    closeConnect: async (path: string) => void open.delete(path),
    checkExtShouldUpdate: async () => ({}),
    net: { stopDiscovery: async () => {} },
    serial: { list: async () => [...machines].flatMap(([path, { isPlugged }]) => (isPlugged ? { path } : [])) },
  };
  return { machines, open, deviceService };
});
export const { machines, open, deviceService } = there;
// The rest of the module stays real; `discover` does nothing and returns undefined.
vi.mock('../discovery', async original => ({ ...(await original<object>()), discover: vi.fn() }));
vi.mock('@/platform/bridge', async original => ({ ...(await original<object>()), deviceService: there.deviceService }));

/** Whose parameters the page shows. */
export const bound: { ext?: DeviceExtension } = {};
/**
 * Fills in only a part of `ExtensionConfig`, hence the cast. Code under test that reads another
 * field gets undefined.
 */
const config = (id: string) =>
  ({
    id,
    productID: id,
    machineType: MachineType.LASER,
    defaultPower: 10,
    defaultDeviceMode: PROCESSING_MODE.LASER_PLANE,
    processingArea: { base: { width: 400, height: 300 } },
    supportUrls: { guide: '' },
    process: { processingStateMap: {} },
    guideConfig: false,
  }) as unknown as ExtensionConfig;

beforeEach(async () => {
  await openEditor();
  host.answer = () => undefined;
  ExtManager.exts.clear();
  machines.clear();
  open.clear();
  // Each extension id comes twice with different serial numbers, so a test can tell one machine
  // from another of its kind. Only the first pair differs in power as well.
  machines.set('usb1', { extId: 'Marlo', snCode: 'A', power: 10, isPlugged: true });
  machines.set('usb2', { extId: 'Marlo', snCode: 'B', power: 20, isPlugged: true });
  machines.set('usb3', { extId: 'KM610', snCode: 'C', power: 1200, isPlugged: true });
  machines.set('usb4', { extId: 'KM610', snCode: 'D', power: 1200, isPlugged: true, isMute: true });
  vi.spyOn(ExtManager, 'load').mockImplementation(async (extId, info) => {
    const ext = new BaseExtension({} as Contexts, config(extId));
    ext.deviceInfo = info;
    ExtManager.exts.add(ext);
    return ext;
  });
  const bind = (ext: DeviceExtension) => (bound.ext = ext);
  neighbours.job = { DataSourceManage: { dataSource: undefined, init: bind, update: bind, clear() {} } } as never;
});

/**
 * The path must be a key of `machines`, or reading `extId` throws. The extension is made the
 * current instance before it is returned.
 */
export const connect = async (path: string) => {
  const connector = useConnectorStore();
  const { extId } = machines.get(path)!;
  const ext = await connector.connectExt({
    connectIdentity: path,
    type: CONNECT_TYPE.SERIAL,
    extId,
    version: 'V1',
    from: 'connect',
  });
  await connector.updateCurrentInstanceId(ext);
  return ext;
};
