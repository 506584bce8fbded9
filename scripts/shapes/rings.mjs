// Closed lines, as x and y by turns, and how they are written into an SVG path.
import { join, resolve } from 'node:path';
import { readSource } from '../read-source.mjs';

const root = resolve(import.meta.dirname, '../..');
const { fitCubics } = await readSource(join(root, 'src/workers/fit-cubics.ts'));
const TURN = Math.PI / 180;

/** Below zero for one that runs the other way. */
export const areaOf = ring => {
  let sum = 0;
  for (let i = 0, j = ring.length - 2; i < ring.length; j = i, i += 2)
    sum += ring[j] * ring[i + 1] - ring[i] * ring[j + 1];
  return sum / 2;
};

/** Curves where there are curves, and straight lines between corners. */
export function toPathText(ring, decimals) {
  const number = value => String(Number(value.toFixed(decimals)));
  const place = (x, y) => `${number(x)} ${number(y)}`;
  return drawCircle(ring, place) ?? drawCurves(ring, place);
}

const CORNER = 28 * TURN;
const STRAIGHT = 1.6;

/** A circle stays one, with a node at each side. */
function drawCircle(ring, place) {
  const [xs, ys] = [0, 1].map(axis => ring.filter((_, i) => i % 2 === axis));
  const middle = list => (Math.min(...list) + Math.max(...list)) / 2;
  const [x, y, r] = [middle(xs), middle(ys), (Math.max(...xs) - Math.min(...xs)) / 2];
  if (ring.length < 24 || xs.some((value, i) => Math.abs(Math.hypot(value - x, ys[i] - y) - r) > 0.012))
    return undefined;
  const sweep = areaOf(ring) > 0 ? 1 : 0;
  const [size] = place(r, 0).split(' ');
  const arc = (toX, toY) => `A${size} ${size} 0 0 ${sweep} ${place(toX, toY)}`;
  const way = sweep ? 1 : -1;
  return `M${place(x + r, y)}${arc(x, y + r * way)}${arc(x - r, y)}${arc(x, y - r * way)}${arc(x + r, y)}Z`;
}

/** Splits a ring at its corners and where straight lines begin, and fits curves to the rest. */
function drawCurves(ring, place) {
  const count = ring.length / 2;
  const at = i => [ring[((i + count) % count) * 2], ring[((i + count) % count) * 2 + 1]];
  const lengthAt = i => Math.hypot(at(i + 1)[0] - at(i)[0], at(i + 1)[1] - at(i)[1]);
  const isLine = i => lengthAt(i) > STRAIGHT || lengthAt(i) > 4 * Math.max(lengthAt(i - 1), lengthAt(i + 1));
  const turnAt = i => {
    const [[x0, y0], [x1, y1], [x2, y2]] = [at(i - 1), at(i), at(i + 1)];
    const turn = Math.atan2(y2 - y1, x2 - x1) - Math.atan2(y1 - y0, x1 - x0);
    return Math.abs(Math.atan2(Math.sin(turn), Math.cos(turn)));
  };
  const breaks = Array.from({ length: count }, (_, i) => i).filter(
    i => turnAt(i) > CORNER || isLine(i) || isLine(i - 1),
  );
  const starts = breaks.length ? breaks : [0, count >> 1];
  let text = `M${place(...at(starts[0]))}`;
  starts.forEach((from, index) => {
    const next = starts[(index + 1) % starts.length];
    const to = next > from ? next : next + count;
    if (to - from === 1) {
      text += `L${place(...at(to))}`;
      return;
    }
    const points = Array.from({ length: to - from + 1 }, (_, i) => at(from + i)).flat();
    for (const [, , x1, y1, x2, y2, x3, y3] of fitCubics(points, 0.02 ** 2))
      text += `C${place(x1, y1)} ${place(x2, y2)} ${place(x3, y3)}`;
  });
  return `${text}Z`;
}
