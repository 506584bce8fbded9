import { formatTime } from '@/platform/format-time';
import { PROCESSING_EVENT } from '@/protocol/processing';
import { type TaskRecord } from '@/protocol/tasks';
import { languageTag } from '@/protocol/languages';
import { localization, t } from '@/texts';

export type Tone = 'green' | 'orange' | 'red';
export interface StatusLine {
  text: string;
  tone?: Tone;
  /** Behind a warning sign. */
  hint?: string;
}

const PRINT_LINES: Partial<Record<PROCESSING_EVENT, (task: TaskRecord) => StatusLine>> = {
  WAIT_PRINT: ({ index, total }) => ({ text: `${t('v2_6.waiting')} ${Number(index)}/${total}`, tone: 'orange' }),
  WAIT_START: () => ({ text: t('v2_6.pending_printing'), tone: 'orange' }),
  TRANSFERRING: () => ({ text: t('v2_6.sending_file'), tone: 'green' }),
  PAUSED: () => ({ text: t('v2_6.pause'), tone: 'orange' }),
  PRINTING: task => ({
    text: `${t('v2_6.printing')}: ${Number(task.frameIndex)}/${task.printNum} ${heating(task)}`,
    tone: 'green',
  }),
  CUTTING: task => ({
    text: `${t('v2_6.cutting')} ${task.frameIndex}/${task.printNum} ${heating(task)}`,
    tone: 'green',
  }),
  FINISH_PROCESS: task => ({ text: `${t('v2_6.completed')}  ${heating(task)}`, tone: 'green' }),
};

function heating({ connectedRoaster, heatStatus, heatFrame, printNum, heatProgress }: TaskRecord): string {
  if (!connectedRoaster) return '';
  const state = heatStatus === 1 ? `${heatFrame}/${printNum} (${heatProgress}%)` : t('v2_6.none');
  return ` | ${t('v2_6.heating_in_progress')}: ${state}`;
}

/** As the reader writes it, of whose country the system may know. What another package has written out stays so. */
function endOf({ finishTime = '' }: TaskRecord): string {
  if (!/^\d{4}-\d\d-\d\dT/.test(finishTime)) return finishTime;
  const { local } = localization;
  const locale = navigator.languages.find(tag => localization.getLocal(tag) === local) ?? languageTag(local);
  return new Date(finishTime).toLocaleString(locale, { dateStyle: 'short', timeStyle: 'short' });
}

/** What becomes of a job that goes on. */
export function runningStatus(task: TaskRecord): StatusLine | undefined {
  const { currentStatus, cannotReconnect } = task;
  if (currentStatus === PROCESSING_EVENT.START_PROCESS)
    return { text: t('device.process.is_processing'), tone: 'green' };
  if (currentStatus === PROCESSING_EVENT.PAUSE_PROCESS) return { text: t('device.process.paused'), tone: 'orange' };
  if (task.isTjTask && Object.hasOwn(PRINT_LINES, currentStatus ?? ''))
    return PRINT_LINES[currentStatus as PROCESSING_EVENT]!(task);
  if (currentStatus !== PROCESSING_EVENT.CANCEL_PROCESS && currentStatus !== PROCESSING_EVENT.DISCONNECT)
    return undefined;
  return {
    text: `${t('device.process.interrupted_at')}${endOf(task)}`,
    tone: 'red',
    hint: t(cannotReconnect ? 'device.task_list.unrecoverable_after_disconnection' : 'device.process.interrupted_tip'),
  };
}

export function historyStatus(task: TaskRecord): StatusLine | undefined {
  const { currentStatus } = task;
  if (currentStatus === PROCESSING_EVENT.FINISH_PROCESS)
    return { text: `${t('device.process.done_in')} ${endOf(task)}`, tone: 'green' };
  const interrupted: unknown[] = ['CANCEL_PROCESS', 'PAUSE_PROCESS', 'DISCONNECT'];
  if (!interrupted.includes(currentStatus)) return undefined;
  return { text: `${t('device.process.interrupted_at')}${endOf(task)}`, tone: 'red' };
}

const asTime = (milliseconds: number) => formatTime(milliseconds / 1000);

function timeLeft({ totalTime, timeUse = 0 }: TaskRecord): string {
  if (totalTime === -1) return t('device.process.calculating');
  return timeUse < 1000 ? t('device.process.processing_about_to_complete') : asTime(timeUse);
}

export interface TimeLine {
  label: string;
  time: string;
  /** Percent of the print file that has been sent. */
  transferred?: number;
}

export function runningTimeOf(task: TaskRecord): TimeLine {
  const { currentStatus, countTime, timeUse = 0, isTjTask, transformProgress } = task;
  const label = t(countTime && !isTjTask ? 'device.process.left_process_time' : 'device.process.time_used');
  if (isTjTask) return { label, time: asTime(timeUse), transferred: transformProgress || undefined };
  if (currentStatus === PROCESSING_EVENT.DISCONNECT) return { label, time: timeUse < 0 ? 'xx:xx:xx' : asTime(timeUse) };
  return { label, time: countTime ? timeLeft(task) : asTime(timeUse) };
}

export function historyTimeOf({ countTime, totalTime, timeUse = 0 }: TaskRecord): TimeLine {
  const used = countTime ? Math.abs((totalTime as number) * 1000 - timeUse) : (timeUse as number);
  return { label: t('device.process.time_used'), time: asTime(Number.isNaN(used) ? 0 : used) };
}
