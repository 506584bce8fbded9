const MEGABYTE = 1024 ** 2;
/** A whole number stands without decimals. */
const round = (value: number) => String(Number(value.toFixed(1)));

/** On a card. */
export const toFileSize = (bytes: number): string =>
  bytes > MEGABYTE ? `${round(bytes / MEGABYTE)}M` : `${round(bytes / 1024)}KB`;

/** In the meter: what is used with a decimal, the whole space without. */
export function toSpaceSize(bytes: number, decimals: number): string {
  if (!(bytes > 0)) return '0KB';
  return bytes < MEGABYTE ? `${(bytes / 1024).toFixed(decimals)}KB` : `${(bytes / MEGABYTE).toFixed(decimals)}MB`;
}

const two = (value: number) => String(value).padStart(2, '0');
/** "yyyy-MM-dd HH:mm:ss" of a time in seconds. */
export function toTime(seconds: number): string {
  const time = new Date(seconds * 1000);
  const date = [time.getFullYear(), two(time.getMonth() + 1), two(time.getDate())].join('-');
  return `${date} ${[time.getHours(), time.getMinutes(), time.getSeconds()].map(two).join(':')}`;
}
