import { expect, it } from 'vitest';
import { combinedPath } from './path-groups';
import { square } from './paths.test-helper';

it('joins an outline with its holes; what stands in a hole is a shape of its own', () => {
  const paths = [square(0, 0, 30), square(5, 5, 20), square(10, 10, 5), square(50, 0, 5)];
  const documents = paths.map(d => `<svg id="svg"><path d="${d}" stroke="black"/></svg>`);
  expect(combinedPath(documents)).toEqual([` ${paths[0]} ${paths[1]}`, ` ${paths[2]}`, ` ${paths[3]}`]);
});

it('leaves alone what encloses nothing', () => {
  const line = '<svg><path d="M0 0L1 1"/></svg>';
  expect(combinedPath([line])).toEqual([line]);
});
