import type { EffectStep } from './kernels';

interface Result {
  /** The picture as it was loaded. */
  address: string;
  steps: string;
  picture: ImageBitmap;
}

const MOST_BYTES = 256 * 2 ** 20;

/** The latest first. */
let results: Result[] = [];

const bytesOf = ({ address, picture: { width, height } }: Result) => address.length + 4 * width * height;

/**
 * Large pictures after their adjustments. One that comes back, by undo or as a copy, is the same from the first moment:
 * working it out anew takes a second, in which it would show as it was loaded.
 */
export function keepResult(address: string | undefined, steps: readonly EffectStep[], picture: ImageBitmap): void {
  if (address) keepFirst({ address, steps: JSON.stringify(steps), picture });
}

export function findResult(address: string | undefined, steps: readonly EffectStep[]): ImageBitmap | undefined {
  const wanted = JSON.stringify(steps);
  const found = results.find(result => result.steps === wanted && result.address === address);
  if (found) keepFirst(found);
  return found?.picture;
}

function keepFirst(latest: Result): void {
  let room = MOST_BYTES;
  const candidates = [latest, ...results.filter(result => result !== latest)];
  results = [];
  for (const result of candidates) {
    room -= bytesOf(result);
    if (room >= 0) results.push(result);
  }
}
