import type { Contour } from './flatten-path';

/** A part of a contour, by the length of the way from its first point in millimetres. */
export interface Stretch {
  from: number;
  to: number;
}

/** What a piece of a contour is there for. */
export type Purpose = 'cut' | 'hold' | 'skip';

/** A contour as a line whose pieces differ. */
export interface Track {
  /** A closed contour ends where it began. */
  points: number[];
  /** One for each piece; none when all are cut. */
  purposes?: Purpose[];
}

/** The line along a contour, back to its beginning if it is closed. */
export const lineOf = ({ points, closed }: Contour): number[] => (closed ? [...points, points[0], points[1]] : points);

/** The same points from the other end. */
export const reversed = (points: readonly number[]): number[] => {
  const turned: number[] = [];
  for (let at = points.length - 2; at >= 0; at -= 2) turned.push(points[at], points[at + 1]);
  return turned;
};

export const lengthOf = (line: readonly number[]): number => {
  let length = 0;
  for (let at = 2; at < line.length; at += 2) {
    length += Math.hypot(line[at] - line[at - 2], line[at + 1] - line[at - 1]);
  }
  return length;
};

/** Divides a contour where its stretches begin and end. What is skipped isn't held. */
export const divide = (contour: Contour, skipped: Stretch[], held: Stretch[]): Track => {
  const line = lineOf(contour);
  if (skipped.length + held.length === 0) return { points: line };
  const borders = [...skipped, ...held].flatMap(({ from, to }) => [from, to]).sort((a, b) => a - b);
  const points = line.slice(0, 2);
  const purposes: Purpose[] = [];
  const isIn = (list: Stretch[], place: number) => list.some(({ from, to }) => place > from && place < to);
  const add = (from: number, to: number, x: number, y: number) => {
    const middle = (from + to) / 2;
    purposes.push(isIn(skipped, middle) ? 'skip' : isIn(held, middle) ? 'hold' : 'cut');
    points.push(x, y);
  };
  let done = 0;
  let border = 0;
  for (let at = 2; at < line.length; at += 2) {
    const [x0, y0, x1, y1] = line.slice(at - 2, at + 2) as [number, number, number, number];
    const start = done;
    const length = Math.hypot(x1 - x0, y1 - y0);
    const end = start + length;
    for (; border < borders.length && borders[border] < end; border++) {
      const place = borders[border];
      if (place <= done) continue;
      const part = (place - start) / length;
      add(done, place, x0 + (x1 - x0) * part, y0 + (y1 - y0) * part);
      done = place;
    }
    add(done, end, x1, y1);
    done = end;
  }
  return { points, purposes };
};

/** The line along a stretch of a contour. */
export const pieceOf = (contour: Contour, stretch: Stretch): number[] => {
  const { points, purposes = [] } = divide(contour, [], [stretch]);
  return points.slice(2 * purposes.indexOf('hold'), 2 * purposes.lastIndexOf('hold') + 4);
};
