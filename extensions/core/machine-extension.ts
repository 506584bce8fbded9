import type { DeviceService } from '@/bridge/device-types';
import type { SceneElement } from '@/canvas/contracts';
import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import type { Contexts } from '@/devices/extension/contexts';
import type { DeviceExtension, ExtensionConfig, UploadOptions, Values } from '@/project/device-extension';
import type { LaserValues } from '@/protocol/element-parameters';
import type { FramingSettings, JobManifest } from '@/protocol/job-manifest';
import { quote, type MachineStatus } from '@/protocol/machine-commands';
import type { OrderName, OrderTarget } from '@/protocol/machine-orders';
import { ERROR_MESSAGE, PROCESSING_EVENT } from '@/protocol/processing';
import { whileAwake } from '@/protocol/while-awake';
import { Camera, whyNoPicture } from './camera';
import type { FirmwareUpdates } from './firmware-updates';
import { FollowedMachine } from './followed-machine';
import { Framing } from './framing';
import { JobBuilder } from './job-builder';
import type { Job } from './jobs';
import { JobSending } from './sending';
import { SurfaceMeasuring } from './surface/measuring';

/** Below the folder of the view's temporary job. */
const IMPORTED = 'import.txt';

/** Also when it has ended already. */
const hasBegun = ({ taskId, prints = [] }: MachineStatus, job: string) =>
  taskId === job || prints.some(print => print.taskId === job);

/** What all our machines do: they get jobs and orders, and the camera sees where. */
export class MachineExtension extends FollowedMachine {
  readonly camera = new Camera(this.contexts, () => this.connection);
  readonly surface = new SurfaceMeasuring(() => this.connection);
  readonly builder = new JobBuilder(this);
  readonly framing = new Framing(this);

  constructor(contexts: Contexts, config: ExtensionConfig) {
    super(contexts, config);
    this.reactiveData.walkBorder.enable = true;
    Object.defineProperty(this.reactiveData.processing, 'batchTemplateSkip', { get: () => this.rowJobs.passed });
  }

  // ---- the camera, which sees the whole bed

  override onCanvasIdUpdate(): void {
    super.onCanvasIdUpdate();
    this.camera.bringUpToDate(this.instanceId);
  }

  getCurrentArea() {
    return { angle: 0, offsetX: 0, offsetY: 0 };
  }

  getCurrentAreaWithBgImage() {
    return { offsetX: 0, offsetY: 0, ...this.sheet };
  }

  readonly smartComposing: DeviceExtension['smartComposing'] = {
    takePhotoAndRecognize: async isNew => {
      try {
        const { base } = this.config.processingArea;
        return { recognizePath: await this.camera.findFreeRegions(this.instanceId, isNew, base) };
      } catch (error) {
        return { recognizePath: '', errKey: whyNoPicture(error as Error) };
      }
    },
  };

  // ---- making jobs

  /** What a job says of the machine, beside its elements. */
  manifest(): Omit<JobManifest, 'elements'> {
    const { base } = this.config.processingArea;
    const { acceleration, travelSpeed } = this.config;
    const values: Values = this.dataSource?.currentModeData ?? {};
    const { scanDirection, fillPath, greedyTsp, pathPlanning } = values;
    const isCustom = pathPlanning === 'custom';
    return {
      params: {
        area: { x: 0, y: 0, ...base },
        acceleration,
        travelSpeed: travelSpeed * 60,
        ...(isCustom && { scanDirection, fillPlanning: fillPath, greedyTsp }),
        framing: this.framingSettings,
        gc: { size: { w: base.width, h: base.height } },
      },
    };
  }
  get framingSettings(): FramingSettings {
    const { mode, power = 0, speed } = this.walkBorderData;
    return {
      ...(mode && { mode: mode as never }),
      power: Math.min(power, this.config.framingLight ?? 0),
      ...(speed && { speed: speed * 60 }),
    };
  }

  /** G-code of the machine's own that stands before an element; what stands behind the whole job is the manifest's `tail`. */
  headOf(_values: LaserValues): string | undefined {
    return undefined;
  }

  /** By element, the ways by which the beam comes to what it cuts. */
  leadInsOf(_elements: readonly SceneElement[], _canvas: QCanvas): ReadonlyMap<string, number[][]> {
    return new Map();
  }

  override parseData(options: Parameters<DeviceExtension['parseData']>[0]): Promise<void> {
    return this.builder.parseData(options);
  }
  override readonly gcodeBuilder: DeviceExtension['gcodeBuilder'] = this.builder.steps;
  override async estimatedTime(): Promise<number> {
    return Math.round(this.builder.result?.duration ?? 0);
  }
  override async killGcodeWorker(): Promise<void> {
    await this.contexts.deviceContext.kvq.killGcodeGenerate();
  }
  override getProcessPreviewShot(): Promise<void> {
    return this.builder.takePreviewShot();
  }
  override exportGcode(path?: string): Promise<void> {
    return this.builder.export(path || this.builder.next.task.gcodePath);
  }
  override repeatProcess(): void {
    this.builder.repeat();
    super.repeatProcess();
  }

  /** The job that the machine has, which the project may have left behind. */
  override postOriginGcode2GcodeViewer(): void {
    const { gcodePath } = this.taskManager.getTask(this.deviceInfo.snCode);
    // One that another computer has sent can't be drawn.
    const gcode = this.contexts.deviceContext.fs.isExists(gcodePath) ? gcodePath : [];
    window.postMessage({ type: 'gcode', data: { gcode } }, location.origin);
  }

  // ---- whether it is free

  /** Whoever wants to move the head, or to send what does, asks first. Answers the text that tells why it isn't free. */
  async makeRoom(): Promise<string | undefined> {
    await this.framing.endOwn();
    return this.whyBusy();
  }
  whyBusy(): string | undefined {
    if (!this.connected || !this.lastConnection) return 'device.status.please_connect_device';
    if (this.isInProcessing) return 'device.km610.device_working_please';
    return this.framing.isShown ? 'device.process.in_walk_border_status' : undefined;
  }

  /**
   * On its way to the machine a job may have spent minutes. Somebody at another computer has a hand there by now, while
   * the way round their piece is shown, or has left something else where this one was measured.
   */
  insistOnPlace(measured: string | undefined): void {
    if (this.bed.isOther(measured)) this.refuse('v2_2.measure_surface_revolution');
    if (this.framing.isShown) this.refuse('device.process.in_walk_border_status');
  }
  refuse(reason: string): never {
    this.warn(reason);
    // The user knows why.
    throw Object.assign(new Error(ERROR_MESSAGE.CANCEL), { code: -1 });
  }

  // ---- the way round a job

  override startWalkBorder(gcode: string): Promise<void> {
    return this.framing.start(gcode, this.builder.framedManifest);
  }
  override stopWalkBorder(): Promise<void> {
    return this.framing.stop();
  }

  override follow(report: MachineStatus): void {
    const wasFraming = this.framing.isShown;
    super.follow(report);
    if (wasFraming && !this.framing.isShown) this.framing.noteEnd();
  }
  override onInactivate(): void {
    super.onInactivate();
    this.framing.leave();
  }

  /** A head that shows the way round a job couldn't be stopped any more. */
  async updateFirmware(...how: Parameters<FirmwareUpdates['install']>): Promise<void> {
    if (this.framing.isShown) await this.framing.stop();
    await this.firmwareUpdates.install(...how);
  }

  // ---- sending

  /** It lies in a folder of its own, so that nothing changes it while the machine works. */
  protected createJob(): Job {
    const { next } = this.builder;
    const job = this.jobs.create(next);
    this.rowJobs.send(job.task.id, next.task.id !== '');
    return job;
  }
  protected async fill({ task, from = task }: Job): Promise<void> {
    const { fs } = this.contexts.deviceContext;
    await fs.ensureDir(task.gcodeRootPath);
    for (const name of ['gcodePath', 'borderPath', 'previewPath', 'manifest'] as const)
      if (fs.isExists(from[name])) await fs.copyFile(from[name], task[name]);
  }

  override async genTaskId(): Promise<string> {
    const { taskManager } = this.contexts.appContext.utils;
    const { snCode } = this.deviceInfo;
    const last = taskManager.getTaskById(snCode);
    const job = this.createJob();
    try {
      await this.fill(job);
    } catch (error) {
      // Once the disk has room again, the last job can still be made once more.
      if (last && this.jobs.current === job) taskManager.setTaskById(snCode, last);
      throw error;
    }
    return job.task.id;
  }

  override async uploadGCode(
    onStart: (write: () => Promise<void>) => Promise<void>,
    onCheckFail: (reason: unknown) => void,
    { onProgress, gcode, isFullPath, isImportGcode }: UploadOptions,
  ): Promise<void> {
    const refusal = await this.makeRoom();
    if (refusal) {
      this.warn(refusal);
      onCheckFail(refusal);
      return;
    }
    if (await this.hasOtherHead()) {
      // Coming back with it, the machine asks whether the project changes to its power.
      this.onDisconnect();
      this.contexts.appContext.tryToConnectExt('disConnect');
      onCheckFail('The machine has another head.');
      return;
    }
    const { fs, appDataPath } = this.contexts.deviceContext;
    const sending = new JobSending(this.contexts, this.lastConnection!, { isAside: isImportGcode });
    const write = async () => {
      // A file from elsewhere takes no job's place: one may be prepared, or still be built there.
      const sent = isImportGcode
        ? { id: '', gcode: this.taskManager.tempTask.gcodeRoot + IMPORTED }
        : this.jobs.current!.task;
      if (gcode) await fs.copyFile(isFullPath ? gcode : `${appDataPath}/${gcode}`, `${appDataPath}/${sent.gcode}`);
      await sending.send(sent, onProgress);
    };
    await this.send(sending, async () => {
      await onStart(write);
      // Without the job's screens nobody could stop it from here: its owner presses the machine's button.
      return isImportGcode ? undefined : this.jobs.current;
    });
  }

  /** Lets the machine begin with a job as soon as it is there, unless that is called off. */
  protected async send(sending: JobSending, bring: () => Promise<Job | undefined>): Promise<void> {
    this.sending = sending;
    try {
      // From the press on: a long job is copied for minutes before it goes on its way.
      const job = await whileAwake(async () => {
        const brought = await bring();
        if (brought) await this.checkPlace(brought);
        return brought;
      });
      if (job) await this.beginSent(job, sending);
    } finally {
      // One that was given up may end beside the next one.
      if (this.sending === sending) {
        this.sending = undefined;
        this.rowJobs.endSending();
      }
    }
  }

  /** Whether the row, the machine and what lies in it are still free for the job that has arrived. */
  private async checkPlace(job: Job): Promise<void> {
    if (!(await this.rowJobs.isFree(job.task.id))) this.refuse('ext.rows.taken');
    job.measured = await this.bed.readMeasured(job.task.manifest);
    await this.framing.endOwn();
    this.insistOnPlace(job.measured);
    await this.beforeStart(job);
  }

  private async beginSent(job: Job, sending: JobSending): Promise<void> {
    const { id } = job.task;
    sending.insist();
    if (job === this.jobs.current) {
      this.rowJobs.begin(id);
      this.bed.begin(id, job.measured);
      this.follow({ status: PROCESSING_EVENT.BEFORE_START as never, progress: 0, taskId: id, time: 0 });
    }
    try {
      await this.begin(id);
    } finally {
      // Also when nobody knows whether it has begun.
      if (sending.isCalledOff) await this.withdraw(id);
    }
  }
  protected withdraw(job: string): Promise<void> {
    return this.cancelProcessing(job);
  }

  /**
   * A cable doesn't notice that its machine is switched off. Somebody may have changed its head meanwhile, and would burn
   * with settings for the former one.
   */
  private async hasOtherHead(): Promise<boolean> {
    const { power } = await this.connection.facts().catch((): { power?: number } => ({}));
    return power !== undefined && String(power) !== String(this.deviceInfo.power);
  }

  private async begin(job: string): Promise<void> {
    try {
      await this.steer('start', { taskId: job }, () => this.connection.command('start', quote(job)));
    } catch (error) {
      // Its answer may have got lost, or another computer was quicker: the machine itself knows whose job it has.
      const report = await this.connection.status();
      this.follow(report);
      if (!hasBegun(report, job)) throw error;
    }
  }

  /** The machine has the job, and is told next to begin. */
  protected async beforeStart(_job: Job): Promise<void> {}

  override async cancelUploadGCode(): Promise<void> {
    this.sending?.callOff();
  }

  /** Over a network a file goes its own way, and would arrive all the same. */
  override onDisconnect(error?: unknown): void {
    if (this.connected) this.framing.noteLoss();
    super.onDisconnect(error);
    this.sending?.cancel();
  }

  // ---- orders for a job

  /** Through the host, which goes on where this page ends, and brakes also when the machine is just away. */
  async steer(
    name: OrderName,
    about: Omit<OrderTarget, 'connectIdentity'> = { taskId: this.deviceInfo.taskId },
    byItself = () => this.connection.command(name),
  ): Promise<void> {
    const { connectIdentity } = this.deviceInfo;
    const { order } = this.contexts.deviceContext.deviceService as Partial<DeviceService>;
    if (!(await order?.({ connectIdentity, ...about }, name))) await byItself();
  }

  private async whileTrue(flag: string, run: () => Promise<void>): Promise<void> {
    this.reactiveData[flag] = true;
    try {
      await run();
    } finally {
      this.reactiveData[flag] = false;
    }
  }
  override pauseProcessing(job = this.currentTask): Promise<void> {
    return this.whileTrue('pauseProcessingLoading', () => this.steer('pause', { taskId: job }));
  }
  override continueProcess(job = this.currentTask): Promise<void> {
    return this.steer('resume', { taskId: job });
  }
  override cancelProcessing(job = this.currentTask): Promise<void> {
    return this.whileTrue('cancelProcessingLoading', () => this.steer('stop', { taskId: job }));
  }

  // ---- rows

  get originBatchTemplateData(): Values[] {
    return this.rowJobs.left;
  }
  get batchTemplateStatus() {
    return this.rowJobs.status;
  }
  skipBatchTemplate(order: number): void {
    this.rowJobs.pass(order);
  }
}
