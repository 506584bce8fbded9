/*
 * Checks colour splitting and outline tracing on small pictures drawn as rows of letters or
 * computed pixel by pixel, including the memory limit and holes that must stay open.
 */
import { describe, expect, it } from 'vitest';
import { ShapePath } from '@/canvas/scene';
import { PathData } from '@/geometry/path-data';
import { findPath, imageDataToBitmap } from './colour-trace';
import { traceVisiblePixels } from './visible-outline';

/**
 * Each character is one pixel; a name without a colour, such as the dot, becomes opaque white.
 */
const image = (colours: Record<string, number[]>, rows: string[]) =>
  Uint8ClampedArray.from(
    rows
      .join('')
      .split('')
      .flatMap(name => colours[name] ?? [255, 255, 255, 255]),
  );

describe('colour tracing', () => {
  it('groups alike colours under the most frequent one, without white and transparent pixels', () => {
    const data = image({ a: [12, 200, 7, 255], b: [14, 198, 7, 255], c: [200, 0, 0, 255], d: [1, 1, 1, 0] }, [
      'bcccc',
      'aaad.',
    ]);
    // The colours a and b differ by 2, 2 and 0, and 4 + 4 is within 5 squared. With three pixels
    // against one, a names the group although b appears first.
    const bitmaps = imageDataToBitmap(data, 5, 5, 2);
    expect(Object.keys(bitmaps)).toEqual(['200,0,0', '12,200,7']);
    expect([...bitmaps['12,200,7'].data]).toEqual([1, 0, 0, 0, 0, 1, 1, 1, 0, 0]);
  });

  it('traces a square with a hole as two outlines, numbers with three decimals', () => {
    const rows = Array.from({ length: 20 }, (_, y) =>
      Array.from({ length: 20 }, (_, x) => {
        // Pixels 2 to 17 are in the square and 6 to 13 in its hole, so the outlines measure 16 and
        // 8 a side.
        const distance = Math.max(Math.abs(x - 9.5), Math.abs(y - 9.5));
        return distance < 8 && distance > 4 ? 'a' : '.';
      }).join(''),
    );
    const bitmap = imageDataToBitmap(image({ a: [0, 0, 0, 255] }, rows), 10, 20, 20)['0,0,0'];
    // The clone keeps `bitmap` as it was for the second call below.
    const documents = findPath(structuredClone(bitmap), 10, 2, 1);
    expect(documents).toHaveLength(2);
    expect(documents[0]).toMatch(
      /^<svg id="svg" version="1\.1" width="20" height="20" xmlns="[^"]+"><path d="M\d+\.\d{3} \d+\.\d{3} [LC] [^"]+" stroke="black" fill="none"\/><\/svg>$/,
    );
    // The space before `d` keeps the pattern from matching `id`.
    const numbers = documents[0].match(/ d="([^"]+)"/)![1].match(/-?[\d.]+/g)!;
    expect(numbers.every(number => /\.\d{3}$/.test(number))).toBe(true);
    expect(findPath(bitmap, 10, 300, 1)).toEqual([]);
  });

  it('refuses more colours than memory can hold', () => {
    const side = 4000;
    const data = new Uint8ClampedArray(side * side * 4).fill(255);
    // Each bitmap would take 16,000,000 bytes, so the 68th colour passes the limit of 2 to the
    // 30th. Alpha stays 255, as only three bytes are set.
    for (let p = 0; p < 100; p++) data.set([p * 2, 0, 0], p * 4);
    expect(() => imageDataToBitmap(data, 0, side, side)).toThrow('too many colours');
  });
});

it('keeps the holes of a picture open, whatever fills its outline', () => {
  const data = new Uint8ClampedArray(40 * 40 * 4);
  for (let y = 5; y < 35; y++)
    for (let x = 5; x < 35; x++) if (Math.max(Math.abs(x - 20), Math.abs(y - 20)) > 6) data[(y * 40 + x) * 4 + 3] = 255;
  const shape = new ShapePath();
  new PathData().addString(traceVisiblePixels({ data, width: 40, height: 40 })).runOn({ path: shape });
  // Under "nonzero" the hole is open only if its outline runs against the outer one, so this also
  // pins the directions.
  for (const fillRule of ['nonzero', 'evenodd'] as const) {
    shape.fillRule = fillRule;
    expect([shape.contains(8, 20), shape.contains(20, 20)]).toEqual([true, false]);
  }
});
