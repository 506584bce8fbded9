/** Hours, minutes and seconds: 3725.9 becomes "01:02:05". */
export function formatTime(seconds: number): string {
  const whole = Math.floor(seconds);
  // 3725 gives 1.03, 2.08 and 5, floored to 1, 2 and 5.
  return [whole / 3600, (whole % 3600) / 60, whole % 60]
    .map(part => String(Math.floor(part)).padStart(2, '0'))
    .join(':');
}
