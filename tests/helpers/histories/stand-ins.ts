import '@/project/testing/fake-host';
import { vi } from 'vitest';
import { machineOfSite, type Site, world } from '@/host/devices/testing/virtual-network';

/**
 * Takes the place of all that lies outside: sockets, ports, processes, disks, and what pages tell services. Import this
 * before anything else. Code finds its page or computer by the place where it runs.
 */

vi.mock('ws', async () => ({
  default: (await import('@/host/devices/testing/virtual-network')).VirtualSocket,
  WebSocketServer: class {},
}));
vi.mock('node:timers/promises', () => ({
  setTimeout: (delay: number) => new Promise(done => globalThis.setTimeout(done, delay)),
  setImmediate: async () => {},
}));

// ---- the host

vi.mock('@/host/devices/network/socket-process-client', async () => ({
  SocketProcessClient: (await import('@/host/devices/testing/virtual-socket-process')).VirtualSocketProcess,
}));
vi.mock('@/host/devices/network/fetch-device-info', () => ({
  MACHINE_PORT: 8080,
  fetchDeviceInfo: (ip: string, { timeout = 6000 }) =>
    world.network.ask(ip, site => ({ ip, ...machineOfSite(site) }), timeout),
  fetchSerialNumber: (ip: string) => world.network.ask(ip, ({ machine }) => machine.facts.snCode, 3000),
}));
vi.mock('@/host/devices/network/interfaces', () => ({ listInterfaces: async () => [] }));
vi.mock('@/host/devices/serial/machine-port', async () => ({
  MachinePort: (await import('@/host/devices/testing/virtual-port')).VirtualPort,
}));
vi.mock('@/host/devices/serial/port-list', () => ({
  listPorts: async () => world.network.sites.flatMap(({ cable }) => (cable?.isPlugged ? { path: cable.path } : [])),
  listMachinePorts: async () => [],
}));
vi.mock('@/host/devices/serial/file-transfer', () => ({
  F3F4FileTransfer: class {
    private isCancelled = false;
    constructor(private readonly port: { isOpen: boolean; site: Site }) {}
    cancel() {
      this.isCancelled = true;
    }
    async uploadFile({ data }: { data: { name: string; gcode: string } }) {
      const { port } = this;
      for (let blocks = data.name === 'frame.gcode' ? 3 : 25; blocks > 0; blocks--) {
        await new Promise(done => setTimeout(done, 100));
        if (this.isCancelled) throw new Error('cancel upload');
        if (!port.isOpen || !port.site.isOn) throw new Error('timeout');
      }
      port.site.take(data.name, data.gcode);
    }
  },
}));
vi.mock('@/host/devices/usb-detection', () => ({ startUsbDetection: () => () => {} }));
vi.mock('@/host/devices/used-devices', () => ({ migrateUsedDevices() {}, readUsedDevices: () => ({}) }));
vi.mock('@/host/devices/model-list', async () => {
  const { deviceModels } = await import('@/protocol/device-models');
  return { readModels: () => deviceModels };
});
vi.mock('@/host/reporting', () => ({ startChildSpan: () => ({ end() {} }) }));
vi.mock('@/host/devices/machines-at-work', () => ({
  MachinesAtWork: class {
    private readonly machines = world.here().atWork as Map<string, unknown>;
    get all() {
      return [...this.machines];
    }
    note(id: string, machine?: unknown) {
      if (machine) this.machines.set(id, structuredClone(machine));
      else this.machines.delete(id);
    }
  },
}));

// ---- pages

vi.mock('@/platform/bridge', async original => ({
  ...(await original<object>()),
  deviceService: (await import('./device-service')).deviceService,
}));
vi.mock('@/devices/connector/load-extension', () => ({ loadExt: async (id: string) => world.here().extOf(id) }));
vi.mock('@/devices/discovery', () => ({
  discover: ({ receive }: { receive(report: unknown): void }) => world.here().discover(receive),
}));
vi.mock('@/devices/guide/notices', () => ({ showNetworkSetupHint() {} }));
vi.mock('@/platform/analytics/device-events', () => ({
  gtmConnectDevice() {},
  gtmDeviceInfoVariableData() {},
  gtmProcessAreaAxis() {},
  gtmUploadGCode() {},
  trackProcessingResult() {},
}));
vi.mock('@/platform/analytics/measurement', () => ({ ga4ProcessingResult() {}, ga4UploadGCode() {} }));
vi.mock('@/platform/message-store', () => ({ useMessageStore: () => ({ pushMessage() {} }) }));
vi.mock('@/project/stores/user-store', () => ({
  useUserStore: () => ({ reportUserConnectDeviceInfo: async () => {} }),
}));
vi.mock('@/project/stores/device-error-store', () => ({ useDeviceErrorStore: () => ({}) }));
vi.mock('@/project/stores/project-store', () => ({ useProjectStore: () => ({ projectID: world.here().id }) }));
vi.mock('@/project/project-status', () => ({ updateProjectStatus() {} }));
vi.mock('@/project/document/why-not-saved', () => ({ diskFull: () => undefined }));
vi.mock('@/processing/parameters/data-source-manage', () => ({ DataSourceManage: {} }));
vi.mock('@/processing/job/build-job', () => ({ lastBuild: {} }));
vi.mock('@/processing/job/processing-store', () => ({}));

vi.stubGlobal('EXTENSION_VERSION', '1.0.0');
vi.stubGlobal('fetch', async () => ({ blob: async () => '' }));
vi.stubGlobal('sessionStorage', { getItem: () => '1', setItem() {} });
vi.stubGlobal('localStorage', { getItem: () => null, setItem() {}, removeItem() {} });
