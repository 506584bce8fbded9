import type { Contour } from './flatten-path';
import { findContainers } from './nesting';

/** So many places on a closed contour are offered as its beginning. */
const ENTRIES = 16;

interface Entry {
  contour: number;
  x: number;
  y: number;
}

/** Points in square cells, to find the nearest one that is still there. */
class EntryGrid {
  private readonly cells = new Map<number, Entry[]>();
  private readonly size: number;
  private readonly columns: number;
  private readonly rows: number;
  private readonly left: number;
  private readonly top: number;

  constructor(entries: Entry[]) {
    let [minX, minY, maxX, maxY] = [Infinity, Infinity, -Infinity, -Infinity];
    for (const { x, y } of entries) {
      minX = Math.min(minX, x);
      minY = Math.min(minY, y);
      maxX = Math.max(maxX, x);
      maxY = Math.max(maxY, y);
    }
    const [width, height] = [maxX - minX, maxY - minY];
    this.size = Math.max(Math.sqrt((width * height) / entries.length), Math.max(width, height) / 1000, 1e-3);
    [this.left, this.top] = [minX, minY];
    this.columns = Math.floor(width / this.size) + 1;
    this.rows = Math.floor(height / this.size) + 1;
  }

  private column = (x: number) => Math.min(this.columns - 1, Math.max(0, Math.floor((x - this.left) / this.size)));
  private row = (y: number) => Math.min(this.rows - 1, Math.max(0, Math.floor((y - this.top) / this.size)));

  add(entry: Entry): void {
    const key = this.row(entry.y) * this.columns + this.column(entry.x);
    const cell = this.cells.get(key);
    if (cell) cell.push(entry);
    else this.cells.set(key, [entry]);
  }

  /** Entries of contours that are done are dropped on the way. */
  nearest(x: number, y: number, done: Uint8Array): Entry | undefined {
    const [column, row] = [this.column(x), this.row(y)];
    let best: Entry | undefined;
    let bestDistance = Infinity;
    const look = (atColumn: number, atRow: number) => {
      if (atColumn < 0 || atRow < 0 || atColumn >= this.columns || atRow >= this.rows) return;
      const key = atRow * this.columns + atColumn;
      const cell = this.cells.get(key);
      if (!cell) return;
      let kept = 0;
      for (const entry of cell) {
        if (done[entry.contour]) continue;
        cell[kept++] = entry;
        const distance = (entry.x - x) ** 2 + (entry.y - y) ** 2;
        if (distance < bestDistance) [best, bestDistance] = [entry, distance];
      }
      cell.length = kept;
      if (kept === 0) this.cells.delete(key);
    };
    if (this.cells.size === 0) return undefined;
    for (let ring = 0; ring <= Math.max(this.columns, this.rows); ring++) {
      if (best && (ring - 1) * this.size > Math.sqrt(bestDistance)) break;
      if (ring === 0) look(column, row);
      for (let step = -ring; ring > 0 && step <= ring; step++) {
        look(column + step, row - ring);
        look(column + step, row + ring);
        if (Math.abs(step) === ring) continue;
        look(column - ring, row + step);
        look(column + ring, row + step);
      }
    }
    return best;
  }
}

const entriesOf = ({ points, closed }: Contour, contour: number): Entry[] => {
  const count = points.length / 2;
  const at = (index: number) => ({ contour, x: points[2 * index]!, y: points[2 * index + 1]! });
  if (!closed) return [at(0), at(count - 1)];
  const steps = Math.min(ENTRIES, count);
  return Array.from({ length: steps }, (_, step) => at(Math.floor((step * count) / steps)));
};

/** The contour as it is drawn from the corner nearest to the head. */
const startNear = <T extends Contour>(contour: T, x: number, y: number): T => {
  const { points, closed } = contour;
  const distance = (at: number) => (points[at]! - x) ** 2 + (points[at + 1]! - y) ** 2;
  if (!closed) {
    if (distance(0) <= distance(points.length - 2)) return contour;
    const turned: number[] = [];
    for (let at = points.length - 2; at >= 0; at -= 2) turned.push(points[at]!, points[at + 1]!);
    return { ...contour, points: turned };
  }
  let best = 0;
  for (let at = 2; at < points.length; at += 2) if (distance(at) < distance(best)) best = at;
  return { ...contour, points: [...points.slice(best), ...points.slice(0, best)] };
};

/**
 * The order in which to cut: always to the nearest contour, but what lies inside another comes before it, since a part
 * that is cut free moves.
 */
export function* orderContours<T extends Contour>(contours: T[], x = 0, y = 0): Generator<T> {
  if (contours.length === 0) return;
  const containers = findContainers(contours);
  const inner = new Uint32Array(contours.length);
  for (const outside of containers) for (const index of outside) inner[index]!++;

  const entries = contours.map(entriesOf);
  const grid = new EntryGrid(entries.flat());
  const offer = (index: number) => entries[index]!.forEach(entry => grid.add(entry));
  contours.forEach((_, index) => inner[index] === 0 && offer(index));

  const done = new Uint8Array(contours.length);
  for (let left = contours.length; left > 0; left--) {
    const entry = grid.nearest(x, y, done);
    if (!entry) throw new Error('The contours contain each other.');
    done[entry.contour] = 1;
    const contour = startNear(contours[entry.contour]!, x, y);
    yield contour;
    const end = contour.closed ? 0 : contour.points.length - 2;
    [x, y] = [contour.points[end]!, contour.points[end + 1]!];
    for (const outside of containers[entry.contour]!) if (--inner[outside]! === 0) offer(outside);
  }
}
