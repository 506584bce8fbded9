/*
 * Turns a garment's lines into pixels in stages: masks for its pieces, heights of the cloth, light
 * from the slope of those heights, and last the colours. The arrays run row by row with one index
 * for the same pixel throughout, and a body mask of 0 means there is no cloth, so the stages skip
 * that pixel. The ground and cords are rendered separately from the same body mask, so that the
 * two pictures fit together.
 */
import { coverAll, type Cover, type CoverMaker, type Mask } from './cover';
import type { GarmentDrawing } from './garment-drawing';
import { renderScene } from './render-scene';
import { COARSE, hash, sample, softHeights } from './soft-heights';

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

/**
 * Points to the upper left and towards the viewer, as y runs downwards. Its length is about 1, so
 * the result in lightCloth needs dividing only by the length of the surface normal.
 */
const LIGHT = [-0.46, -0.62, 0.64] as const;
/** Of what lies in the garment's own shade. */
const SHADE = 0.42;

/** What covers the pieces of a garment, as far as it has them. */
interface Covers {
  body: Mask;
  seams?: Mask;
  /** What lies beside a seam, and beside a sewn line, is pulled down. */
  edges?: Mask;
  stitches?: Mask;
  creases?: Mask;
  ribs?: Mask;
  inside?: Mask;
  panels?: Mask;
}

/**
 * A piece the garment lacks has an empty list and gives undefined, which the later stages test
 * for. Seams and sewn lines are covered twice, narrow for their dark line and wide for the dent
 * around it.
 */
async function coverPieces({ body, seams, stitches, ribs, inside, panels }: GarmentDrawing, cover: Cover) {
  return {
    body: (await coverAll(cover, body))!,
    seams: await coverAll(cover, seams, 2.6),
    edges: await coverAll(cover, seams, 7),
    stitches: await coverAll(cover, stitches, 1.6, [5, 3]),
    creases: await coverAll(cover, stitches, 5),
    ribs: await coverAll(cover, ribs),
    inside: await coverAll(cover, inside),
    panels: await coverAll(cover, panels),
  };
}

/** The cloth's form: its waves, and in them what is sewn and knitted. */
function raiseCloth({ body, edges, creases, ribs }: Covers, soft: Float32Array, pixels: number, millimetre: number) {
  // Must be the same number as in renderGarment, since it is the row length of the soft heights.
  const coarse = Math.ceil(pixels / COARSE);
  const heights = new Float32Array(pixels * pixels);
  for (let row = 0, at = 0; row < pixels; row++)
    for (let column = 0; column < pixels; column++, at++) {
      if (!body[at]) continue;
      let height = sample(soft, coarse, column / COARSE, row / COARSE);
      // A fully covered pixel sinks by about 1.15 beside a seam and by about 0.77 beside a sewn
      // line.
      if (edges) height -= edges[at] * 0.0045;
      if (creases) height -= creases[at] * 0.003;
      // Dividing by the pixels in a millimetre keeps the ribs equally wide at any resolution: one
      // about every 4.4 millimetres, up to 0.9 high.
      if (ribs?.[at]) height += (ribs[at] / 255) * 0.9 * Math.abs(Math.sin((column / millimetre) * 0.72));
      heights[at] = height;
    }
  return heights;
}

/** The light on the cloth, from its slope and its grain. */
function lightCloth(
  { body, seams, stitches, inside }: Covers,
  heights: Float32Array,
  pixels: number,
  steep: number,
): Float64Array {
  const lights = new Float64Array(pixels * pixels);
  for (let row = 0, at = 0; row < pixels; row++)
    for (let column = 0; column < pixels; column++, at++) {
      if (!body[at]) continue;
      // Off the cloth the heights are 0. A missing neighbour is replaced by the pixel itself, or
      // the garment's edge would be lit like a cliff.
      const right = heights[column + 1 < pixels && body[at + 1] ? at + 1 : at];
      const left = heights[column && body[at - 1] ? at - 1 : at];
      const below = heights[row + 1 < pixels && body[at + pixels] ? at + pixels : at];
      const above = heights[row && body[at - pixels] ? at - pixels : at];
      const [nx, ny] = [(left - right) * steep, (above - below) * steep];
      const lit = (nx * LIGHT[0] + ny * LIGHT[1] + LIGHT[2]) / Math.sqrt(nx * nx + ny * ny + 1);
      // The second part is the same for two neighbouring columns, which draws the grain out
      // sideways.
      const grain = (hash(column, row) - 0.5) * 0.035 + (hash(column >> 1, row) - 0.5) * 0.02;
      // Flat cloth has a lit value of 0.64 and so a light of about 0.985, close to its plain
      // colour.
      let light = 0.55 + 0.68 * lit + grain;
      if (seams) light *= 1 - (seams[at] / 255) * 0.16;
      if (stitches) light *= 1 - (stitches[at] / 255) * 0.2;
      if (inside) light *= 1 - (inside[at] / 255) * SHADE;
      lights[at] = light;
    }
  return lights;
}

function colourCloth({ body, panels }: Covers, lights: Float64Array, { cloth, panel = cloth }: GarmentColours) {
  const model = new Uint8ClampedArray(body.length * 4);
  for (let at = 0; at < body.length; at++) {
    if (!body[at]) continue;
    const share = panels ? panels[at] / 255 : 0;
    // The cap keeps bright slopes from washing out: a band of 200 reaches 212 at most.
    for (let band = 0; band < 3; band++)
      model[at * 4 + band] = (cloth[band] * (1 - share) + panel[band] * share) * Math.min(1.06, lights[at]);
    model[at * 4 + 3] = body[at];
  }
  return model;
}

/** The heights as greys, by which a print follows the cloth. */
function drawRelief({ body }: Covers, heights: Float32Array): Uint8ClampedArray {
  const relief = new Uint8ClampedArray(body.length * 4);
  for (let at = 0; at < body.length; at++) {
    if (!body[at]) continue;
    // A height of 24 is the middle grey 118 and each unit adds 6, so 30 gives 154. The clamped
    // array holds back what leaves 0 to 255.
    relief.fill(118 + (heights[at] - 24) * 6, at * 4, at * 4 + 3);
    relief[at * 4 + 3] = body[at];
  }
  return relief;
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
  const covers = await coverPieces(drawing, cover);
  // Pixels in one millimetre: 1200 on a square of 1000 give 1.2.
  const millimetre = pixels / drawing.side;
  const heights = raiseCloth(covers, soft, pixels, millimetre);
  // Neighbours in lightCloth lie two pixels apart, hence the half that makes their difference a
  // slope.
  const lights = lightCloth(covers, heights, pixels, millimetre * 0.5);
  const { body, inside } = covers;
  return {
    pixels,
    model: colourCloth(covers, lights, colours),
    displacement: hasRelief ? drawRelief(covers, heights) : undefined,
    scene: await renderScene(drawing, colours, { pixels, body, inside, cover }),
  };
}
