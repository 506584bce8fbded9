import { jobStatus } from '@/protocol/machine-report';
import type { MachineStatus } from '@/protocol/machine-commands';
import { PROCESSING_EVENT } from '@/protocol/processing';
import { ConnectedMachine } from './connected-machine';
import { tellFinishedJob } from './job-notice';
import { type Job, JOB_STATES, Jobs } from './jobs';
import { RowJobs } from './row-jobs';
import type { JobSending } from './sending';
import { Bed } from './surface/bed';

const { BEFORE_START, START_PROCESS, PAUSE_PROCESS, FINISH_PROCESS, DISCONNECT } = PROCESSING_EVENT;
/** A job that hasn't ended, as far as was heard. */
const AT_WORK: string[] = [START_PROCESS, PAUSE_PROCESS, DISCONNECT];

/** What a machine reports, and the job of ours that the project's screens follow. */
export class FollowedMachine extends ConnectedMachine {
  readonly jobs = new Jobs(this, job => this.onJobShown(job));
  /** In the mode that makes a piece of each row. */
  readonly rowJobs = new RowJobs(this.contexts, id => this.jobs.get(id)?.row);
  readonly bed = new Bed(this.contexts, () => this.deviceInfo.snCode);
  /** What can still be called off. */
  protected sending?: JobSending;
  /** The screens show a job that isn't there yet. */
  private get isNextOnItsWay(): boolean {
    return this.sending?.isAside === false;
  }

  protected get currentTask(): string {
    return this.jobs.currentId;
  }
  /** The screens show this one from now on. */
  protected onJobShown(_job: Job): void {}

  override async onConnected(): Promise<void> {
    await super.onConnected();
    const report = await this.connection.status();
    // A job may run that another page has started, or this one before it was loaded again. It may be paused meanwhile.
    this.follow((await this.findJob(report)) ? await this.connection.status() : report);
    await this.bed.ask(this.connection);
  }

  override deviceCmdParsing(message: string | Uint8Array): void {
    // Another machine may have been plugged in where this one was.
    const report = this.connected ? this.lastConnection!.hear(message) : undefined;
    if (report && !this.isOfJobBefore(report)) this.follow(report);
  }

  /** Of a machine that is told to begin, and still says how it has rested since the job before. */
  private isOfJobBefore({ status, taskId }: MachineStatus): boolean {
    const { currentStatus, taskId: own } = this.deviceInfo;
    const isToldToBegin = this.isNextOnItsWay && currentStatus === BEFORE_START;
    return isToldToBegin && taskId !== own && !JOB_STATES.includes(status);
  }

  /** The host has read it: an alarm in the middle of a job comes as a pause. */
  follow(report: MachineStatus): void {
    this.takeUp(report);
    this.bed.follow(report);
    const { currentStatus, taskId: before = '' } = this.deviceInfo;
    const job = report.taskId || before;
    const hadOurs = this.hasUploadGcode && job === before && AT_WORK.includes(currentStatus);
    // One that rests again, or was switched off meanwhile, tells no longer what has become of our job.
    const status = hadOurs ? (jobStatus(report) as MachineStatus['status']) : report.status;
    this.showProgress({ ...report, status }, job, hadOurs);
    if (status !== currentStatus || job !== before) this.noteChange(status, job);
  }

  private isOurs(job: string): boolean {
    return job !== '' && job === this.currentTask;
  }

  private showProgress(report: MachineStatus, job: string, hadOurs: boolean): void {
    const { status, progress } = report;
    const isJob = JOB_STATES.includes(status);
    this.reactiveData.isInProcessing = isJob;
    this.rowJobs.follow(isJob ? job : '');
    const done = hadOurs || (isJob && this.isOurs(job)) ? this.jobs.follow(report) : progress;
    if (isJob || status === FINISH_PROCESS) this.reactiveData.processing.processingPercent = done;
  }

  /** It works on another job, or otherwise. */
  private noteChange(status: MachineStatus['status'], job: string): void {
    if (status === FINISH_PROCESS) this.rowJobs.finish(job);
    // The job's screens ask when they close.
    else if (!JOB_STATES.includes(status) && !this.reactiveData.processing.visible) void this.rowJobs.refresh();
    const isOursAtWork = this.isOurs(job) && AT_WORK.includes(status);
    if (isOursAtWork) this.jobs.keepEstimate();
    this.deviceInfo = { currentStatus: status as PROCESSING_EVENT, taskId: job };
    // Our last job may have been over, and go on by the machine's own button.
    if (isOursAtWork) this.hasUploadGcode = true;
  }

  /** A job that was looked up in the list of jobs since the machine has begun with it. */
  private lookedUp = '';
  /** It may have begun with another job, as its own button, a printer's queue or another computer wants. */
  private takeUp(report: MachineStatus): void {
    const { status, taskId } = report;
    if (!JOB_STATES.includes(status)) this.lookedUp = '';
    else if (taskId && taskId !== this.currentTask) {
      // Ours has ended unheard.
      this.hasUploadGcode = false;
      if (this.isNextOnItsWay) return;
      const job = this.jobs.get(taskId);
      if (job) this.jobs.show(job);
      else if (taskId !== this.lookedUp) {
        this.lookedUp = taskId;
        this.findAgain(report).catch(error => console.warn('=> job of an earlier page', error));
      }
    }
  }
  private async findAgain(report: MachineStatus): Promise<void> {
    if (this.connected && (await this.findJob(report))) this.follow(await this.connection.status());
  }
  private async findJob({ status, taskId }: MachineStatus): Promise<boolean> {
    return JOB_STATES.includes(status) && taskId !== '' && taskId !== this.currentTask && this.jobs.find(taskId);
  }

  async correctionProcessingTime(): Promise<{ time: number }> {
    return { time: this.jobs.done };
  }

  /** Only what the job is: what becomes of it, the host tells. */
  override async generateProcessingTask(): Promise<void> {
    const { commonEventNames, postMessageToMain } = this.contexts.deviceContext;
    const { current } = this.jobs;
    const { taskId } = this.deviceInfo;
    // Another project's job bears that project's name and picture.
    if (current && (!taskId || taskId === current.task.id))
      await postMessageToMain(commonEventNames.GetProcessTaskInfo, this.jobs.describe(current));
  }

  override pushProcessingStatusToMessageCenter(status: PROCESSING_EVENT): void {
    if (status === FINISH_PROCESS)
      void tellFinishedJob(this, this.contexts).catch(error => console.warn('=> finished job', error));
  }
}
