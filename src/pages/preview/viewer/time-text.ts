import { formatTime } from '@/platform/format-time';

/** A job's time in seconds as people read it: 2h5min, or 02:04:31 when it is counted. */
export const timeText = (duration: number, isCounted: boolean): string => {
  const seconds = Math.ceil(duration);
  if (isCounted) return formatTime(seconds);
  if (seconds < 60) return '<1min';
  const minutes = Math.ceil(seconds / 60);
  const hours = Math.floor(minutes / 60);
  const rest = minutes % 60;
  return (hours > 0 ? `${hours}h` : '') + (rest > 0 || hours === 0 ? `${rest}min` : '');
};
