/**
 * Writes a message's time in local time, the shorter the more recent its day is.
 */
const two = (value: number) => String(value).padStart(2, '0');

/** "09:05" today, "Yesterday 09:05", "2024/03/05 09:05" before that. */
export function formatMessageTime(createdAt: number, yesterday: string, now = new Date()): string {
  // createdAt counts seconds, Date milliseconds.
  const date = new Date(createdAt * 1000);
  const time = `${two(date.getHours())}:${two(date.getMinutes())}`;
  // Date carries day 0 over: on 1 March, one day ago is the last of February.
  const startOf = (daysAgo: number) => new Date(now.getFullYear(), now.getMonth(), now.getDate() - daysAgo);
  if (date >= startOf(0)) return time;
  if (date >= startOf(1)) return `${yesterday} ${time}`;
  return `${date.getFullYear()}/${two(date.getMonth() + 1)}/${two(date.getDate())} ${time}`;
}
