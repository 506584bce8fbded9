import type { PointLike } from '@/geometry/point';

type Place = PointLike | readonly [x: number, y: number];

/** Where the corners of a flat area are seen in a photo: top left, top right, bottom right, bottom left. */
export type Corners = readonly Place[];

export interface Photo {
  rgbaArr: ArrayLike<number>;
  width: number;
  height: number;
}

const toPoint = (place: Place): PointLike => ('x' in place ? place : { x: place[0], y: place[1] });

/** From places within the area, 0 to 1 each way, to places in the photo. Nothing when the corners span no area. */
function perspectiveOf(corners: Corners): ((u: number, v: number) => PointLike) | undefined {
  if (corners.length !== 4) return undefined;
  const [a, b, c, d] = corners.map(toPoint);
  const sum = { x: a.x - b.x + c.x - d.x, y: a.y - b.y + c.y - d.y };
  const right = { x: b.x - c.x, y: b.y - c.y };
  const left = { x: d.x - c.x, y: d.y - c.y };
  const area = right.x * left.y - left.x * right.y;
  if (!Number.isFinite(area) || Math.abs(area) < 1) return undefined;
  const g = (sum.x * left.y - left.x * sum.y) / area;
  const h = (right.x * sum.y - sum.x * right.y) / area;
  return (u, v) => {
    const depth = g * u + h * v + 1;
    return {
      x: ((b.x - a.x + g * b.x) * u + (d.x - a.x + h * d.x) * v + a.x) / depth,
      y: ((b.y - a.y + g * b.y) * u + (d.y - a.y + h * d.y) * v + a.y) / depth,
    };
  };
}

/** The area between the corners as seen from straight above, in a picture of the photo's size. */
function straighten(photo: Photo, corners: Corners): Uint8ClampedArray<ArrayBuffer> | undefined {
  const find = perspectiveOf(corners);
  if (!find) return undefined;
  const { width, height } = photo;
  const result = new Uint8ClampedArray(width * height * 4);
  for (let row = 0; row < height; row++)
    for (let column = 0; column < width; column++) {
      const place = find((column + 0.5) / width, (row + 0.5) / height);
      const [x, y] = [place.x - 0.5, place.y - 0.5];
      const isInPhoto = x > -1 && y > -1 && x < width && y < height;
      if (isInPhoto) mixPixelsAround(x, y, photo, result, (row * width + column) * 4);
    }
  return result;
}

/** Writes the colour between the middles of four pixels; beyond the photo's edge, that of the edge goes on. */
function mixPixelsAround(
  x: number,
  y: number,
  { rgbaArr, width, height }: Photo,
  target: Uint8ClampedArray,
  offset: number,
): void {
  const [left, top] = [Math.floor(x), Math.floor(y)];
  const [across, down] = [x - left, y - top];
  const [firstColumn, lastColumn] = [Math.max(0, left), Math.min(width - 1, left + 1)];
  const [firstRow, lastRow] = [Math.max(0, top) * width, Math.min(height - 1, top + 1) * width];
  const [upperLeft, upperRight] = [(firstRow + firstColumn) * 4, (firstRow + lastColumn) * 4];
  const [lowerLeft, lowerRight] = [(lastRow + firstColumn) * 4, (lastRow + lastColumn) * 4];
  for (let channel = 0; channel < 4; channel++) {
    const above = rgbaArr[upperLeft + channel] * (1 - across) + rgbaArr[upperRight + channel] * across;
    const below = rgbaArr[lowerLeft + channel] * (1 - across) + rgbaArr[lowerRight + channel] * across;
    target[offset + channel] = above * (1 - down) + below * down;
  }
}

const readCorners = (points: Corners | string): Corners =>
  typeof points === 'string' ? (JSON.parse(points) as Corners) : points;

/** Straightens a photo by four points. `points` keeps them as a text for later photos of the same camera. */
export function secondCalib({ points, ...photo }: Photo & { points: Corners | string }) {
  const corners = readCorners(points).map(toPoint);
  const buffer = straighten(photo, corners);
  const { width, height } = photo;
  return buffer ? { buffer, points: JSON.stringify({ corners, width, height }) } : false;
}

/** Straightens another photo by what `secondCalib` has found. */
export function correctedImage({ rgbaArr, points }: { rgbaArr: ArrayLike<number>; points: string; thick?: number }) {
  const { corners, width, height } = JSON.parse(points) as { corners: Corners; width: number; height: number };
  const buffer = straighten({ rgbaArr, width, height }, corners);
  if (!buffer) throw new Error('The four points span no area');
  return { buffer };
}

export function identifyCircleCode(): never {
  throw new Error('Circle codes can’t be read');
}
