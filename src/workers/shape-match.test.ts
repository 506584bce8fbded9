import { expect, it } from 'vitest';
import { getShapeMatchResult } from './shape-match';

const [w, h] = [240, 160];
/** An L on a light bed. */
const isInL = (x: number, y: number) => Math.abs(x) < 20 && Math.abs(y) < 12 && !(x > -5 && y < 2);

it('finds the same piece elsewhere, turned, and no other', () => {
  const pieces = [
    { x: 50, y: 50, angle: 0 },
    { x: 130, y: 50, angle: 90 },
    { x: 60, y: 115, angle: 200 },
  ];
  const bitmap = new Uint8ClampedArray(w * h * 4).fill(240);
  for (let y = 0; y < h; y++)
    for (let x = 0; x < w; x++) {
      const isPiece = pieces.some(piece => {
        const angle = (-piece.angle * Math.PI) / 180;
        const [dx, dy] = [x - piece.x, y - piece.y];
        return isInL(dx * Math.cos(angle) - dy * Math.sin(angle), dx * Math.sin(angle) + dy * Math.cos(angle));
      });
      if (isPiece || Math.hypot(x - 190, y - 110) < 14) bitmap.fill(30, (y * w + x) * 4, (y * w + x) * 4 + 3);
    }
  // On the long arm of the first piece.
  const displaysJSON = [{ x: 45, y: 57, angle: 10, id: 'a' }];
  const placed = getShapeMatchResult({ displaysJSON, options: { x: 45, y: 57, bitmap, w, h } });
  expect(placed).toHaveLength(2);
  const [[second], [third]] = placed;
  expect(Math.hypot(second.x - (130 - 7), second.y - (50 - 5))).toBeLessThan(2);
  expect(Math.abs(second.angle! - 100)).toBeLessThan(4);
  expect(Math.abs(third.angle! - 210)).toBeLessThan(4);
});

it('answers nothing on an empty bed', () => {
  const bitmap = new Uint8ClampedArray(w * h * 4).fill(240);
  expect(getShapeMatchResult({ displaysJSON: [], options: { x: 5, y: 5, bitmap, w, h } })).toEqual([]);
});
