import { coverAll, type Cover } from './cover';
import type { GarmentDrawing } from './garment-drawing';

/** Folds are soft: a quarter of the pixels is enough for them. */
export const COARSE = 4;
/** How much a fold's blurred line loses of its height. */
const FOLD = 1.5;
/** How far a fold runs out, in its widths. */
const FOLD_SOFTNESS = 0.34;

/** How high the cloth lies, and how softly it falls off at its edge, in millimetres. */
const THICKNESS = 22;
const EDGE = 13;

/** Waves between the folds, in millimetres: broad ones with small ones on them, and the bend that both follow. */
const BEND = { width: 120, length: 160, height: 60 };
const BROAD = { width: 95, length: 210, height: 9 };
const SMALL = { width: 34, length: 60, height: 3.4 };

/** Three sweeps of an average come close to a soft brush. */
export function blur(values: Float32Array, side: number, radius: number): Float32Array {
  const reach = Math.max(1, Math.round(radius));
  let from = values;
  for (let round = 0; round < 3; round++) from = average(average(from, side, reach, 1, side), side, reach, side, 1);
  return from;
}

function average(values: Float32Array, side: number, reach: number, step: number, apart: number): Float32Array {
  const result = new Float32Array(values.length);
  const width = 2 * reach + 1;
  for (let line = 0; line < side; line++) {
    const start = line * apart;
    const at = (i: number) => values[start + Math.max(0, Math.min(side - 1, i)) * step];
    let sum = 0;
    for (let i = -reach; i <= reach; i++) sum += at(i);
    for (let i = 0; i < side; i++) {
      result[start + i * step] = sum / width;
      sum += at(i + reach + 1) - at(i - reach);
    }
  }
  return result;
}

function toFloat(mask: ArrayLike<number>, scale = 1 / 255): Float32Array {
  const values = new Float32Array(mask.length);
  for (let i = 0; i < values.length; i++) values[i] = mask[i] * scale;
  return values;
}

export const hash = (x: number, y: number): number => {
  let value = Math.imul(x, 374761393) + Math.imul(y, 668265263);
  value = Math.imul(value ^ (value >>> 13), 1274126177);
  return ((value ^ (value >>> 16)) >>> 0) / 2 ** 32;
};
const smooth = (value: number) => value * value * (3 - 2 * value);
function noise(x: number, y: number): number {
  const [column, row] = [Math.floor(x), Math.floor(y)];
  const [u, v] = [smooth(x - column), smooth(y - row)];
  const top = hash(column, row) * (1 - u) + hash(column + 1, row) * u;
  return top * (1 - v) + (hash(column, row + 1) * (1 - u) + hash(column + 1, row + 1) * u) * v - 0.5;
}

/** The cloth's waves in millimetres, at a quarter of the pixels. */
export async function softHeights(
  drawing: GarmentDrawing,
  side: number,
  cover: Cover,
  seed: number,
): Promise<Float32Array> {
  const millimetre = side / drawing.side;
  const body = toFloat((await coverAll(cover, drawing.body))!);
  // Cloth is thick at its edge and falls off there.
  const heights = blur(body, side, EDGE * millimetre).map(value => THICKNESS * smooth(value));
  for (const { path, width, height } of drawing.folds) {
    const line = toFloat(await cover(path, width), (height * FOLD) / 255);
    const fold = blur(line, side, width * FOLD_SOFTNESS * millimetre);
    for (let i = 0; i < heights.length; i++) heights[i] += fold[i];
  }
  for (let row = 0, at = 0; row < side; row++)
    for (let column = 0; column < side; column++, at++) {
      if (!body[at]) continue;
      const [x, y] = [column / millimetre, row / millimetre];
      const bend = noise(x / BEND.width + seed, y / BEND.length) * BEND.height;
      heights[at] +=
        BROAD.height * noise((x + bend) / BROAD.width + seed * 3, y / BROAD.length) +
        SMALL.height * noise((x - bend) / SMALL.width + seed, (y + bend) / SMALL.length);
    }
  return heights;
}

/** Between the four nearest of the coarse values. */
export function sample(values: Float32Array, side: number, x: number, y: number): number {
  const [column, row] = [Math.min(side - 2, Math.floor(x)), Math.min(side - 2, Math.floor(y))];
  const [u, v] = [x - column, y - row];
  const at = row * side + column;
  const top = values[at] * (1 - u) + values[at + 1] * u;
  return top * (1 - v) + (values[at + side] * (1 - u) + values[at + side + 1] * u) * v;
}
