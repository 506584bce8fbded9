import { isEqual } from 'lodash-es';
import type { PointLike } from '@/geometry/point';
import type { RectangleLike } from '@/geometry/rectangle';
import { getAlignOffset } from '../../model/anchors';
import { getDisplayGroupRects } from '../../model/element-set';
import { getMatrixWithin } from '../../model/element-transform';
import { insistOnAdjusted, untilReady } from '../../model/element-utilities';
import { imageToSurface } from '../../model/surface';
import type { QCanvas } from '../../q-canvas/q-canvas';
import type { Shot } from '../canvas-shots';
import { calcBinaryImg } from './binary-image';
import { mirrorRowBlocks, PrintBlockQuery, type RowBlocks } from './row-blocks';
import {
  drawPrintColorBars,
  extendContentShotToWorld,
  flipCanvas,
  genColorBarImage,
  trimPrintBlankSpace,
  type WorldArea,
} from './surfaces';
import { qCanvasShotObject } from './shot-object';

export { calcBinaryImg, getExtraChannelsCanvas } from './binary-image';
export { extendContentShotToWorld, flipCanvas, genColorBarImage } from './surfaces';

/** All lengths are millimetres. */
export interface PrintImageOptions extends Partial<WorldArea> {
  query?: string | string[];
  /** Laid over the options of the pictures taken. */
  objShot?: Record<string, unknown>;
  /** Holds "x" and "y" for the directions to mirror. */
  mirrorFlip?: string;
  /** Shortens blank stretches between what is printed. */
  trimSpace?: { enabled?: boolean; maxSpace?: number };
  colorBar?: {
    enabled?: boolean;
    position?: 'left' | 'right' | 'left-right';
    barWidth?: number;
    barColors?: string[];
    /** The picture grows by so much at most on each side. */
    maxExtension?: number;
    includeBlank?: boolean;
  };
  /** Rows beside an element count as printed even where the element is transparent. */
  keepBitmapBlank?: boolean;
  queryBoundsMinHeight?: number;
  alignTo?: { targetRect: RectangleLike; anchor?: string; targetAnchor?: string; alignDirection?: string };
  moveWholePositionTo?: PointLike;
  binaryImg?: { enabled?: boolean; bitmapAreaType?: 'bounds' | 'spot-W1'; excludeColorBar?: boolean };
}

export interface PrintImage extends RectangleLike {
  canvas: HTMLCanvasElement;
  shotRes: Shot;
  binaryCanvas?: HTMLCanvasElement;
  /** What is printed, without the room for the colour bars. */
  minContentRect: RectangleLike;
}

/** Blocks are found on a picture no finer than this, in pixels a millimetre: only that one is read pixel by pixel. */
const FINEST_SCAN = 3;

async function timed<T>(step: string, run: () => T | Promise<T>): Promise<T> {
  const label = `[ ExportPrintImg ] ${step}`;
  console.time(label);
  try {
    return await run();
  } finally {
    console.timeEnd(label);
  }
}

function findOffset(shot: RectangleLike, { alignTo, moveWholePositionTo }: PrintImageOptions): PointLike | undefined {
  if (alignTo) return getAlignOffset({ rect: shot, ...alignTo });
  return moveWholePositionTo && { x: moveWholePositionTo.x - shot.x, y: moveWholePositionTo.y - shot.y };
}

/**
 * What a garment printer gets, and what the preview on a product shows. Nothing when there are no elements. It takes a
 * moment: whatever is moved meanwhile would get its white ink beside its colours, so all is taken anew then.
 */
export async function exportPrintImg(canvas: QCanvas, options: PrintImageOptions = {}): Promise<PrintImage | null> {
  const readPlaces = () =>
    canvas.getViewportDisplayObjects(options.query ?? 'all').flatMap(element => {
      const { a, b, c, d, tx, ty } = getMatrixWithin(element, canvas.viewport);
      return [element.id, a, b, c, d, tx, ty, (element as { graphicsUpdateId?: number }).graphicsUpdateId];
    });
  await untilReady(canvas.getViewportDisplayObjects(options.query ?? 'all'));
  for (;;) {
    const before = readPlaces();
    const image = await takePrintImage(canvas, options);
    if (!image?.binaryCanvas || isEqual(before, readPlaces())) return image;
  }
}

async function takePrintImage(canvas: QCanvas, options: PrintImageOptions): Promise<PrintImage | null> {
  const { query = 'all', objShot, mirrorFlip = '', trimSpace, colorBar, binaryImg } = options;
  const shot = await timed('shot', () => qCanvasShotObject(canvas, query, objShot));
  if (!shot) return null;
  insistOnAdjusted(canvas.getViewportDisplayObjects(query));
  const { x, y, width, height, scaleNum } = shot;
  const contentRect = { x, y, width, height };
  const offset = findOffset(contentRect, options);
  const blocks =
    trimSpace?.enabled || colorBar?.enabled ? await findRowBlocks(canvas, contentRect, shot, options) : undefined;
  const rows = blocks && mirrorFlip.includes('y') ? mirrorRowBlocks(blocks) : blocks;

  const process = async (image: HTMLCanvasElement, withBars = true) => {
    let rect: RectangleLike = contentRect;
    if (mirrorFlip) image = (await timed('flip', () => flipCanvas({ canvas: image, flip: mirrorFlip }))).canvas;
    if (trimSpace?.enabled) {
      const trimmed = await timed('trimSpace', () =>
        trimPrintBlankSpace({ canvas: image, rect, scaleNum, queryBlockRes: rows! }),
      );
      image = trimmed.canvas;
      rect = trimmed.rect ?? rect;
    }
    const minContentRect = rect;
    if (colorBar?.enabled)
      await timed('colorBar', () => {
        ({ canvas: image, rect = rect } = widen(image, rect, scaleNum, offset, options));
        if (!withBars) return;
        // The first picture is part of the result as it was taken.
        if (image === shot.canvas) image = imageToSurface(image);
        drawBars(image, scaleNum, rows!, colorBar);
      });
    return { canvas: image, rect, minContentRect };
  };

  const image = await process(shot.canvas);
  const binary =
    binaryImg?.enabled &&
    (await timed('binaryImg', () =>
      calcBinaryImg(canvas, {
        shotImg: shot.canvas,
        shotImgRect: contentRect,
        shotImgScaleNum: scaleNum,
        query,
        bitmapAreaType: binaryImg.bitmapAreaType,
        reShotOptions: { isLarge: objShot?.isLarge },
        processImgFn: async drawn => (await process(drawn, !binaryImg.excludeColorBar)).canvas,
      }),
    ));
  const place = (rect: RectangleLike) => ({
    x: rect.x + (offset?.x ?? 0),
    y: rect.y + (offset?.y ?? 0),
    width: rect.width,
    height: rect.height,
  });
  return {
    canvas: image.canvas,
    ...place(image.rect),
    shotRes: shot,
    ...(binary && { binaryCanvas: binary.canvas }),
    minContentRect: place(image.minContentRect),
  };
}

async function findRowBlocks(
  canvas: QCanvas,
  rect: RectangleLike,
  { canvas: image, scaleNum }: Shot,
  { query = 'all', objShot, trimSpace, keepBitmapBlank, queryBoundsMinHeight = 2 }: PrintImageOptions,
): Promise<RowBlocks> {
  const notBlankRects =
    keepBitmapBlank === false ? [] : getDisplayGroupRects(canvas, { query, minSize: queryBoundsMinHeight });
  const scan = {
    // A wanted size would count more than the resolution.
    ...objShot,
    targetSize: undefined,
    scaleNum: Math.min(FINEST_SCAN, scaleNum),
    ensureOnePxWidth: true,
    noDebugOpts: true,
  };
  const shot = await timed('queryBlockShot', () => qCanvasShotObject(canvas, query, scan));
  return timed('queryBlocks', () =>
    PrintBlockQuery(shot!.canvas, {
      maxSpace: trimSpace?.enabled && trimSpace.maxSpace ? trimSpace.maxSpace * shot!.scaleNum : undefined,
      // By their rows: both pictures have whole ones, and the last of them must not be cut off.
      rect,
      scaleNum: shot!.scaleNum,
      notBlankRects,
      blockScale: image.height / shot!.canvas.height,
    }),
  );
}

function widen(
  canvas: HTMLCanvasElement,
  contentRect: RectangleLike,
  scaleNum: number,
  contentOffset: PointLike | undefined,
  { worldSize, worldPadding, colorBar }: PrintImageOptions,
): { canvas: HTMLCanvasElement; rect?: RectangleLike } {
  if (!worldSize || !worldPadding) {
    console.warn('Without worldSize and worldPadding the colour bars may lie in the wrong place.');
    return { canvas };
  }
  const { position = 'left-right', maxExtension } = colorBar!;
  return extendContentShotToWorld({
    canvas,
    contentRect,
    worldSize,
    worldPadding,
    scaleNum,
    position,
    contentOffset,
    maxExtension,
  });
}

function drawBars(
  canvas: HTMLCanvasElement,
  scaleNum: number,
  queryBlockRes: RowBlocks,
  colorBar: NonNullable<PrintImageOptions['colorBar']>,
): void {
  const { position = 'left-right', barWidth = 0, barColors = ['red', 'green', 'blue'], includeBlank } = colorBar;
  const styles = barColors.map(fillStyle => ({ fillStyle }));
  const { canvas: barImg } = genColorBarImage({ width: barWidth * scaleNum, styles });
  drawPrintColorBars({ canvas, barImg, position, queryBlockRes, includeBlank });
}

export class PrintImageMixin {
  exportPrintImg(this: QCanvas, options?: PrintImageOptions): Promise<PrintImage | null> {
    return exportPrintImg(this, options);
  }
}
