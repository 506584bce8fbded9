/** All in pixels. */
interface LineLimits {
  /** Around a line's end, so far, there is nothing but the line. */
  clear: number;
  /** A gap that is wider stays one. */
  widest: number;
}

/** How far a line may turn in a gap: the cosine of that angle. */
const STRAIGHT = 0.8;

interface End {
  x: number;
  y: number;
  /** Where the line would go on. */
  dx: number;
  dy: number;
}

/** A pixel at which marks lie on one side only, and few of them. */
function endAt(marks: Uint8Array, width: number, pixel: number, clear: number): End | undefined {
  const [x, y] = [pixel % width, Math.floor(pixel / width)];
  let [count, sumX, sumY] = [0, 0, 0];
  for (let dy = -clear; dy <= clear; dy++)
    for (let dx = -clear; dx <= clear; dx++) {
      const at = pixel + dy * width + dx;
      if (x + dx < 0 || x + dx >= width || dx * dx + dy * dy > clear * clear || !marks[at]) continue;
      count++;
      sumX += dx;
      sumY += dy;
    }
  const reach = Math.hypot(sumX, sumY);
  const isEnd = count >= clear && count < 4 * clear && reach / count > 0.38 * clear;
  return isEnd ? { x, y, dx: -sumX / reach, dy: -sumY / reach } : undefined;
}

/** The nearest mark ahead of an end. */
function findNext(marks: Uint8Array, width: number, { x, y, dx, dy }: End, { clear, widest }: LineLimits) {
  let nearest: { x: number; y: number; distance: number } | undefined;
  for (let row = -widest; row <= widest; row++)
    for (let column = -widest; column <= widest; column++) {
      const distance = Math.hypot(row, column);
      if (distance <= clear / 2 || distance >= (nearest?.distance ?? widest)) continue;
      if (column * dx + row * dy < STRAIGHT * distance || x + column < 0 || x + column >= width) continue;
      if (marks[(y + row) * width + x + column]) nearest = { x: x + column, y: y + row, distance };
    }
  return nearest;
}

/** Joins marked lines whose ends point at each other: on dark grain a cut can't be seen for a while. */
export function joinLines(marks: Uint8Array, width: number, pixels: readonly number[], limits: LineLimits): void {
  const ends: End[] = [];
  for (const pixel of pixels) {
    const end = endAt(marks, width, pixel, limits.clear);
    const isNew = end && !ends.some(({ x, y }) => Math.hypot(x - end.x, y - end.y) < limits.clear);
    if (isNew) ends.push(end);
  }
  for (const end of ends) {
    const next = findNext(marks, width, end, limits);
    if (!next) continue;
    const steps = Math.ceil(next.distance);
    for (let step = 0; step <= steps; step++) {
      const x = Math.round(end.x + ((next.x - end.x) * step) / steps);
      const y = Math.round(end.y + ((next.y - end.y) * step) / steps);
      marks[y * width + x] = 1;
    }
  }
}
