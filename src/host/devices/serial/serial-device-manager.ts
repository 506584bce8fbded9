import { setTimeout as pause } from 'node:timers/promises';
import { DeviceChannel } from '@/protocol/device-channels';
import { type DeviceModel, parseProductByVersion } from '@/protocol/device-models';
import { HAS_JOB } from '@/protocol/machine-orders';
import type { CommandProtocol, Connection, MachineInfo } from '@/protocol/machine-requests';
import { CONNECT_TYPE } from '@/protocol/processing';
import type { RequestContext } from '../../request-server';
import { makeCmd } from '../machine-commands';
import type { MachineViews } from '../machine-views';
import { readModels } from '../model-list';
import { GcodeLineSender, isConfirmation } from './line-sender';
import { MachinePort } from './machine-port';
import { listMachinePorts, listPorts, type PortInfo } from './port-list';
import { type PageUpload, PortUploads } from './port-uploads';
import { type FirmwareRequest, updateFirmware, updateFirmwareByUsb } from './update-firmware';

export interface ProductData extends DeviceModel {
  version: string;
  product: string;
}

/** What pages may call on an open port, by name. */
export type PortApis = ReturnType<SerialDeviceManager['createApis']>;

interface ManagedPort {
  port: MachinePort;
  apis: PortApis;
  productData?: ProductData;
}

const COMMAND_TIMEOUT = 1000;
const PROBE_TIMEOUT = 3000;
/** A board starts anew when its port is opened. */
const START_TIME = 1000;

/** The parts of a command as one line. */
const lineOf = (cmd: string, args: unknown): string => {
  const given = (Array.isArray(args) ? args : [args]).filter(one => typeof one === 'string' && one !== '');
  return `${[cmd, ...given].join(' ').trimEnd()}\n`;
};

/** Owns every serial connection to a machine. A port's path is its machine's identity. */
export class SerialDeviceManager {
  private readonly ports = new Map<string, ManagedPort>();
  private readonly opening = new Map<string, Promise<PortApis | undefined>>();
  /** Ports whose machine gets new firmware; nobody else may touch them. */
  private readonly updating = new Set<string>();
  private readonly uploads = new PortUploads();

  constructor(
    private readonly views: MachineViews,
    /** Resolves when no search of ours uses a port any more. */
    private readonly release: (path: string) => Promise<void> = async () => {},
    private readonly hasJob: (path: string) => boolean = () => false,
    /**
     * Machines that were disconnected in the middle of a job, which goes on, or that this application has left there when it
     * ended. Most boards start anew when their port is opened: only who wants that machine again may do so.
     */
    private readonly leftAtWork = new Map<string, ProductData>(),
  ) {}

  get items(): Connection[] {
    return [...this.ports.keys()].map(connectIdentity => ({ connectIdentity }));
  }

  /** Ports that a search must leave alone. */
  get heldPaths(): string[] {
    return [...this.ports.keys(), ...this.opening.keys(), ...this.updating, ...this.leftAtWork.keys()];
  }

  isLeftAtWork(path: string): boolean {
    return this.leftAtWork.has(path);
  }

  /** Those whose cable is still there, as they were last known. */
  async findLeftAtWork(): Promise<(ProductData & { id: string })[]> {
    const paths = (await listPorts()).map(({ path }) => path);
    for (const path of this.leftAtWork.keys()) if (!paths.includes(path)) this.leftAtWork.delete(path);
    return [...this.leftAtWork].map(([id, product]) => ({ ...product, id }));
  }

  /** With `filter` the machines behind the ports, each told to the asking page as soon as it has answered. */
  async list(context: RequestContext, filter: boolean): Promise<PortInfo[] | MachineInfo[]> {
    if (!filter) return listPorts();
    const found: MachineInfo[] = [];
    for (const path of await listMachinePorts()) {
      if (this.updating.has(path) || this.leftAtWork.has(path)) continue;
      const info = await this.getInfoByPort(path).catch(error => console.error('=> serial port', path, error));
      if (!info) continue;
      context.send(DeviceChannel.PORT_DISCOVERY_CALLBACK, info);
      found.push(info);
    }
    return found;
  }

  async getInfoByPort(path: string): Promise<MachineInfo | undefined> {
    const apis = await this.open(path);
    return apis && { connectIdentity: path, ...apis.productData, id: path, port: path, type: CONNECT_TYPE.SERIAL };
  }

  getById(path: string): ManagedPort | undefined {
    return this.ports.get(path);
  }

  async closeById(path: string): Promise<void> {
    await this.opening.get(path)?.catch(() => {});
    const { port, productData } = this.ports.get(path) ?? {};
    if (productData && this.hasJob(path)) this.leftAtWork.set(path, productData);
    await port?.close();
  }

  /** Opens a port and asks who is there; nothing when it is no machine of ours. */
  open(path: string): Promise<PortApis | undefined> {
    if (this.updating.has(path)) return Promise.reject(new Error('port is using'));
    const running = this.opening.get(path);
    if (running) return running;
    const known = this.ports.get(path);
    // A question between the lines of a job would take the place of its answers.
    if (known?.productData && this.isBusy(path)) return Promise.resolve(known.apis);
    this.leftAtWork.delete(path);
    const opened = this.probe(path, known).finally(() => this.opening.delete(path));
    this.opening.set(path, opened);
    return opened;
  }

  /** Whether a job or a file is on its way through the port. */
  isBusy(path: string): boolean {
    return this.uploads.isBusy(path);
  }

  /** The answer, or nothing when there is none in time. */
  async getData(path: string, cmd: string, args?: unknown, timeout = COMMAND_TIMEOUT, protocol?: CommandProtocol) {
    return this.ask('get', path, cmd, args, timeout, protocol);
  }

  /** The first message that arrives, whatever it says, or nothing. */
  async setData(path: string, cmd: string, args: unknown = [], timeout = COMMAND_TIMEOUT, protocol?: CommandProtocol) {
    return this.ask('set', path, cmd, args, timeout, protocol);
  }

  exec(port: MachinePort, cmd: string | Uint8Array, args?: unknown): void {
    port.write(typeof cmd === 'string' ? lineOf(cmd, args) : cmd);
  }

  /** Ends what a page sends to its machines, or through one port. */
  cancelUploads(viewId: string, path?: string): void {
    this.uploads.cancel(viewId, path);
  }

  async updateFirmware(request: FirmwareRequest): Promise<void> {
    const { connectIdentity: path, tabId = '' } = request;
    await this.whileUpdating(path, () =>
      updateFirmware(request, progress => this.views.send(tabId, DeviceChannel.UPDATE_FIRMWARE_PROGRESS, progress)),
    );
  }

  async updateFirmwareByUsb({ connectIdentity: path }: { connectIdentity: string }): Promise<void> {
    await this.whileUpdating(path, () => updateFirmwareByUsb(path));
  }

  async dispose(): Promise<void> {
    this.uploads.cancelAll();
    await Promise.all([...this.ports.keys()].map(path => this.closeById(path)));
  }

  private async whileUpdating(path: string, run: () => Promise<void>): Promise<void> {
    if (this.updating.has(path)) throw new Error('port is using');
    // It would lose its brake first, and then its firmware in the middle of a job.
    if (this.hasJob(path) || this.isBusy(path) || this.leftAtWork.has(path)) throw new Error(HAS_JOB);
    this.updating.add(path);
    try {
      await this.closeById(path);
      await this.release(path);
      await run();
    } catch (cause) {
      console.error('=> updateFirmware', path, cause);
      throw new Error('updateFirmware error', { cause });
    } finally {
      this.updating.delete(path);
    }
  }

  private async probe(path: string, known: ManagedPort | undefined): Promise<PortApis | undefined> {
    const managed = known ?? this.create(path);
    const { port, apis } = managed;
    if (!port.isOpen) await this.release(path);
    await port.open();
    this.ports.set(path, managed);
    try {
      await pause(START_TIME);
      const insist = () => {
        // Whoever looks for a machine that was lost goes on, since it may be back.
        if (!port.isOpen) throw new Error(`The port ${path} was lost.`);
      };
      insist();
      const models = readModels();
      const version = await this.getData(path, 'M99', undefined, PROBE_TIMEOUT);
      insist();
      const name = version && (await this.getData(path, 'M100', undefined, PROBE_TIMEOUT));
      const product = parseProductByVersion(version, models);
      const model = models.find(({ extId }) => extId === product);
      if (!model || !product) {
        console.log('no product found', path, version);
        return undefined;
      }
      managed.productData = { ...structuredClone(model), version: version as string, product };
      if (name) managed.productData.name = name as string;
      return apis;
    } finally {
      // Nobody knows of a port behind which no machine was found.
      if (!managed.productData) await port.close();
    }
  }

  private create(path: string): ManagedPort {
    const port = new MachinePort(path);
    const lines = new GcodeLineSender(port);
    port.subject.subscribe(message => {
      // Thousands of them a second would keep the pages busy, which hear of the progress anyway.
      if (!lines.sending || !isConfirmation(message)) this.views.message(path, message);
    });
    port.on('error', error => this.views.error(path, error.message));
    port.on('close', reason => {
      this.ports.delete(path);
      this.views.disconnect(path, reason?.message ?? 'The port was closed.');
    });
    const managed: ManagedPort = { port, apis: this.createApis(port, lines, () => managed.productData) };
    return managed;
  }

  createApis(port: MachinePort, lines: GcodeLineSender, productData: () => ProductData | undefined) {
    const { path } = port;
    return {
      connectIdentity: path,
      hasOpen: () => port.isOpen,
      open: () => port.open(),
      close: () => port.close(),
      getData: (cmd: string, args?: unknown, timeout?: number, protocol?: CommandProtocol) =>
        this.getData(path, cmd, args, timeout, protocol),
      setData: (cmd: string, args?: unknown, timeout?: number, protocol?: CommandProtocol) =>
        this.setData(path, cmd, args, timeout, protocol),
      stopReadGcodeFile: () => lines.close(),
      uploadFile: (request: PageUpload) => this.uploads.run(port, lines, request),
      updateFirmware: (request: FirmwareRequest) => this.updateFirmware({ ...request, connectIdentity: path }),
      get productData() {
        return productData();
      },
    };
  }

  private async ask(
    kind: 'get' | 'set',
    path: string,
    cmd: string,
    args: unknown,
    timeout: number,
    protocol: CommandProtocol | undefined,
  ): Promise<unknown> {
    const port = this.ports.get(path)?.port;
    if (!port?.isOpen) throw new Error('get data, port is not open.');
    const command = makeCmd(cmd, kind, protocol);
    try {
      const accept = (message: string | Uint8Array) => command.checkResponse(message);
      const answer = port.subject.first(accept, timeout, `get '${cmd}' data timeout.`);
      this.exec(port, command.sendCmd, args);
      return command.transformResponse(await answer);
    } catch (error) {
      console.error('get data error.', error);
      return undefined;
    }
  }
}
