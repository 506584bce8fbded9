import type { RectangleLike } from '@/geometry/rectangle';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import type { SceneElement } from '../../contracts';
import type { BitmapElement } from '../../model/bitmap';
import { extraChannelToImageData, inksOf, readInk } from '../../model/bitmap/ink';
import { getDisplayGroupRects } from '../../model/element-set';
import { getMatrixWithin } from '../../model/element-transform';
import { getDisplaysInRect } from '../../model/hit-test';
import { fillOpaquePixels } from '../../model/opaque-pixels';
import { createSurface, pixelsToSurface } from '../../model/surface';
import type { QCanvas } from '../../q-canvas/q-canvas';
import { qCanvasShotObject } from './shot-object';

/** The ink that a picture has besides its colours, as a picture of the same size. */
export async function getExtraChannelsCanvas(
  element: SceneElement,
  names: readonly string[],
): Promise<HTMLCanvasElement | undefined> {
  const { extraChannels, contentWidth, contentHeight } = element as SceneElement & BitmapElement;
  const wanted = new Set(names.map(name => name.toLowerCase()));
  const channel = inksOf(extraChannels).find(({ name }) => wanted.has(String(name).toLowerCase()));
  if (!channel) return undefined;
  const ink = await readInk(channel.data, { width: contentWidth, height: contentHeight });
  if (!ink.height) return undefined;
  const canvas = createSurface(contentWidth, contentHeight);
  const pixels = pixelsToSurface(extraChannelToImageData(ink));
  canvas.getContext('2d')?.drawImage(pixels, 0, 0, canvas.width, canvas.height);
  return canvas;
}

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
  context.scale(shotImgScaleNum, shotImgScaleNum);
  context.translate(-shotImgRect.x, -shotImgRect.y);
  if (options.bitmapAreaType === 'bounds')
    for (const { x, y, width, height } of getDisplayGroupRects(canvas, {
      query,
      useGroupBounds: options.useGroupBounds,
      minSize: 0,
    }))
      context.fillRect(x, y, width, height);
  if (options.bitmapAreaType === 'spot-W1') await drawInk(canvas, context, options);
  context.resetTransform();
  if (options.processImgFn) binary = await options.processImgFn(binary);
  return fillOpaquePixels({ canvas: binary, bgStyle, style });
}

/** Puts the ink of pictures that have their own in the place of the pictures. */
async function drawInk(
  canvas: QCanvas,
  context: CanvasRenderingContext2D,
  { query = 'all', shotImgRect, shotImgScaleNum, reShotOptions }: BinaryImageOptions,
): Promise<void> {
  const inks: { bitmap: SceneElement & BitmapElement; ink: HTMLCanvasElement }[] = [];
  const others: SceneElement[] = [];
  for (const element of canvas.getViewportDisplayObjects(query)) {
    const ink = element.type === DISPLAY_TYPE.BITMAP && (await getExtraChannelsCanvas(element, ['W1']));
    if (ink) inks.push({ bitmap: element as SceneElement & BitmapElement, ink });
    else others.push(element);
  }
  if (!inks.length) return;
  const touched = new Set<SceneElement>();
  const painted = new Set<SceneElement>();
  context.save();
  context.beginPath();
  for (const { bitmap } of inks) {
    const area = wholePixels(canvas.getRealBoundsOf(bitmap), shotImgRect, shotImgScaleNum);
    context.clearRect(area.x, area.y, area.width, area.height);
    context.rect(area.x, area.y, area.width, area.height);
    const end = { x: area.x + area.width, y: area.y + area.height };
    for (const other of getDisplaysInRect(area, end, others, canvas.viewport)) touched.add(other);
    // The ink is the file's own; what was laid over the picture here is like any other element.
    if (bitmap.canRenderStrokeDisplay()) painted.add(bitmap);
  }
  // Beside these areas the others are there already: once more, what is half transparent would get more ink.
  context.clip();
  for (const { bitmap, ink } of inks) putInk(canvas, context, bitmap, ink);
  const drawAnew = async (elements: ReadonlySet<SceneElement>, options = {}) => {
    if (!elements.size) return;
    const ids = [...elements].map(({ id }) => id);
    const shot = await qCanvasShotObject(canvas, ids, { scaleNum: shotImgScaleNum, ...reShotOptions, ...options });
    if (shot)
      context.drawImage(
        shot.canvas,
        shot.x,
        shot.y,
        shot.canvas.width / shot.scaleNum,
        shot.canvas.height / shot.scaleNum,
      );
  };
  await drawAnew(touched);
  await drawAnew(painted, { onlyPaint: true });
  context.restore();
}

/** The context counts millimetres of the canvas. */
function putInk(
  canvas: QCanvas,
  context: CanvasRenderingContext2D,
  bitmap: SceneElement & BitmapElement,
  ink: HTMLCanvasElement,
): void {
  context.save();
  const { a, b, c, d, tx, ty } = getMatrixWithin(bitmap, canvas.viewport);
  context.transform(a, b, c, d, tx, ty);
  context.drawImage(cutToMask(bitmap, ink), 0, 0);
  context.restore();
}

/** Draws one of a bitmap's own inks where the bitmap lies. False when it has none of that name. */
export async function drawInkOf(
  canvas: QCanvas,
  context: CanvasRenderingContext2D,
  bitmap: SceneElement,
  name: string,
): Promise<boolean> {
  const ink = await getExtraChannelsCanvas(bitmap, [name]);
  if (ink) putInk(canvas, context, bitmap as SceneElement & BitmapElement, ink);
  return Boolean(ink);
}

/** The smallest area of whole pixels around a box, in millimetres. */
function wholePixels(box: RectangleLike, { x, y }: RectangleLike, scale: number): RectangleLike {
  const left = Math.floor((box.x - x) * scale);
  const top = Math.floor((box.y - y) * scale);
  const right = Math.ceil((box.x + box.width - x) * scale);
  const bottom = Math.ceil((box.y + box.height - y) * scale);
  return { x: left / scale + x, y: top / scale + y, width: (right - left) / scale, height: (bottom - top) / scale };
}

/** No ink where the picture's mask hides the picture. */
function cutToMask(bitmap: BitmapElement, ink: HTMLCanvasElement): HTMLCanvasElement {
  const seen = bitmap.hasMask() ? bitmap.getMaskedImageData() : null;
  const context = seen && ink.getContext('2d');
  if (!context) return ink;
  context.globalCompositeOperation = 'destination-in';
  context.drawImage(pixelsToSurface(seen), 0, 0, ink.width, ink.height);
  return ink;
}
