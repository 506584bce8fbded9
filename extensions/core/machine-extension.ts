import type { Contexts } from '@/devices/extension/contexts';
import type { DeviceExtension, ExtensionConfig, UploadOptions, Values } from '@/project/device-extension';
import { PROCESSING_EVENT } from '@/protocol/processing';
import { quote, type MachineStatus } from '@/protocol/machine-commands';
import { whileAwake } from '@/protocol/while-awake';
import { Camera, whyNoPicture } from './camera';
import { CommandedMachine } from './commanded-machine';
import type { Job } from './jobs';
import { JobSending } from './sending';
import { SurfaceMeasuring } from './surface/measuring';

/** Below the folder of the view's temporary job. */
const IMPORTED = 'import.txt';

/** Also when it has ended already. */
const hasBegun = ({ taskId, prints = [] }: MachineStatus, job: string) =>
  taskId === job || prints.some(print => print.taskId === job);

/** What all our machines do: a job is sent there, and the camera sees where. */
export class MachineExtension extends CommandedMachine {
  readonly camera = new Camera(this.contexts, () => this.connection);
  readonly surface = new SurfaceMeasuring(() => this.connection);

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

  // ---- sending

  /** It lies in a folder of its own, so that nothing changes it while the machine works. */
  protected createJob(): Job {
    const { next } = this;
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
    const sending = new JobSending(this.contexts, this.machine!, isImportGcode);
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
        if (!brought) return undefined;
        if (!(await this.rowJobs.isFree(brought.task.id))) this.refuse('ext.rows.taken');
        brought.measured = await this.bed.readMeasured(brought.task.manifest);
        await this.endOwnFraming();
        this.insistOnPlace(brought.measured);
        await this.beforeStart(brought);
        return brought;
      });
      if (!job) return;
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
    } finally {
      // One that was given up may end beside the next one.
      if (this.sending === sending) {
        this.sending = undefined;
        this.rowJobs.endSending();
      }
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
    super.onDisconnect(error);
    this.sending?.cancel();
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
