import type { Print } from '@/protocol/machine-commands';
import { type JobReport, jobStatus, type MachineReport } from '@/protocol/machine-report';
import { PROCESSING_EVENT } from '@/protocol/processing';
import type { MachineState } from './machine-state';
import { hasJob } from './reported-runs';

const { CANCEL_PROCESS, IDLE } = PROCESSING_EVENT;

export const toJobReport = (report: MachineReport, currentStatus = jobStatus(report)): JobReport => {
  const { taskId: id, time: worked, progress, prints } = report;
  return { id, currentStatus, worked, progress, prints };
};

/** What is worth telling: each second of work, and whatever changes. */
const digestOf = ({ status, taskId, time, prints = [] }: MachineReport) =>
  [status, taskId, Math.floor(time), ...prints.flatMap(print => [print.taskId, print.status])].join();

/** What the list of jobs hears when a machine has said something. */
export function jobNews(before: MachineState, { report: now }: MachineState): JobReport[] {
  if (!now) return [];
  const isBack = before.heardAt === undefined;
  const forgotten = before.report && findForgotten(before.report, now, isBack);
  const isTold = !isBack && digestOf(before.report!) === digestOf(now);
  const isNews = !isTold && (now.taskId || now.prints?.length);
  return [...(forgotten ? [forgotten] : []), ...(isNews ? [toJobReport(now)] : [])];
}

/**
 * Jobs that it knows no more, since it was switched off and on again: a cable doesn't notice that. While it was away,
 * somebody else may have begun with something after ours, and nobody knows how that has ended.
 */
function findForgotten(before: MachineReport, now: MachineReport, isBack: boolean): JobReport | undefined {
  const { taskId, progress, prints } = before;
  const isGone = (print: Print) => !print.ended && now.prints?.every(one => one.taskId !== print.taskId);
  const ended = prints?.filter(isGone).map(print => ({ ...print, status: CANCEL_PROCESS, ended: Date.now() }));
  const isOver = isBack ? !now.taskId : taskId !== now.taskId;
  const isForgotten = ended ? ended.length > 0 : taskId && isOver && hasJob(before);
  return isForgotten ? toJobReport({ ...before, prints: ended }, jobStatus({ status: IDLE, progress })) : undefined;
}
