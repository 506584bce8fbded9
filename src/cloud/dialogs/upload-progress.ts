/** Per cent for each tenth of a second, until so much is reached. The end comes with the service's answer. */
const PACES = [
  { until: 70, step: 1 },
  { until: 90, step: 0.1 },
  { until: 95, step: 0.01 },
  { until: 97, step: 0.001 },
];

/** How far an upload is said to be after so many milliseconds: quickly at first, then ever slower. */
export function progressAfter(milliseconds: number): number {
  let steps = Math.floor(milliseconds / 100) + 1;
  let percent = 0;
  for (const { until, step } of PACES) {
    const needed = Math.round((until - percent) / step);
    if (steps <= needed) return Number((percent + steps * step).toFixed(2));
    steps -= needed;
    percent = until;
  }
  return percent;
}
