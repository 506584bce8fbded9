import { Matrix } from '@/geometry/matrix';
import type { RectangleLike } from '@/geometry/rectangle';
import { fitSizeTo } from '@/geometry/sizes';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import type { SceneElement } from '../contracts';
import { getMatrixWithin } from '../model/element-transform';
import { untilReady } from '../model/element-utilities';
import { QGraphic } from '../model/graphic';
import { getMaxTextureSize } from '../model/images';
import { createDisplayByType } from '../model/kinds';
import type { ElementRecord } from '../model/record';
import type { QCanvas } from '../q-canvas/q-canvas';
import { Picture, SceneNode, SpriteNode } from '../scene';

/** Largest side of a picture where the page's device doesn't tell one. */
const DEFAULT_MAX_SIDE = 4096;
/** Photographs keep all their pixels up to this side: 500 dots an inch over 400 mm. */
const LARGEST_PHOTO = 8192;
const LONGEST_TURN = 30;

export interface PictureOptions {
  /** Millimetres of the work area. */
  region: RectangleLike;
  /** Pixels a millimetre; "original": as fine as the bitmap itself. */
  resolution: number | 'original';
  /** Laid over the records of vector elements. */
  attributes?: ElementRecord;
  flipX?: boolean;
  flipY?: boolean;
  /** It may have as many pixels as a photograph. */
  isLarge?: boolean;
  /** Thin shapes get a line of one pixel, so that none of them is lost. */
  ensureOnePxWidth?: boolean;
  /** Of bitmaps the pixels alone, without the fill and line that the print view lays over them. */
  onlyPixels?: boolean;
  /** Of bitmaps that fill and line alone. */
  onlyPaint?: boolean;
  /** Lets the page work on while thousands of elements are copied; what changes meanwhile may or may not be seen. */
  takesTurns?: boolean;
}

export function fitResolution(
  { width, height }: { width: number; height: number },
  wanted: number,
  maxSide = DEFAULT_MAX_SIDE,
): number {
  const size = { width: width * wanted, height: height * wanted };
  if (!(size.width > maxSide || size.height > maxSide)) return wanted;
  const fitted = fitSizeTo(size, { width: maxSide, height: maxSide });
  return Math.min(fitted.width / width, fitted.height / height);
}

export function largestSide({ contextInfo }: QCanvas, isLarge = false): number | undefined {
  return contextInfo?.bitmapMaxSize ?? (isLarge ? Math.min(LARGEST_PHOTO, getMaxTextureSize()) : undefined);
}

/**
 * Elements as they are while they are added: whatever becomes of them before the picture is drawn isn't in it. Copies are
 * drawn, so that neither selection nor hover nor other elements get into the picture either.
 */
export class ElementCopies {
  readonly #holder = new SceneNode();
  #finest = 0;

  constructor(
    private readonly canvas: QCanvas,
    private readonly options: PictureOptions,
  ) {}

  /** Of an element that is ready. */
  add(element: SceneElement): void {
    const { canvas, options } = this;
    const copy = copyForPicture(canvas, element, options);
    if (!copy) return;
    this.#holder.addChild(copy);
    const from = element.getLocalBounds();
    const to = copy.getLocalBounds();
    // A bitmap's copy has the size of its pixels: it is laid over the element's own box.
    const fit = new Matrix()
      .translate(-to.x, -to.y)
      .scale(from.width / (to.width || 1) || 1, from.height / (to.height || 1) || 1)
      .translate(from.x, from.y);
    const flip = new Matrix()
      .translate(-from.center.x, -from.center.y)
      .scale(options.flipX ? -1 : 1, options.flipY ? -1 : 1)
      .translate(from.center.x, from.center.y);
    const matrix = getMatrixWithin(element, canvas.viewport);
    // A stretched one has more pixels in one direction: at fewer than those it would blur in both.
    const { a, b, c, d } = matrix;
    const across = to.width / (from.width * Math.hypot(a, b));
    const down = to.height / (from.height * Math.hypot(c, d));
    this.#finest = Math.max(this.#finest, across || 0, down || 0);
    copy.setFromMatrix(matrix.append(flip).append(fit));
  }

  async draw(): Promise<HTMLCanvasElement> {
    const { canvas, options } = this;
    const { region, resolution, ensureOnePxWidth, onlyPaint } = options;
    for (const copy of this.#holder.children as (SceneNode & Partial<SceneElement>)[]) {
      await copy.asyncRenderComputeTask?.();
      // A pen's line is a child of its own.
      if (onlyPaint && copy instanceof SpriteNode) removePixels(copy);
      if (ensureOnePxWidth) for (const shape of [copy, ...copy.children]) if (shape instanceof QGraphic) outline(shape);
    }
    const isOriginal = resolution === 'original';
    const wanted = isOriginal ? this.#finest || 1 : resolution;
    const maxSide = largestSide(canvas, isOriginal || options.isLarge);
    await canvas.app.renderer?.untilBack?.();
    if (!isOriginal) await canvas.app.renderer?.ready?.(this.#holder);
    return canvas.app.extract(this.#holder, { region, resolution: fitResolution(region, wanted, maxSide) });
  }

  destroy(): void {
    this.#holder.destroy({ children: true });
  }
}

export async function pictureOf(
  canvas: QCanvas,
  elements: readonly SceneElement[],
  options: PictureOptions,
): Promise<HTMLCanvasElement> {
  const copies = new ElementCopies(canvas, options);
  await untilReady(elements);
  let began = performance.now();
  try {
    for (const element of elements) {
      if (options.takesTurns && performance.now() - began > LONGEST_TURN) {
        await new Promise(resolve => setTimeout(resolve));
        began = performance.now();
      }
      if (!element.destroyed) copies.add(element);
    }
    return await copies.draw();
  } finally {
    copies.destroy();
  }
}

/** What lies along its outline stays. */
function removePixels(copy: SpriteNode): void {
  const { picture, contentWidth, contentHeight } = copy;
  copy.picture = new Picture(null, contentWidth, contentHeight);
  picture?.destroy();
}

/** The line that shows where the pointer is has one pixel at any size. */
function outline(shape: QGraphic): void {
  const { fill, stroke } = shape.displayStyle ?? {};
  const ownColor = stroke?.visible ? stroke.color : fill?.color;
  shape.config.hoverColor = shape.isPrintView ? (ownColor ?? 0) : shape.getRenderColor().lineColor;
  shape.highlightBound();
}

interface BitmapCopySource {
  cloneWithoutCompress?(container: SceneNode, options?: { withMask?: boolean }): SceneNode;
}

function copyForPicture(
  canvas: QCanvas,
  element: SceneElement,
  { attributes, onlyPixels }: Pick<PictureOptions, 'attributes' | 'onlyPixels'>,
): SceneNode | undefined {
  const { viewType } = element;
  // A picture's copy is finer than the picture, but has nothing of the fill and line that the print view lays over it.
  if (element.type === DISPLAY_TYPE.BITMAP && (onlyPixels || !element.canRenderStrokeDisplay())) {
    const copy = (element as BitmapCopySource).cloneWithoutCompress?.(canvas.viewport);
    if (copy) return copy;
  }
  const record = { ...element.toJSON(canvas.viewport, { texture: true }), viewType, visible: true, ...attributes };
  return createDisplayByType(element.type, record);
}
