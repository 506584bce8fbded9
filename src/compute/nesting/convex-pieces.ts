/** A convex area: x0, y0, x1, y1, … counter-clockwise. */
export type Piece = readonly number[];

export function areaOf(points: Piece): number {
  let sum = 0;
  for (let i = 0, j = points.length - 2; i < points.length; j = i, i += 2)
    sum += points[j] * points[i + 1] - points[i] * points[j + 1];
  return sum / 2;
}

export const squareAround = (half: number): Piece => [-half, -half, half, -half, half, half, -half, half];

function lowest(piece: Piece): number {
  let found = 0;
  for (let i = 2; i < piece.length; i += 2)
    if (piece[i + 1] < piece[found + 1] || (piece[i + 1] === piece[found + 1] && piece[i] < piece[found])) found = i;
  return found / 2;
}

/** All sums of a point of one piece and a point of the other. */
export function sumOf(one: Piece, other: Piece): Piece {
  const [n, m] = [one.length / 2, other.length / 2];
  const [startOne, startOther] = [lowest(one), lowest(other)];
  const sum: number[] = [];
  let [i, j] = [0, 0];
  while (i < n || j < m) {
    const a = ((startOne + i) % n) * 2;
    const b = ((startOther + j) % m) * 2;
    sum.push(one[a] + other[b], one[a + 1] + other[b + 1]);
    const nextA = ((startOne + i + 1) % n) * 2;
    const nextB = ((startOther + j + 1) % m) * 2;
    const cross =
      (one[nextA] - one[a]) * (other[nextB + 1] - other[b + 1]) -
      (one[nextA + 1] - one[a + 1]) * (other[nextB] - other[b]);
    const takesOne = j >= m || (i < n && cross >= 0);
    const takesOther = i >= n || (j < m && cross <= 0);
    if (takesOne) i++;
    if (takesOther) j++;
  }
  return sum;
}

const CORNERS = 12;
/** A little more than a disc, but no wider: what lies straight beside it keeps the very radius. */
export const discAround = (radius: number): Piece =>
  Array.from({ length: CORNERS }, (_, i) => ((i + 0.5) * 2 * Math.PI) / CORNERS).flatMap(angle => {
    const reach = radius / Math.cos(Math.PI / CORNERS);
    return [reach * Math.cos(angle), reach * Math.sin(angle)];
  });
