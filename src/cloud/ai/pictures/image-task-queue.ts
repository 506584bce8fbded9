import { shallowReactive } from 'vue';
import { delay } from '@/platform/async';
import { logger } from '@/platform/logger';
import { cancelImageEnhance, imageEnhance, type ImageTask as TaskState } from '@/platform/services/image-tasks';
import { useNetwork } from '@/platform/use-network';
import { projectSource, type Account } from '@/recovery/project-source';
import type { TextKey } from '@/texts';
import { commitTask, findLostTask, takeTask, type CommittedTask } from '../commit-task';
import { useImagoraPanelStore } from '../panel-store';
import { DONE, FAILED, FollowedTask, PROCESSING, QUEUED } from './followed-task';
import { originOf, pictureOf, type ImageTask, type NewImageTask, type TaskOutcome } from './image-task';
import { forgetTask, keepTask, findKeptTasks } from './kept-tasks';
import { whyNotDownloaded } from './result-picture';
import { simulateProgress } from './simulate-progress';
import { GENERATION_FAILED, TaskFailure } from './task-failure';

/** The account has as many tasks as the service takes. */
const SERVICE_FULL = 80110;

/** What sets the tasks of one AI tool apart. */
interface TaskKind {
  /** By which the service knows it. */
  scene: string;
  canceled: TextKey;
  cancelFailed: TextKey;
  describe(task: NewImageTask): { scene: string; [field: string]: unknown };
}

const INTERVAL = 2000;
/** Seconds: of a task whose beginning lies ahead, since the clock was set back. */
const LONGEST_AGE = 24 * 3600;
/** Lost answers in a row that end a task. It is paid, so one alone doesn't, nor does a computer without a network. */
const MOST_LOST_ANSWERS = 10;

/** Tasks of one AI tool: commits them, follows them and says how each ended. */
export class ImageTaskQueue {
  /** Committed tasks that run, oldest first. */
  readonly queue = shallowReactive<ImageTask[]>([]);
  /** All that this page has begun or gone on with, by key. */
  readonly #tasks = new Map<string, FollowedTask>();

  constructor(
    private readonly kind: TaskKind,
    readonly maxTasks = 5,
    readonly interval = INTERVAL,
  ) {}

  /** `account`: of whoever has asked for it, which may take a while before the picture can be committed. */
  async addTask(
    task: NewImageTask,
    account: Account = projectSource().account,
    origin = originOf(task.originDisplayId),
  ): Promise<TaskOutcome> {
    const underWay = [...this.#tasks.values()].filter(({ beginning, isRunning }) => beginning || isRunning);
    if (underWay.filter(({ record }) => record.uid === account.uid).length >= this.maxTasks) throw this.#tooMany();
    const record: ImageTask = {
      key: crypto.randomUUID(),
      taskId: '',
      uid: account.uid,
      status: '',
      createTime: Date.now(),
      ...task,
      sourceCanvasId: origin.canvasId,
      replaced: origin.picture,
    };
    const body = this.kind.describe(task);
    return this.#follow(record, () =>
      commitTask(body, account, () => imageEnhance(body, account.token), this.interval),
    );
  }

  /** False when undo, say, has given the bitmap another picture since: the result would be stretched over that one. */
  isStillWanted({ replaced, originDisplayId }: ImageTask): boolean {
    return replaced === undefined || replaced === pictureOf(originDisplayId);
  }

  /** Brings a finished task's picture into the drawing, now or when the same is asked for again. */
  async deliver(task: ImageTask, bring: () => Promise<void>): Promise<void> {
    try {
      await bring();
    } catch (error) {
      const reason = whyNotDownloaded(error);
      if (reason === 'out of reach') this.#tasks.get(task.key)!.missedBy = pictureOf(task.originDisplayId);
      else if (reason === 'gone') forgetTask(task);
      throw error;
    }
  }

  /** What is paid already for a picture that hasn't changed since, but couldn't be had. */
  findWaiting(originDisplayId: string, aiFilterName?: string): ImageTask | undefined {
    const { uid } = projectSource().account;
    const isWanted = ({ record }: FollowedTask) =>
      record.uid === uid && record.originDisplayId === originDisplayId && record.aiFilterName === aiFilterName;
    const picture = pictureOf(originDisplayId);
    return [...this.#tasks.values()].find(task => isWanted(task) && task.missedBy === picture)?.record;
  }

  fetchAgain(task: ImageTask): Promise<TaskOutcome> {
    return this.#follow(task, async () => ({ task_id: task.taskId }));
  }

  /** Goes on with what an earlier page has begun, and gives each task with its outcome. */
  async goOn(uid: string): Promise<{ task: ImageTask; outcome: Promise<TaskOutcome> }[]> {
    const kept = await findKeptTasks(this.kind.scene, uid);
    const tasks = kept.filter(({ key }) => !this.#tasks.has(key));
    for (const { taskId } of tasks) takeTask(taskId);
    return tasks.map(task => ({ task, outcome: this.#follow(task, () => this.#findAgain(task)) }));
  }

  /** The page may have ended before the service had answered. */
  async #findAgain(task: ImageTask): Promise<CommittedTask> {
    if (task.taskId) return { task_id: task.taskId };
    const findAge = () => {
      const age = (Date.now() - task.createTime) / 1000;
      return age < 0 ? LONGEST_AGE : age;
    };
    const found = await findLostTask(this.kind.describe(task), task, findAge, this.interval);
    if (!found) throw new Error('The service has never taken the task.');
    return found;
  }

  async #follow(record: ImageTask, commit: () => Promise<CommittedTask>): Promise<TaskOutcome> {
    const task = new FollowedTask(record);
    this.#tasks.set(record.key, task);
    task.beginning = this.#begin(task, commit).finally(() => (task.beginning = undefined));
    await task.beginning;
    return task.outcome.promise;
  }

  /** Commits the task and watches it from then on. */
  async #begin(task: FollowedTask, commit: () => Promise<CommittedTask>): Promise<void> {
    const { record } = task;
    keepTask(this.kind.scene, record);
    try {
      record.taskId = (await commit()).task_id;
    } catch (error) {
      forgetTask(record);
      refreshCredits();
      throw (error as { code?: number }).code === SERVICE_FULL ? this.#tooMany() : new TaskFailure(GENERATION_FAILED);
    }
    keepTask(this.kind.scene, record);
    record.status = 'prepare';
    task.isRunning = true;
    this.queue.push(record);
    refreshCredits();
    void this.#watch(task);
  }

  #tooMany(): TaskFailure {
    return new TaskFailure('editor.v1_0.enhance_maxnum_images', { maxnum: String(this.maxTasks) });
  }

  async #watch(task: FollowedTask): Promise<void> {
    const { record } = task;
    const progress = simulateProgress();
    const { isOnline } = useNetwork();
    let lost = 0;
    for (;;) {
      await delay(this.interval);
      if (!task.isRunning) return;
      if (!task.token) continue;
      const answer = await task.ask();
      if (!task.isRunning) return;
      if (task.isCanceled(answer)) return this.#endCanceled(task);
      if (answer !== 'unknown' && answer !== 'lost') {
        lost = 0;
        this.#take(task, answer, progress);
      } else if (isOnline.value && task.token && ++lost >= MOST_LOST_ANSWERS) {
        // A service that was away for long still makes what is paid: the next press asks after it.
        if (answer === 'lost') task.missedBy = record.replaced ?? pictureOf(record.originDisplayId);
        else forgetTask(record);
        return this.#end(task, 'failed', new TaskFailure(GENERATION_FAILED));
      }
    }
  }

  #take(task: FollowedTask, { status, estimated_duration: waitTime, result }: TaskState, progress: () => number): void {
    const { record } = task;
    if (status === QUEUED) Object.assign(record, { status: 'queued', waitTime });
    else if (status === PROCESSING) Object.assign(record, { status: 'processing', progress: progress() });
    else if (status === DONE || status === FAILED) {
      const { originDisplayId, sourceCanvasId } = record;
      const imageUrl = status === DONE ? result?.[0]?.image_url : undefined;
      if (!imageUrl) {
        forgetTask(record);
        this.#end(task, 'failed', new TaskFailure(GENERATION_FAILED));
        return;
      }
      record.progress = 100;
      this.#end(task, 'finished', { imageUrl, originDisplayId, sourceCanvasId, task: record });
    }
  }

  #end(task: FollowedTask, status: ImageTask['status'], result: TaskOutcome | TaskFailure): void {
    if (!task.isRunning) return;
    const { record, outcome } = task;
    task.isRunning = false;
    record.status = status;
    this.queue.splice(this.queue.indexOf(record), 1);
    if (result instanceof TaskFailure) outcome.reject(result);
    else outcome.resolve(result);
    // What failed or was called off has been given back.
    refreshCredits();
  }

  /** Rejects when the service goes on with the task: its picture comes all the same. */
  async cancelTask(taskId: string): Promise<void> {
    const record = this.queue.find(one => one.taskId === taskId);
    const task = record && this.#tasks.get(record.key);
    if (!task) return;
    task.calledOff = 'asked';
    try {
      await cancelImageEnhance({ task_id: taskId }, task.token);
      task.calledOff = 'confirmed';
    } catch (error) {
      logger.warn('=> AI task: cancel', error);
    }
    const answer = await task.ask();
    if (answer === 'lost' && task.calledOff === 'confirmed') {
      // The next look tells, unless the page ends before.
      forgetTask(task.record);
      return;
    }
    if (!task.isCanceled(answer)) throw new TaskFailure(this.kind.cancelFailed);
    this.#endCanceled(task);
  }

  #endCanceled(task: FollowedTask): void {
    forgetTask(task.record);
    this.#end(task, 'canceled', { message: this.kind.canceled });
  }

  /** Nobody is there any more to take the pictures: what they cost is given back. */
  async cancelAll(): Promise<void> {
    await Promise.allSettled([...this.#tasks.values()].map(({ beginning }) => beginning));
    await Promise.allSettled(this.queue.map(({ taskId }) => this.cancelTask(taskId)));
  }
}

const refreshCredits = () =>
  void useImagoraPanelStore()
    .initUserCredits()
    .catch((error: unknown) => logger.warn('=> AI credits', error));
