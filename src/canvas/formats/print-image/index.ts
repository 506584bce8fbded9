/*
 * Exports a print: the coloured picture and, when asked for, a binary one that matches it pixel by
 * pixel. One shot of the queried elements feeds both, and one layout mirrors, shortens and widens
 * both alike. The rows needed for shortening and colour bars come from a separate scan. Positions
 * are worked out where the elements lie on the canvas, and the offset to the printed place is
 * added to the resulting rectangles at the end. The outer loop compares the elements before and
 * after a take and repeats it when they differ.
 */
import { isEqual } from 'lodash-es';
import type { PointLike } from '@/geometry/point';
import type { RectangleLike } from '@/geometry/rectangle';
import { getAlignOffset } from '../../model/anchors';
import { getMatrixWithin } from '../../model/element-transform';
import { insistOnAdjusted, untilReady } from '../../model/element-utilities';
import type { QCanvas } from '../../q-canvas/q-canvas';
import type { Shot } from '../canvas-shots';
import { calcBinaryImg } from './binary-image';
import { findRowBlocks } from './find-row-blocks';
import type { PrintImageOptions } from './options';
import { PrintLayout } from './print-layout';
import { mirrorRowBlocks } from './row-blocks';
import { qCanvasShotObject } from './shot-object';
import { timed } from './timed';

export { calcBinaryImg } from './binary-image';
export { getExtraChannelsCanvas } from './bitmap-inks';
export type { PrintImageOptions } from './options';
export { extendContentShotToWorld, flipCanvas, genColorBarImage } from './surfaces';

export interface PrintImage extends RectangleLike {
  canvas: HTMLCanvasElement;
  shotRes: Shot;
  /**
   * Set only when `binaryImg` is enabled.
   */
  binaryCanvas?: HTMLCanvasElement;
  /** What is printed, without the room for the colour bars. */
  minContentRect: RectangleLike;
}

/**
 * `alignTo` wins over `moveWholePositionTo`; with neither there is no offset and the print stays
 * where the shot was.
 */
function findOffset(shot: RectangleLike, { alignTo, moveWholePositionTo }: PrintImageOptions): PointLike | undefined {
  if (alignTo) return getAlignOffset({ rect: shot, ...alignTo });
  return moveWholePositionTo && { x: moveWholePositionTo.x - shot.x, y: moveWholePositionTo.y - shot.y };
}

/**
 * What a garment printer gets, and what the preview on a product shows. Nothing when there are no elements. It takes a
 * moment: whatever is moved meanwhile would get its white ink beside its colours, so all is taken anew then.
 */
export async function exportPrintImg(canvas: QCanvas, options: PrintImageOptions = {}): Promise<PrintImage | null> {
  // One flat list of ids, matrices and graphics versions. Adding, removing or reordering elements
  // changes it just as moving one does.
  const readPlaces = () =>
    canvas.getViewportDisplayObjects(options.query ?? 'all').flatMap(element => {
      const { a, b, c, d, tx, ty } = getMatrixWithin(element, canvas.viewport);
      return [element.id, a, b, c, d, tx, ty, (element as { graphicsUpdateId?: number }).graphicsUpdateId];
    });
  await untilReady(canvas.getViewportDisplayObjects(options.query ?? 'all'));
  for (;;) {
    const before = readPlaces();
    const image = await takePrintImage(canvas, options);
    // A take without a binary picture has nothing that could fall out of step, so the first one is
    // returned.
    if (!image?.binaryCanvas || isEqual(before, readPlaces())) return image;
  }
}

async function takePrintImage(canvas: QCanvas, options: PrintImageOptions): Promise<PrintImage | null> {
  const { query = 'all', objShot, mirrorFlip, trimSpace, colorBar, binaryImg } = options;
  const shot = await timed('shot', () => qCanvasShotObject(canvas, query, objShot));
  if (!shot) return null;
  insistOnAdjusted(canvas.getViewportDisplayObjects(query));
  const { x, y, width, height, scaleNum } = shot;
  const contentRect = { x, y, width, height };
  // Measured from the shot as taken, before shortening or widening changes the rectangle.
  const offset = findOffset(contentRect, options);
  // Finding rows takes another shot, so it is done only for the two features that use them.
  const needsRows = trimSpace?.enabled || colorBar?.enabled;
  const found = needsRows ? await findRowBlocks(canvas, contentRect, shot, options) : undefined;
  // The scan sees the elements unmirrored, while the layout flips before it uses the rows. Of 100
  // rows, a block from 0 to 10 has to become 90 to 100.
  const rows = found && mirrorFlip?.includes('y') ? mirrorRowBlocks(found) : found;
  const layout = new PrintLayout(shot, contentRect, rows, offset, options);

  const image = await layout.lay(shot.canvas);
  const print: PrintImage = {
    canvas: image.canvas,
    ...moveBy(image.rect, offset),
    shotRes: shot,
    minContentRect: moveBy(image.minContentRect, offset),
  };
  if (!binaryImg?.enabled) return print;
  const binary = await timed('binaryImg', () =>
    calcBinaryImg(canvas, {
      shotImg: shot.canvas,
      shotImgRect: contentRect,
      shotImgScaleNum: scaleNum,
      query,
      bitmapAreaType: binaryImg.bitmapAreaType,
      reShotOptions: { isLarge: objShot?.isLarge },
      // Even with the bars left out the picture is widened for them, so that it keeps the same
      // size as the coloured one.
      processImgFn: async drawn => (await layout.lay(drawn, !binaryImg.excludeColorBar)).canvas,
    }),
  );
  return { ...print, binaryCanvas: binary.canvas };
}

/**
 * Without an offset this yields a plain copy of the four numbers.
 */
const moveBy = ({ x, y, width, height }: RectangleLike, offset: PointLike = { x: 0, y: 0 }): RectangleLike => ({
  x: x + offset.x,
  y: y + offset.y,
  width,
  height,
});

export class PrintImageMixin {
  exportPrintImg(this: QCanvas, options?: PrintImageOptions): Promise<PrintImage | null> {
    return exportPrintImg(this, options);
  }
}
