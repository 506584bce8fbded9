import type { JobTask } from '@/platform/tasks/job-task';
import type { DeviceExtension } from '@/project/device-extension';
import { COMMAND, quote, type MachineStatus } from '@/protocol/machine-commands';
import { ERROR_MESSAGE, PROCESSING_EVENT, PROCESSING_STEP_NAMES } from '@/protocol/processing';
import { orders } from '../core/connection';
import type { Job } from '../core/jobs';
import { extensionOf } from '../core/model-extension';
import { JobSending } from '../core/sending';
import { printer } from './model';
import { PrintList } from './print-list';

/** Takes prints while it is at work, and makes one after the other. */
export class QueueingPrinter extends extensionOf(printer) {
  protected override readonly orders = { ...orders, withdraw: COMMAND.withdraw };
  private readonly list = new PrintList(this.contexts);

  /** A printer that still rests, or ends another print, hasn't begun with the one that these screens show. */
  private readReport(report: MachineStatus): MachineStatus {
    const { currentTask: taskId } = this;
    const waits = report.prints?.some(print => print.taskId === taskId && print.status === 'WAIT_PRINT');
    return waits ? { ...report, taskId, status: PROCESSING_EVENT.BEFORE_START as never, progress: 0, time: 0 } : report;
  }

  override follow(told: MachineStatus): void {
    const report = this.readReport(told);
    super.follow(report);
    if (report.prints) this.list.follow(report.prints);
  }

  protected override beforeStart(job: Job): Promise<void> {
    return this.list.add({ ...this.jobs.describe(job), totalTime: Math.round(job.pace.at(-1) ?? 0) });
  }

  /** The printer itself tells what becomes of its prints. */
  override async generateProcessingTask(): Promise<void> {}

  override async uploadGCode(...how: Parameters<DeviceExtension['uploadGCode']>): Promise<void> {
    const [, , { isImportGcode, onProgress }] = how;
    if (!isImportGcode && this.isInProcessing && this.connected) return this.enqueue(onProgress);
    const before = this.contexts.appContext.utils.taskManager.getTask(this.deviceInfo.snCode);
    return super.uploadGCode(...how).catch(async (error: unknown) => {
      // It may be listed already.
      if (this.currentTask !== before.id) await this.list.drop(this.currentTask);
      throw error;
    });
  }

  /** A printer that is at work gets the print all the same, and begins with it afterwards. */
  private async enqueue(onProgress?: (fraction: number) => void): Promise<void> {
    const { appContext } = this.contexts;
    const { taskManager } = appContext.utils;
    const { snCode } = this.deviceInfo;
    const running = taskManager.getTask(snCode);
    const job = this.createJob();
    const { id } = job.task;
    // The screens stay with the print that runs.
    taskManager.setTaskById(snCode, running as JobTask);
    const sending = new JobSending(this.contexts, this.connection, { isAside: true });
    onProgress?.(0);
    try {
      await this.send(sending, async () => {
        await this.fill(job);
        await sending.send(job.task, onProgress);
        return job;
      });
    } catch (error) {
      await this.list.drop(id);
      if (error !== ERROR_MESSAGE.CANCEL || !this.connected) this.warn('device.process.gcode_upload_fail');
      throw error;
    }
    if (sending.isCalledOff) return;
    // Whoever follows the print that runs goes on doing so. The preview of one that is made once more names no step.
    const { stepName } = appContext.processingStore?.currentState ?? {};
    if (this.reactiveData.processing.visible && (!stepName || stepName === PROCESSING_STEP_NAMES.PREVIEW))
      this.minimizePreview();
    appContext.showMessage({ contentI18nKey: 'ext.print.queued', type: 'success', instanceId: this.instanceId });
  }
  protected override async withdraw(job: string): Promise<void> {
    await this.steer('stop', { taskId: job }, () => this.connection.command('withdraw', quote(job)));
    await this.list.drop(job);
  }

  /** Every page with this printer passes an order of the list on; the first one has carried it out. */
  private async order(taskId: string, wanted: PROCESSING_EVENT, give: () => Promise<void>): Promise<void> {
    if (taskId !== this.deviceInfo.taskId) return;
    await give().catch((error: unknown) => {
      if (this.deviceInfo.currentStatus !== wanted) throw error;
    });
  }
  override pauseProcessing(taskId?: string): Promise<void> {
    const pause = () => super.pauseProcessing(taskId);
    return taskId ? this.order(taskId, PROCESSING_EVENT.PAUSE_PROCESS, pause) : pause();
  }
  startProcessing(taskId: string): Promise<void> {
    return this.order(taskId, PROCESSING_EVENT.START_PROCESS, () => this.continueProcess(taskId));
  }
  async cancelTjProcessing(taskId: string): Promise<void> {
    if (!this.connected) return this.warn('device.status.please_connect_device');
    await this.withdraw(taskId);
  }
  async callProcessing(taskId: string): Promise<void> {
    if (taskId === this.deviceInfo.taskId)
      await this.contexts.appContext.processingStore?.callProcessing(this.instanceId, taskId);
  }
}
