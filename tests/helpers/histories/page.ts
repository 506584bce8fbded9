import { reactive, ref, shallowRef } from 'vue';
import { connecting } from '@/devices/connector/connect-machine';
import { followingStatus } from '@/devices/connector/follow-status';
import { reconnecting } from '@/devices/connector/reconnect';
import type { Contexts } from '@/devices/extension/contexts';
import { world } from '@/host/devices/testing/virtual-network';
import { Place } from '@/host/devices/testing/virtual-time';
import type { RequestContext } from '@/host/request-server';
import { DeviceChannel } from '@/protocol/device-channels';
import type { MachineExtension } from '../../../extensions/core/machine-extension';
import { Ext as Printer } from '../../../extensions/km410';
import { Ext as Laser } from '../../../extensions/marlo';
import type { Bench } from './bench';
import type { Computer } from './computer';
import { story } from './story';
import { upload } from './upload';

/* eslint-disable @typescript-eslint/no-explicit-any */

const { tell } = story;

const taskOf = (id: string, folder = id) => ({
  id,
  gcode: `task/${folder}/gcode.txt`,
  gcodeRoot: `task/${folder}/`,
  preparing: {},
  getManifestData: async () => null,
});
type Task = ReturnType<typeof taskOf>;

/** A project's page with the packages of its machines. */
export class Page {
  readonly place: Place;
  readonly exts = new Map<Bench, MachineExtension>();
  current?: MachineExtension;
  /** The machine that it has told to frame. */
  wantsFrame?: Bench;
  isFraming = false;
  /** A question covers its buttons. */
  isAsked = false;
  isConnecting = false;
  /** The job that it has prepared last. */
  sent = '';
  private wanted?: Bench;
  private readonly tasks = new Map<string, Task>();
  private readonly goneListeners: (() => void)[] = [];
  private readonly context: RequestContext;
  private readonly contexts: Contexts;

  readonly state = {
    data: reactive<Record<string, any>>({}),
    usedDevices: shallowRef<Record<string, any>>({}),
    currentInstanceId: ref(''),
    ext: { value: undefined as MachineExtension | undefined },
    connectVisible: ref(false),
    connectDeviceModalVisible: ref(false),
    getExtById: (id: string) => [...this.exts.values()].find(ext => ext.instanceId === id),
  } as any;
  private readonly connects = connecting(this.state);
  private readonly statuses = followingStatus(this.state);
  private readonly reconnects = reconnecting(this.state, {
    ...this.connects,
    updateCurrentInstanceId: (ext: any, onDone?: () => unknown) => this.makeCurrent(ext, onDone),
  } as never);

  constructor(
    readonly computer: Computer,
    readonly id = `project ${++story.count}`,
  ) {
    this.place = new Place(computer.name);
    this.context = {
      viewId: id,
      viewName: 'project',
      send() {},
      onGone: listener => this.goneListeners.push(listener),
    };
    this.contexts = this.createContexts();
    world.owners.set(this.place, this);
    computer.pages.push(this);
    story.pages.add(this);
  }

  invoke(channel: string, ...args: unknown[]): Promise<unknown> {
    return this.computer.ask(this.place, this.context, channel, args);
  }

  extOf(id: string): MachineExtension {
    const bench = story.benches.find(({ name }) => name === id.split(':')[1]) ?? this.wanted!;
    const known = this.exts.get(bench);
    if (known) return known;
    const ext = new (bench.isPrinter ? Printer : Laser)(this.contexts) as unknown as MachineExtension;
    this.exts.set(bench, ext);
    ext.on('UPDATE_DEVICE_INFO', (report: any) => void this.statuses.updateCurrentData(report));
    return ext;
  }
  get bench(): Bench | undefined {
    return [...this.exts].find(([, ext]) => ext === this.current)?.[0];
  }

  /** The job that the buttons of its screens are for, if they show one. */
  get job(): { id: string; status: string } | undefined {
    const { current: ext } = this;
    if (!ext?.connected) return undefined;
    const { snCode, taskId, currentStatus: status } = ext.deviceInfo;
    const { id } = ext.taskManager.getTask(snCode);
    return id && taskId === id && ext.hasUploadGcode ? { id, status } : undefined;
  }

  private createContexts(): Contexts {
    const { computer, id, tasks, state } = this;
    const prepared = taskOf('', id);
    const taskManager = {
      tempTask: prepared,
      getTask: (key: string) => tasks.get(key) ?? prepared,
      getTaskById: (key: string) => tasks.get(key),
      setTaskById: (key: string, task: Task) => tasks.set(key, task),
      createTask: (extId: string, key: string) =>
        this.createTask(`PC_${extId}_${key}_${Date.now()}${story.count++}`, key),
      resumeTask: (key: string, job: string) => tasks.set(key, taskOf(job)),
      readTaskList: async () => structuredClone(computer.records),
    };
    const messages: Record<string, (data: any) => unknown> = {
      GetProcessTaskInfo: data => computer.tellList(data),
      AddDTTask: data => this.inList(() => computer.list.addTjTask(data)),
      UpdateDTTasks: data => this.inList(() => computer.list.updateTjTasks(data)),
    };
    return {
      appContext: {
        projectId: id,
        projectName: id,
        canvasId: '',
        editorStore: {},
        batchTemplateService: {},
        indexedDBWrapper: {
          get: async (key: string) => computer.used[key],
          async add(fields: any) {
            computer.used[fields.instanceId] = { ...computer.used[fields.instanceId], ...fields };
            state.usedDevices.value = { ...computer.used };
          },
        },
        showMessage: ({ contentI18nKey }: any) => tell(`   ${id} says ${contentI18nKey}`),
        showGuideFromDevice: async () => {},
        correctTime: async () => {},
        tryToConnectExt: () => this.lookFor(this.current),
        processingStore: {
          data: {} as Record<string, object>,
          currentState: { stepName: '' },
          addState(key: string) {
            this.data[key] ??= { totalTime: -1, hasGenerateTotalTime: -1 };
          },
          getCountTime: () => false,
          getRealTimeUse: () => 0,
          resetTimeUse() {},
          updateTaskId() {},
        },
        t: (key: string) => key,
        utils: { taskManager },
      },
      deviceContext: {
        appDataPath: '/data',
        commonEventNames: new Proxy({}, { get: (_, name) => name }),
        deviceService: {
          entrust: (key: string, orders: unknown) => this.invoke(DeviceChannel.ENTRUST_MACHINE, key, orders),
          order: (target: unknown, name: unknown) => this.invoke(DeviceChannel.ORDER_MACHINE, target, name),
        },
        fs: { ensureDir: async () => {}, isExists: () => false, copyFile: async () => {} },
        fileHelper: {
          calculateMd5: async (path: string) => path,
          exactWriteFile: async () => {},
          writeData: async () => {},
        },
        makeFilePath: () => '',
        postMessageToMain: async (name: string, data: unknown) => messages[name]?.(structuredClone(data)),
        uploadGcode: (request: any) => upload(this, request),
      },
    } as unknown as Contexts;
  }

  private createTask(id: string, key: string): Task {
    const { now } = world.time;
    const { computer } = this;
    const pressed = { wish: 'burn' as const, wishedAt: now, wishedBy: computer, brakedAt: -Infinity };
    story.jobs.set(id, { id, by: computer, ...pressed, isSending: true, sentAt: now });
    tell(`${this.id} prepares ${id}`);
    this.sent = id;
    const task = taskOf(id);
    this.tasks.set(key, task);
    return task;
  }

  private inList(run: () => Promise<unknown>): Promise<void> {
    return new Promise(done =>
      world.time.at(this.computer.tabBar, 2, () => void run().finally(() => world.time.at(this.place, 1, done))),
    );
  }

  discover(receive: (report: object) => void): Promise<void> {
    return new Promise(done =>
      world.time.at(this.place, 2000, () => {
        for (const { address: ip, model: extId, name } of story.benches)
          if (world.network.leads(this.computer.host, ip)) receive({ ip, extId, name, type: 'localNet' });
        world.time.at(this.place, 1000, done);
      }),
    );
  }

  /** As `devices/messages` does. */
  hear({ eventName, data: { connectIdentity, msg, error } }: any): void {
    const exts = [...this.exts.values()].filter(({ device }) => device?.connectIdentity === connectIdentity);
    if (eventName === 'DeviceMessage')
      for (const ext of exts) {
        ext.deviceCmdParsing(msg);
        if (!ext.connected) void this.reconnects.followAgain(ext as never).catch(() => {});
      }
    if (eventName === 'DeviceDisconnect')
      for (const ext of exts.filter(({ connected }) => connected)) {
        ext.onDisconnect(error);
        if (ext === this.current) this.lookFor(ext);
      }
  }

  private lookFor(ext?: MachineExtension): void {
    if (ext) void this.reconnects.tryToConnectExt(ext as never, 'disConnect').catch(() => {});
  }

  /** As the connector does, without the project's parameters. */
  async makeCurrent(ext: MachineExtension, onDone: () => unknown = () => {}): Promise<void> {
    const { state, current } = this;
    if (current !== ext) current?.onInactivate();
    this.current = state.ext.value = ext;
    state.currentInstanceId.value = ext.instanceId;
    state.data[ext.instanceId] ??= { ...ext.deviceInfo };
    ext.onActive();
    if (!ext.connected) this.lookFor(ext);
    await onDone();
  }

  /** From the connect dialog. */
  async connect(bench: Bench, choice = 0): Promise<void> {
    Object.assign(this, { wanted: bench, isConnecting: true });
    const { model: extId, instanceId, machine } = bench;
    const options = { ...bench.wayFor(this.computer, choice), extId, instanceId, version: machine.facts.version };
    try {
      const ext = await this.connects.connectExt({ ...options, from: 'connect' });
      this.computer.leftAlone.delete(bench);
      await this.makeCurrent(ext as unknown as MachineExtension);
    } finally {
      this.isConnecting = false;
    }
  }

  /** From the list of machines, whether it is there or not. */
  workWith(bench: Bench): Promise<void> {
    const known = this.exts.get(bench);
    const ext = known ?? this.extOf(bench.instanceId);
    const { name: snCode, model: extId, isPrinter } = bench;
    if (!known) ext.deviceInfo = { ...bench.wayFor(this.computer, 1), snCode, extId, power: isPrinter ? 0 : 10 };
    return this.makeCurrent(ext);
  }

  async disconnect(): Promise<void> {
    const { current: ext, state } = this;
    if (!ext) return;
    ext.deviceInfo = { shouldTryConnect: false };
    state.data[ext.instanceId].shouldTryConnect = false;
    await this.invoke(DeviceChannel.CLOSE_CONNECT, ext.deviceInfo.connectIdentity);
  }

  noteGone(): void {
    story.pages.delete(this);
    for (const bench of story.benches) bench.leave(this);
  }

  async leave(): Promise<void> {
    tell(`${this.id} goes`);
    this.noteGone();
    world.time.end(this.place);
    this.computer.pages = this.computer.pages.filter(page => page !== this);
    // What it has said before arrives before that.
    world.time.at(this.computer.host, 2, () => this.goneListeners.forEach(listener => listener()));
    await world.time.pass(3);
  }
}
