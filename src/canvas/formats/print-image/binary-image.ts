/*
 * Makes the second picture of a print, which tells by two styles where something lies. A copy of a
 * finished shot is the start; depending on `bitmapAreaType` the elements' boxes are filled over
 * it, or pictures with a W1 ink are replaced by that ink. The optional `processImgFn` then reworks
 * the copy, and `fillOpaquePixels` gets it last. All drawing in between shares one context that
 * counts millimetres of the canvas, so the shot's rectangle and its resolution must belong to the
 * shot that is passed in.
 */
import type { RectangleLike } from '@/geometry/rectangle';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import type { SceneElement } from '../../contracts';
import type { BitmapElement } from '../../model/bitmap';
import { getDisplayGroupRects } from '../../model/element-set';
import { getDisplaysInRect } from '../../model/hit-test';
import { fillOpaquePixels } from '../../model/opaque-pixels';
import { createSurface } from '../../model/surface';
import type { QCanvas } from '../../q-canvas/q-canvas';
import type { Shot } from '../canvas-shots';
import { getExtraChannelsCanvas, putInk } from './bitmap-inks';
import { qCanvasShotObject } from './shot-object';

export interface BinaryImageOptions {
  shotImg: HTMLCanvasElement;
  /** Millimetres. */
  shotImgRect: RectangleLike;
  shotImgScaleNum: number;
  /** What is printed on: the elements' boxes, or the ink under them. */
  bitmapAreaType?: string;
  reShotOptions?: Record<string, unknown>;
  bgStyle?: string;
  style?: string;
  processImgFn?: (canvas: HTMLCanvasElement) => HTMLCanvasElement | Promise<HTMLCanvasElement>;
  useGroupBounds?: boolean;
  query?: string | string[];
}

/** Two colours: where something lies, and where not. */
export async function calcBinaryImg(
  canvas: QCanvas,
  options: BinaryImageOptions,
): Promise<{ canvas: HTMLCanvasElement }> {
  const { shotImg, shotImgRect, shotImgScaleNum, query = 'all', bgStyle, style } = options;
  let binary = createSurface(shotImg.width, shotImg.height);
  const context = binary.getContext('2d');
  if (!context) return { canvas: shotImg };
  context.drawImage(shotImg, 0, 0);
  // From here on a point of the canvas lands at its distance from the shot's corner times the
  // resolution: with the corner at 10 and 4 pixels a millimetre, 15 becomes pixel 20. The shot had
  // to be copied before, as it is in pixels already.
  context.scale(shotImgScaleNum, shotImgScaleNum);
  context.translate(-shotImgRect.x, -shotImgRect.y);
  if (options.bitmapAreaType === 'bounds') {
    const boxes = getDisplayGroupRects(canvas, { query, useGroupBounds: options.useGroupBounds, minSize: 0 });
    for (const { x, y, width, height } of boxes) context.fillRect(x, y, width, height);
  }
  if (options.bitmapAreaType === 'spot-W1') await drawInk(canvas, context, options);
  // A later getContext('2d') on this surface returns the same context, so the millimetres must not
  // stay in force.
  context.resetTransform();
  // Comes before the two styles are applied, so whatever it draws is coloured like the rest.
  if (options.processImgFn) binary = await options.processImgFn(binary);
  return fillOpaquePixels({ canvas: binary, bgStyle, style });
}

/** Puts the ink of pictures that have their own in the place of the pictures. */
async function drawInk(
  canvas: QCanvas,
  context: CanvasRenderingContext2D,
  { query = 'all', shotImgRect, shotImgScaleNum, reShotOptions }: BinaryImageOptions,
): Promise<void> {
  const inks = new Map<SceneElement & BitmapElement, HTMLCanvasElement>();
  // Bitmaps without a W1 ink land here too and are drawn like other elements.
  const others: SceneElement[] = [];
  for (const element of canvas.getViewportDisplayObjects(query)) {
    const ink = element.type === DISPLAY_TYPE.BITMAP && (await getExtraChannelsCanvas(element, ['W1']));
    if (ink) inks.set(element as SceneElement & BitmapElement, ink);
    else others.push(element);
  }
  // With no ink to put in, the copied shot stays as it is.
  if (!inks.size) return;
  const bitmaps = [...inks.keys()];
  const areas = bitmaps.map(bitmap => wholePixels(canvas.getRealBoundsOf(bitmap), shotImgRect, shotImgScaleNum));
  context.save();
  context.beginPath();
  for (const { x, y, width, height } of areas) {
    // This also wipes whatever else lies in the area, which is why the elements touching it are
    // drawn again below. The areas have whole pixels, so no half-cleared edge is left behind.
    context.clearRect(x, y, width, height);
    context.rect(x, y, width, height);
  }
  // Beside these areas the others are there already: once more, what is half transparent would get more ink.
  context.clip();
  for (const [bitmap, ink] of inks) putInk(canvas, context, bitmap, ink);

  const draw = async (elements: readonly SceneElement[], options = {}) => {
    if (!elements.length) return;
    const ids = elements.map(({ id }) => id);
    // Later options win: `reShotOptions` can replace the resolution, and those of a single call
    // can replace both.
    const shot = await qCanvasShotObject(canvas, ids, { scaleNum: shotImgScaleNum, ...reShotOptions, ...options });
    if (shot) drawShot(context, shot);
  };
  const touched = areas.flatMap(area =>
    getDisplaysInRect(area, { x: area.x + area.width, y: area.y + area.height }, others, canvas.viewport),
  );
  // An element that touches two areas is found twice but must be in the list once. All of them go
  // into one shot.
  await draw([...new Set(touched)]);
  // The ink is the file's own; what was laid over the picture here is like any other element.
  await draw(
    bitmaps.filter(bitmap => bitmap.canRenderStrokeDisplay()),
    { onlyPaint: true },
  );
  context.restore();
}

/**
 * A shot has its own resolution: 200 pixels at 4 a millimetre are drawn 50 millimetres wide.
 */
function drawShot(context: CanvasRenderingContext2D, { canvas, x, y, scaleNum }: Shot): void {
  context.drawImage(canvas, x, y, canvas.width / scaleNum, canvas.height / scaleNum);
}

/** The smallest area of whole pixels around a box, in millimetres. */
function wholePixels(box: RectangleLike, { x, y }: RectangleLike, scale: number): RectangleLike {
  // Rounds outwards on the shot's pixel grid and converts back. With the shot at 10 and scale 4, a
  // box from 10.3 to 12.3 covers pixels 1.2 to 9.2, so 1 to 10, and becomes 10.25 with a width of
  // 2.25.
  const left = Math.floor((box.x - x) * scale);
  const top = Math.floor((box.y - y) * scale);
  const right = Math.ceil((box.x + box.width - x) * scale);
  const bottom = Math.ceil((box.y + box.height - y) * scale);
  return { x: left / scale + x, y: top / scale + y, width: (right - left) / scale, height: (bottom - top) / scale };
}
