import { delay } from '@/platform/async';

const LONGEST_CHANGE = 5000;

let changing: Promise<unknown> | undefined;

/** A change that waits for the clipboard or a font. Until it has ended, nothing before it is undone. */
export function noteChange<Result>(change: Promise<Result>): Promise<Result> {
  const running = Promise.allSettled([changing, change]).then(() => {
    if (changing === running) changing = undefined;
  });
  changing = running;
  return change;
}

/** Nothing while no such change is on its way. False when it takes longer than anybody waits. */
export const changesEnd = (): Promise<boolean> | undefined =>
  changing && Promise.race([changing.then(() => true), delay(LONGEST_CHANGE).then(() => false)]);

/** When the newest file came that is still being read. */
let asked: { at: number } | undefined;

/** Files take a while, and people go on working. */
export function noteImport<Result>(files: Promise<Result>): Promise<Result> {
  const own = (asked = { at: performance.now() });
  return noteChange(files).finally(() => {
    if (asked === own) asked = undefined;
  });
}

/** Whether a step is newer than the files that are on their way: who takes something back means that, and not them. */
export const isSinceImport = (madeAt = -Infinity): boolean => !!asked && madeAt > asked.at;
