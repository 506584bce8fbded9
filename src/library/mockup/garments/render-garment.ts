import type { Cord, GarmentDrawing } from './garment-drawing';

type Mask = Uint8Array | Uint8ClampedArray;
/** How much of each pixel is covered, 0 to 255. A stroke covers its width in millimetres; without one the path is filled. */
export type Cover = (path: string, stroke?: number, dash?: readonly number[]) => Mask | Promise<Mask>;
/** What covers a square of so many pixels, on which this many millimetres are shown. */
export type CoverMaker = (pixels: number, drawing: Pick<GarmentDrawing, 'side' | 'origin'>) => Cover;

export type Colour = readonly [red: number, green: number, blue: number];
export interface GarmentColours {
  cloth: Colour;
  ground: Colour;
  /** Of pieces in another colour. */
  panel?: Colour;
}

export interface GarmentPictures {
  pixels: number;
  /** Four bytes a pixel. */
  model: Uint8ClampedArray;
  scene: Uint8ClampedArray;
  displacement?: Uint8ClampedArray;
}

/** Folds are soft: a quarter of the pixels is enough for them. */
const COARSE = 4;
const LIGHT = [-0.46, -0.62, 0.64] as const;
/** How much a fold's blurred line loses of its height. */
const FOLD = 1.5;
/** Of what lies in the garment's own shade. */
const SHADE = 0.42;

/** Three sweeps of an average come close to a soft brush. */
function blur(values: Float32Array, side: number, radius: number): Float32Array {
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

/** Whatever their directions, pieces never cancel each other; where they meet, no gap shows. */
async function coverAll(
  cover: Cover,
  paths: readonly string[],
  ...style: [stroke?: number, dash?: readonly number[]]
): Promise<Mask | undefined> {
  const [first, ...others] = await Promise.all(paths.map(path => cover(path, ...style)));
  if (!first || !others.length) return first;
  const sum = Uint8ClampedArray.from(first);
  for (const other of others) for (let i = 0; i < sum.length; i++) sum[i] += other[i];
  return sum;
}

function toFloat(mask: ArrayLike<number>, scale = 1 / 255): Float32Array {
  const values = new Float32Array(mask.length);
  for (let i = 0; i < values.length; i++) values[i] = mask[i] * scale;
  return values;
}

const hash = (x: number, y: number): number => {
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
async function softHeights(drawing: GarmentDrawing, side: number, cover: Cover, seed: number): Promise<Float32Array> {
  const millimetre = side / drawing.side;
  const body = toFloat((await coverAll(cover, drawing.body))!);
  // Cloth is thick at its edge and falls off there.
  const heights = blur(body, side, 13 * millimetre).map(value => 22 * smooth(value));
  for (const { path, width, height } of drawing.folds) {
    const fold = blur(toFloat(await cover(path, width), (height * FOLD) / 255), side, width * 0.34 * millimetre);
    for (let i = 0; i < heights.length; i++) heights[i] += fold[i];
  }
  for (let row = 0, at = 0; row < side; row++)
    for (let column = 0; column < side; column++, at++) {
      if (!body[at]) continue;
      const [x, y] = [column / millimetre, row / millimetre];
      const bend = noise(x / 120 + seed, y / 160) * 60;
      heights[at] +=
        9 * noise((x + bend) / 95 + seed * 3, y / 210) + 3.4 * noise((x - bend) / 34 + seed, (y + bend) / 60);
    }
  return heights;
}

/** Between the four nearest of the coarse values. */
function sample(values: Float32Array, side: number, x: number, y: number): number {
  const [column, row] = [Math.min(side - 2, Math.floor(x)), Math.min(side - 2, Math.floor(y))];
  const [u, v] = [x - column, y - row];
  const at = row * side + column;
  const top = values[at] * (1 - u) + values[at + 1] * u;
  return top * (1 - v) + (values[at + side] * (1 - u) + values[at + side + 1] * u) * v;
}

interface RenderOptions {
  pixels: number;
  makeCover: CoverMaker;
  seed?: number;
  hasRelief?: boolean;
}

/** Draws cloth from its form: heights first, then the light on them. */
export async function renderGarment(
  drawing: GarmentDrawing,
  colours: GarmentColours,
  { pixels, makeCover, seed = 1, hasRelief }: RenderOptions,
): Promise<GarmentPictures> {
  const coarse = Math.ceil(pixels / COARSE);
  const soft = await softHeights(drawing, coarse, makeCover(coarse, drawing), seed);
  const cover = makeCover(pixels, drawing);
  const millimetre = pixels / drawing.side;
  const count = pixels * pixels;
  const join = (paths: readonly string[], stroke?: number, dash?: readonly number[]) =>
    coverAll(cover, paths, stroke, dash);

  const body = (await join(drawing.body))!;
  const seams = await join(drawing.seams, 2.6);
  const edges = await join(drawing.seams, 7);
  const stitches = await join(drawing.stitches, 1.6, [5, 3]);
  const creases = await join(drawing.stitches, 5);
  const ribs = await join(drawing.ribs);
  const inside = await join(drawing.inside);
  const panels = await join(drawing.panels);

  const heights = new Float32Array(count);
  for (let row = 0, at = 0; row < pixels; row++)
    for (let column = 0; column < pixels; column++, at++) {
      if (!body[at]) continue;
      let height = sample(soft, coarse, column / COARSE, row / COARSE);
      if (edges) height -= edges[at] * 0.0045;
      if (creases) height -= creases[at] * 0.003;
      if (ribs?.[at]) height += (ribs[at] / 255) * 0.9 * Math.abs(Math.sin((column / millimetre) * 0.72));
      heights[at] = height;
    }

  const model = new Uint8ClampedArray(count * 4);
  const displacement = hasRelief ? new Uint8ClampedArray(count * 4) : undefined;
  const { cloth, panel = cloth } = colours;
  const steep = millimetre * 0.5;
  for (let row = 0, at = 0; row < pixels; row++)
    for (let column = 0; column < pixels; column++, at++) {
      const alpha = body[at];
      if (!alpha) continue;
      const right = column + 1 < pixels && body[at + 1] ? heights[at + 1] : heights[at];
      const left = column && body[at - 1] ? heights[at - 1] : heights[at];
      const below = row + 1 < pixels && body[at + pixels] ? heights[at + pixels] : heights[at];
      const above = row && body[at - pixels] ? heights[at - pixels] : heights[at];
      const [nx, ny] = [(left - right) * steep, (above - below) * steep];
      const lit = (nx * LIGHT[0] + ny * LIGHT[1] + LIGHT[2]) / Math.sqrt(nx * nx + ny * ny + 1);
      const grain = (hash(column, row) - 0.5) * 0.035 + (hash(column >> 1, row) - 0.5) * 0.02;
      let light = 0.55 + 0.68 * lit + grain;
      if (seams) light *= 1 - (seams[at] / 255) * 0.16;
      if (stitches) light *= 1 - (stitches[at] / 255) * 0.2;
      if (inside) light *= 1 - (inside[at] / 255) * SHADE;
      const share = panels ? panels[at] / 255 : 0;
      for (let band = 0; band < 3; band++)
        model[at * 4 + band] = (cloth[band] * (1 - share) + panel[band] * share) * Math.min(1.06, light);
      model[at * 4 + 3] = alpha;
      if (!displacement) continue;
      const relief = 118 + (heights[at] - 24) * 6;
      for (let band = 0; band < 3; band++) displacement[at * 4 + band] = relief;
      displacement[at * 4 + 3] = alpha;
    }
  const scene = await renderScene(drawing, colours, { pixels, body, inside, cover });
  return { pixels, model, displacement, scene };
}

/** Around the garment its ground with a soft shadow; on it the cords that lie over a print. */
async function renderScene(
  { side, cords }: GarmentDrawing,
  { cloth, ground }: GarmentColours,
  {
    pixels,
    body,
    inside,
    cover,
  }: { pixels: number; body: ArrayLike<number>; inside?: ArrayLike<number>; cover: Cover },
): Promise<Uint8ClampedArray> {
  const coarse = Math.ceil(pixels / COARSE);
  const thin = new Float32Array(coarse * coarse);
  const drawnCords = await Promise.all(
    cords.map(async cord => ({
      ...cord,
      mask: await cover(cord.path, cord.width),
      core: await cover(cord.path, cord.width * 0.45),
    })),
  );
  for (let row = 0, at = 0; row < coarse; row++)
    for (let column = 0; column < coarse; column++, at++) {
      const place = Math.min(pixels - 1, row * COARSE) * pixels + Math.min(pixels - 1, column * COARSE);
      thin[at] = Math.max(body[place], ...drawnCords.map(({ mask }) => mask[place])) / 255;
    }
  const millimetre = coarse / side;
  const [wide, close] = [blur(thin, coarse, 20 * millimetre), blur(thin, coarse, 5 * millimetre)];
  const shift = 12 * millimetre;
  const scene = new Uint8ClampedArray(pixels * pixels * 4);
  for (let row = 0, at = 0; row < pixels; row++)
    for (let column = 0; column < pixels; column++, at++) {
      const around = 1 - body[at] / 255;
      if (around) {
        const [x, y] = [column / COARSE, row / COARSE];
        const far = sample(wide, coarse, Math.max(0, x - shift * 0.6), Math.max(0, y - shift));
        const near = sample(close, coarse, x, Math.max(0, y - shift * 0.3));
        const light = 1 - 0.3 * far - 0.22 * near;
        for (let band = 0; band < 3; band++) scene[at * 4 + band] = ground[band] * light;
        scene[at * 4 + 3] = around * 255;
      }
      for (const cord of drawnCords) {
        const share = cord.mask[at] / 255;
        if (share) layCord(scene, at * 4, cord, cord.core[at] / 255, share, cloth);
      }
      // A print ends at the neck.
      if (inside?.[at] && !around) scene[at * 4 + 3] = Math.max(scene[at * 4 + 3], inside[at] * 0.1);
    }
  return scene;
}

function layCord(scene: Uint8ClampedArray, at: number, { isMetal }: Cord, core: number, share: number, cloth: Colour) {
  const light = (isMetal ? 0.62 : 0.74) + 0.3 * core;
  for (let band = 0; band < 3; band++) {
    const colour = (isMetal ? 190 : cloth[band]) * light;
    scene[at + band] = scene[at + band] * (1 - share) + colour * share;
  }
  scene[at + 3] = Math.max(scene[at + 3], share * 255);
}
