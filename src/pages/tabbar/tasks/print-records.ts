import type { Print } from '@/protocol/machine-commands';
import type { JobReport } from '@/protocol/machine-report';
import { PROCESSING_EVENT } from '@/protocol/processing';
import type { TaskRecord } from '@/protocol/tasks';

/** One print is one piece of film here. */
const ONE_FRAME = { frameIndex: 1, printNum: 1 };
/** No heater would still be at work. */
const HEATED = { heatStatus: 2 };

/** What a printer says of its queue, as the list of jobs keeps it. */
export function printRecords({
  prints = [],
  currentStatus,
}: Pick<JobReport, 'prints' | 'currentStatus'>): TaskRecord[] {
  const isLost = currentStatus === PROCESSING_EVENT.DISCONNECT;
  // What is printed once more bears the same id.
  const latest = [...new Map(prints.map(print => [print.taskId, print])).values()];
  const waiting = latest.filter(({ status }) => status === PROCESSING_EVENT.WAIT_PRINT);
  const placeOf = (print: Print) =>
    waiting.includes(print) && { index: waiting.indexOf(print) + 1, total: waiting.length };
  return latest.map(print => ({
    id: print.taskId,
    currentStatus: isLost && !print.ended ? currentStatus : print.status,
    timeUse: Math.floor(print.time) * 1000,
    // Of one that goes on, when it was last heard of.
    finishTime: new Date(print.ended ?? Date.now()).toISOString(),
    ...ONE_FRAME,
    ...placeOf(print),
    ...(print.ended ? HEATED : !isLost && { manualSet: false }),
  }));
}
