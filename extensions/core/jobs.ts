import type { BaseExtension } from '@/devices/extension/base-extension';
import type { JobTask } from '@/platform/tasks/job-task';
import type { Values } from '@/project/device-extension';
import type { MachineStatus } from '@/protocol/machine-commands';
import { secondsDone, timeShare } from '@/protocol/job-pace';
import { PROCESSING_EVENT } from '@/protocol/processing';
import type { TaskRecord } from '@/protocol/tasks';
import type { JobRow } from './row-jobs';

const { BEFORE_START, START_PROCESS, PAUSE_PROCESS } = PROCESSING_EVENT;
/** Of a job that a machine has and that wasn't interrupted. */
export const JOB_STATES: string[] = [BEFORE_START, START_PROCESS, PAUSE_PROCESS];

/** A job that this page has given to its machine, or found there again. Both know it by its id. */
export interface Job {
  readonly task: JobTask;
  /** When which of its lines is reached: see `JobResult.pace`. */
  readonly pace: number[];
  /** What was built, or is made once more. */
  readonly from?: JobTask;
  /** Where each row is a job. */
  readonly row?: JobRow;
  /** The curved workpiece that it is made for. */
  measured?: string;
}

/** The jobs of one machine, and the one among them that the project's screens and their clock follow. */
export class Jobs {
  private readonly known = new Map<string, Job>();
  /** Seconds of it that the machine has behind it. */
  done = 0;

  constructor(
    private readonly machine: BaseExtension,
    private readonly onShow: (job: Job) => void,
  ) {}

  private get taskManager() {
    return this.machine.contexts.appContext.utils.taskManager;
  }
  /** What the screens know of it. */
  private get record() {
    return this.machine.contexts.appContext.processingStore?.data[this.machine.instanceId];
  }

  get(id: string): Job | undefined {
    return this.known.get(id);
  }
  get currentId(): string {
    return this.taskManager.getTask(this.machine.deviceInfo.snCode).id;
  }
  get current(): Job | undefined {
    return this.get(this.currentId);
  }

  create({ task: from, pace, row }: Job): Job {
    const job = { task: this.taskManager.createTask(this.machine.id, this.machine.deviceInfo.snCode), from, pace, row };
    this.known.set(job.task.id, job);
    return job;
  }

  show(job: Job): void {
    const { machine } = this;
    const { processingStore } = machine.contexts.appContext;
    this.taskManager.setTaskById(machine.deviceInfo.snCode, job.task);
    processingStore?.resetTimeUse(machine);
    processingStore?.updateTaskId(machine.instanceId, job.task.id);
    this.onShow(job);
  }

  /** It may have been sent before this page was loaded anew: then the list of jobs knows it as this project's. */
  async find(id: string): Promise<boolean> {
    const { machine, currentId: before } = this;
    const { projectId, processingStore } = machine.contexts.appContext;
    const list: Values[] = await this.taskManager.readTaskList();
    const own = list.find(job => job.id === id && job.projectId === projectId);
    // Meanwhile the next one may be on its way.
    if (!own || !processingStore || this.currentId !== before) return false;
    const { totalTime = -1, pace = [] } = own;
    const job = { task: this.taskManager.resumeTask(machine.deviceInfo.snCode, id), pace };
    this.known.set(id, job);
    processingStore.addState(machine.instanceId);
    this.show(job);
    const record = processingStore.data[machine.instanceId];
    // A job that is being prepared has its own estimate there.
    if (record.totalTime < 0) record.totalTime = totalTime;
    Object.assign(record, { taskId: id, hasGenerateTotalTime: totalTime });
    machine.hasUploadGcode = true;
    return true;
  }

  /** The part of its time that is over. Its clock goes as fast as the machine. */
  follow(report: MachineStatus): number {
    const { machine, record, current } = this;
    const { processingStore } = machine.contexts.appContext;
    const { hasGenerateTotalTime: estimate = -1, timer } = record ?? {};
    const isCountdown = estimate > 0 && processingStore?.getCountTime(machine);
    // None at all would say that nothing is known.
    this.done = Math.max(0.001, isCountdown ? secondsDone(report, estimate, current?.pace) : report.time);
    timer?.setStart(estimate, this.done);
    return timeShare(report.progress, current?.pace);
  }

  /** The screens forget a job when they are left after its end, or after its machine was lost. */
  keepEstimate(): void {
    const { machine, record, currentId: taskId } = this;
    if (!record || (machine.hasUploadGcode && record.taskId === taskId && record.hasGenerateTotalTime > 0)) return;
    Object.assign(record, { taskId, hasGenerateTotalTime: Math.round(this.current?.pace.at(-1) ?? -1) });
  }

  /** What the list of jobs shows of it. What becomes of it, the host tells. */
  describe({ task, pace }: Job): TaskRecord {
    const { machine } = this;
    const { projectId, projectName, projectStore } = machine.contexts.appContext;
    return {
      id: task.id,
      projectId,
      extInstanceId: machine.instanceId,
      deviceName: machine.deviceInfo.name,
      fileName: projectName,
      filePath: projectStore?.path ?? '',
      // Another machine may be the current one by now.
      totalTime: this.record?.hasGenerateTotalTime ?? 0,
      manualSet: false,
      imgUrl: task.previewPath,
      imgThumbUrl: task.previewPath,
      pace,
    };
  }
}
