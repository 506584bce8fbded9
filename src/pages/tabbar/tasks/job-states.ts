import { PROCESSING_EVENT } from '@/protocol/processing';
import type { TaskRecord } from '@/protocol/tasks';

const { START_PROCESS, PAUSE_PROCESS, DISCONNECT, CANCEL_PROCESS, FINISH_PROCESS } = PROCESSING_EVENT;

export const isAtWork = ({ currentStatus }: TaskRecord) =>
  currentStatus === START_PROCESS || currentStatus === PAUSE_PROCESS;

export const isEnded = ({ currentStatus }: TaskRecord) =>
  currentStatus === CANCEL_PROCESS || currentStatus === FINISH_PROCESS;

/** Whether a machine has it: a printer keeps what waits, too. */
export const isHeld = (task: TaskRecord) =>
  isAtWork(task) || (task.isTjTask === true && !isEnded(task) && task.currentStatus !== DISCONNECT);
