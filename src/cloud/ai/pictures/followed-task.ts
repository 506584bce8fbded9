import { shallowReactive } from 'vue';
import { createPromiseHandler } from '@/platform/async';
import { logger } from '@/platform/logger';
import { getImageEnhanceProcessingStatus, type ImageTask as TaskState } from '@/platform/services/image-tasks';
import { projectSource } from '@/recovery/project-source';
import type { ImageTask, TaskOutcome } from './image-task';

/** How the service names the states of a task. */
export const [QUEUED, PROCESSING, DONE, FAILED] = [1, 2, 3, 4];

/** A task from the press that begins it until its picture is in the drawing. */
export class FollowedTask {
  readonly record: ImageTask;
  readonly outcome = createPromiseHandler<TaskOutcome>();
  /** Until the service has taken it, or hasn't. */
  beginning?: Promise<void>;
  /** From then until it ends. */
  isRunning = false;
  /** The service was told to stop, and may have confirmed that. */
  calledOff?: 'asked' | 'confirmed';
  /** It is paid, but its picture couldn't be had so far: in short, the one that this was to replace. */
  missedBy?: string;

  constructor(record: ImageTask) {
    this.record = shallowReactive(record);
  }

  /** Empty while somebody else is signed in, or nobody. */
  get token(): string {
    const { account } = projectSource();
    return account.uid === this.record.uid ? account.token : '';
  }

  /** What the service says of it: "unknown" when it has no such task, and "lost" when no answer has come. */
  async ask(): Promise<TaskState | 'unknown' | 'lost'> {
    try {
      const [state] = await getImageEnhanceProcessingStatus({ task_ids: [this.record.taskId] }, this.token);
      return state ?? 'unknown';
    } catch (error) {
      logger.warn('=> AI task: state', error);
      return 'lost';
    }
  }

  /** Only the answer to a cancel may have been lost; and what had ended by then is paid, and brings its picture. */
  isCanceled(answer: TaskState | 'unknown' | 'lost'): boolean {
    if (!this.calledOff || answer === 'lost') return false;
    return (
      answer === 'unknown' || answer.status === FAILED || (this.calledOff === 'confirmed' && answer.status !== DONE)
    );
  }
}
