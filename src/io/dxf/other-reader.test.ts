/// <reference path="./dxf.d.ts" />
import { Helper } from 'dxf';
import { expect, it, vi } from 'vitest';
import { PathData } from '@/geometry/path-data';
import { inRandomRounds, type Random } from '../../../tests/helpers/random';
import { DxfSvgConverter } from './dxf-to-svg';
import { preprocess } from './preprocess';
import { entity, line, write, type Group } from './testing/write-dxf';

/**
 * Inserts come up only when block names are passed, so the contents of a block, made with an empty
 * list, never nest.
 */
function randomEntity(random: Random, blocks: readonly string[]): Group[] {
  const number = (from = -50, to = 50) => Number(random.between(from, to).toFixed(4));
  const center: Group[] = [
    [10, number()],
    [20, number()],
  ];
  const kind = random.below(blocks.length ? 6 : 5);
  if (kind === 0) return line(number(), number(), number(), number());
  if (kind === 1) return entity('CIRCLE', ...center, [40, number(1, 30)]);
  if (kind === 2) {
    const from = number(0, 360);
    // Some arcs fall short of a circle by only 0.001 to 0.01 degrees, where a lost middle would
    // show at once. The end wraps at 360: from 300 with a sweep of 100 it is written as 40.
    const sweep = random.chance(0.3) ? 360 - number(0.001, 0.01) : number(5, 355);
    return entity('ARC', ...center, [40, number(1, 30)], [50, from], [51, Number(((from + sweep) % 360).toFixed(4))]);
  }
  if (kind === 3) {
    const axis: Group[] = [
      [11, number(5, 20)],
      [21, number(-20, 20)],
      [40, number(0.2, 1)],
    ];
    return entity('ELLIPSE', ...center, ...axis, [41, 0], [42, random.chance() ? Math.PI * 2 : number(0.5, 6)]);
  }
  if (kind === 4) {
    // Bulges up to 3 stay just below `LARGEST_BULGE`, about 3.08, so each is written as a single
    // arc.
    const vertices = Array.from({ length: 2 + random.below(4) }, (): Group[] => [
      [10, number()],
      [20, number()],
      [42, random.chance() ? number(-3, 3) : 0],
    ]);
    return entity('LWPOLYLINE', [90, vertices.length], [70, random.below(2)], ...vertices.flat());
  }
  // One scale for both directions keeps circles round.
  const scale = number(0.5, 3);
  return entity('INSERT', [2, random.pick(blocks)], ...center, [41, scale], [42, scale], [50, number(0, 360)]);
}

/**
 * Gives length, width and height, so 0,0,3,4 becomes [5, 3, 4]. None of them changes when a
 * drawing is moved or turned over, as the converter does.
 */
const measure = (points: readonly number[]) => {
  const xs = points.filter((_, i) => i % 2 === 0);
  const ys = points.filter((_, i) => i % 2 === 1);
  let length = 0;
  for (let i = 1; i < xs.length; i++) length += Math.hypot(xs[i] - xs[i - 1], ys[i] - ys[i - 1]);
  return [length, Math.max(...xs) - Math.min(...xs), Math.max(...ys) - Math.min(...ys)];
};

it('finds the lengths and sizes that another reader finds', async () => {
  await inRandomRounds({ rounds: 200 }, random => {
    const inBlock = Array.from({ length: 2 }, () => randomEntity(random, [])).flat();
    const blocks = [...entity('BLOCK', [2, 'B'], [10, 3], [20, 4], [30, 0]), ...inBlock, ...entity('ENDBLK')];
    const text = write(Array.from({ length: 4 }, () => randomEntity(random, ['B'])).flat(), { blocks });
    // Paths are compared by position, so both readers must give them in the same order.
    const expected = new Helper(text).toPolylines().polylines.map(({ vertices }) => measure(vertices.flat()));
    const { svg } = new DxfSvgConverter().parse(text);
    const found = [...svg.matchAll(/ d="([^"]*)"/g)].map(([, d]) => measure(new PathData().addString(d).getPoints()));
    expect(found).toHaveLength(expected.length);
    found.forEach((values, i) => {
      // The other one draws a curve in pieces of five degrees.
      values.forEach((value, k) => expect(Math.abs(value - expected[i][k])).toBeLessThan(0.05 + value * 0.01));
    });
  });
});

it('names what the other reader passes over, and no text that nobody sees', () => {
  const blocks = [
    ...entity('BLOCK', [2, 'B']),
    ...entity('ATTDEF', [1, 'NAME']),
    ...entity('HATCH'),
    ...entity('ENDBLK'),
  ];
  // Only the hatch inside the block counts: the attribute definition is a template that an insert
  // doesn't show, and the other text is blank.
  const text = write([...line(0, 0, 9, 9), ...entity('INSERT', [2, 'B']), ...entity('TEXT', [1, ' '])], { blocks });
  expect(preprocess({ text, options: { parser: 'new' } }).omitted).toEqual({ HATCH: 1 });
});

it('is read by ours where the other reader fails', () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  // The stray ENDSEC makes the package throw; `convertByPackage` then gives nothing, and the
  // result must equal that of our own reader.
  const text = write([...line(0, 0, 30, 10), [0, 'ENDSEC']]);
  expect(preprocess({ text, options: { parser: 'new' } })).toEqual(preprocess(text));
});

// The block counts as 2, itself and its line, so 2 ** 31 columns ask for about 4.3 thousand
// million, beyond `MOST_COPIES`. The angle 1e20 is far more than `MOST_TURNS`. Both drawings
// therefore go to our reader, whose omissions are expected here.
it.each([
  ['copies', entity('INSERT', [2, 'B'], [70, 2 ** 31]), { BLOCK: 1 }],
  ['turns', entity('ARC', [40, 9], [50, 1e20], [51, 90]), {}],
])('ends in the other reader, too, whatever %s it asks for', (_, content, omitted) => {
  const blocks = [...entity('BLOCK', [2, 'B']), ...line(0, 0, 9, 9), ...entity('ENDBLK')];
  const text = write(content, { blocks });
  expect(preprocess({ text, options: { parser: 'new' } }).omitted).toEqual(omitted);
});

// An end at 359.9999 leaves less than `SMALLEST_GAP` of a turn, while exactly 360 passes as a
// whole circle. From 300 to 60 is -2/3 of a turn, which wraps to 1/3 and is fine.
it.each([
  ['nearly a circle', entity('ARC', [40, 9], [50, 0], [51, 359.9999]), false],
  ['nearly an ellipse', entity('ELLIPSE', [11, 9], [21, 0], [40, 0.5], [41, 0], [42, 6.28318]), false],
  ['a circle that is written as an arc', entity('ARC', [40, 9], [50, 0], [51, 360]), true],
  ['an arc over the start of a turn', entity('ARC', [40, 9], [50, 300], [51, 60]), true],
])('has the other reader draw only what it can: %s', (_, content, isForOther) => {
  const blocks = [...entity('BLOCK', [2, 'B']), ...content, ...entity('ENDBLK')];
  // A different SVG shows that the package drew it. Inside a block, such an arc is found by
  // another way: it makes the block's size infinite in `isForPackage`.
  for (const text of [write(content), write(entity('INSERT', [2, 'B']), { blocks })])
    expect(preprocess({ text, options: { parser: 'new' } }).svg !== preprocess(text).svg).toBe(isForOther);
});
