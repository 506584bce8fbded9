import { describe, expect, it } from 'vitest';
import { getPathDomBBox } from '@/geometry/path-bounds';
import { inRandomRounds } from '../../../tests/helpers/random';
import { PreProcessPath } from './pre-process-path';
import { preprocess } from './preprocess';
import { entity, line, write } from './testing/write-dxf';

describe('lines that meet', () => {
  const join = (precision: number, ...ds: string[]) => {
    const svg = `<svg>\n${ds.map(d => `<path style="fill:none" d="${d}"/>`).join('\n')}\n</svg>`;
    return [...new PreProcessPath().process_path(svg, precision).matchAll(/ d="([^"]*)"/g)].map(([, d]) => d);
  };

  it('become one shape, whichever way each was drawn', () => {
    const parts = ['M0,0L10,0', 'M10,10L10,0.004', 'M10,10A5,5 0,0,1 0,10', 'M0,0L0,10', 'M50,50L60,60'];
    expect(join(0.01, ...parts)).toEqual(['M0,0L10,0L10,10A5,5 0,0,1 0,10L0,0Z', 'M50,50L60,60']);
    expect(join(0.001, ...parts)).toHaveLength(2);
    expect(join(0, ...parts)).toEqual(parts);
  });

  it('keep a slot’s length where its half circles and lines don’t quite meet', async () => {
    await inRandomRounds({ rounds: 50 }, random => {
      const near = (value: number) => Number((value + random.between(-0.004, 0.004)).toFixed(3));
      const arc = (x: number, from: number, to: number) =>
        entity('ARC', [10, near(x)], [20, near(5)], [40, 5], [50, from], [51, to]);
      const side = (y: number, [from, to]: number[]) => line(near(from), near(y), near(to), near(y));
      const sides = [0, 10].map(y => side(y, random.chance() ? [5, 45] : [45, 5]));
      const text = write([...sides, arc(5, 90, 270), arc(45, 270, 90)].sort(() => random.next() - 0.5).flat());
      const [slot, ...others] = [...preprocess({ text, options: { precision: 0.02 } }).res.matchAll(/ d="([^"]*)"/g)];
      expect(others).toEqual([]);
      const { width, height } = getPathDomBBox(slot[1]);
      expect(Math.max(Math.abs(width - 50), Math.abs(height - 10))).toBeLessThan(0.02);
    });
  });

  it('stay apart where more than two ends meet', () => {
    expect(join(0.01, 'M0,0L5,5', 'M5,5L10,5', 'M5,5L5,9')).toHaveLength(3);
  });

  it('are joined from a line in the middle, too', () => {
    expect(join(0.01, 'M5,0L9,0', 'M0,0L5,0', 'M9,0C9,3 9,4 9,9')).toEqual(['M0,0L5,0L9,0C9,3 9,4 9,9']);
  });
});
