import { formatTime } from '@/platform/format-time';
import { t } from '@/texts';

/** As the screens show it: a time, or words in its place. */
export interface ShownTime {
  label: string;
  time: string;
  isText?: boolean;
  sum?: string;
}

export interface Times {
  /** The timer in milliseconds: what is left while it counts down, else what has passed. */
  timeUse?: number | null;
  /** The last estimate in seconds, perhaps of a job that is only looked at; -1 while it is worked out. */
  totalTime?: number;
  /** The one of the machine's job. */
  hasGenerateTotalTime?: number;
  isShowCountTime?: boolean;
}

const estimateOf = ({ totalTime = -1, hasGenerateTotalTime: own = -1 }: Times) => (own > 0 ? own : totalTime);

/** Of a job that goes on. */
export function runningTime(times: Times): ShownTime {
  const { timeUse, isShowCountTime } = times;
  const totalTime = estimateOf(times);
  if (!isShowCountTime) return { label: t('device.process.time_used'), time: formatTime((timeUse ?? 0) / 1000) };
  const estimate = totalTime > 0 ? formatTime(totalTime) : t('device.process.calculating');
  const common = {
    label: t('device.process.left_process_time'),
    sum: `${t('device.process.estimated_time')} ${estimate}`,
  };
  if (totalTime === -1) return { ...common, time: t('device.process.calculating'), isText: true };
  if ((timeUse ?? 0) <= 0) return { ...common, time: t('device.process.processing_about_to_complete'), isText: true };
  return { ...common, time: formatTime(timeUse! / 1000) };
}

/** Of a job that is over. */
export function usedTime(times: Times, isCancelled = false): ShownTime {
  const { timeUse, isShowCountTime } = times;
  const totalTime = estimateOf(times);
  const label = t('device.process.time_used');
  if (!isShowCountTime) return { label, time: formatTime((timeUse ?? 0) / 1000) };
  if (!isCancelled && totalTime === -1) return { label, time: t('device.process.calculating'), isText: true };
  const hasBegun = timeUse !== null && timeUse !== undefined && timeUse !== -1 && timeUse !== 0;
  const left = hasBegun || !isCancelled ? (timeUse ?? 0) / 1000 : totalTime;
  return { label, time: formatTime(Math.max(0, totalTime - left)) };
}

/** How long the job in the preview will take, in a few words. */
export function shortTime(seconds: number): string {
  if (seconds <= 0) return '';
  if (seconds < 60) return t('device.process.less_than_one_minute');
  if (seconds > 999 * 3600) return t('device.process.more_than_999_hours');
  return `${Math.round(seconds / 60)}${t('device.process.minute')}`;
}
