/** Where the second, slower part begins, and where it waits. */
const [QUICK, MOST] = [70, 99];
/** So many milliseconds for each second that a picture takes raise it by a tenth. */
const SLOWER = 1.7;

/** Percent after so many seconds, for a picture that takes about `generateTime` seconds. */
export function simulatedPercentage(elapsed: number, generateTime?: number): number {
  const tick = generateTime || 30;
  const quick = Math.max(0, elapsed) * (100 / tick);
  if (quick <= QUICK) return quick;
  const rest = elapsed - (QUICK * tick) / 100;
  return Math.min(MOST, QUICK + rest * (100 / Math.floor(SLOWER * tick)));
}
