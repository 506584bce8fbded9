/*
 * Turns elements and pictures into path text with the help of workers. For outlines, the clipper
 * first writes widened points into the outline info, and the outline worker then reads that same
 * object, so callers must expect their info to be changed. The tracing functions hand pictures
 * straight to their workers.
 */
import type { PointLike } from '@/geometry/point';
import type { OutlineInfo } from '@/canvas/q-canvas/outline-points';
import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import { WorkerManager } from '@/canvas/q-canvas/worker-manager';
import type { ColourPath, Pixels, PotraceOptions } from '@/workers/clients/tracing';
import type { AddCallback } from '@/workers/worker-pool';

/** Points are multiplied by this before polygons are offset, and divided after. */
const DEFAULT_OUTLINE_SCALE = 100;

export async function getOutlinePath(
  info: OutlineInfo,
  offset: number,
  options?: Record<string, unknown>,
): Promise<string> {
  // Has to finish before `genOutline` gets the info. An offset of 0 skips it, and the lists stay
  // as they were given.
  if (offset) await offsetOutlines(info, offset);
  return WorkerManager.outlineWorker.genOutline(offset, options, info);
}

async function offsetOutlines({ bitmapData, vectorData }: OutlineInfo, offset: number): Promise<void> {
  const pointScale = DEFAULT_OUTLINE_SCALE;
  const clipper = WorkerManager.clipperWorker;
  try {
    if (bitmapData) {
      const { bitmapShot, pathPointsList } = bitmapData;
      // Undoes the multiplication by `pointScale` and converts canvas pixels to the width of the
      // shot: a shot 200 wide on a canvas of 400 pixels gives 200 / 400 / 100 = 0.005.
      const offsetScale = bitmapShot.width / bitmapShot.canvas.width / pointScale;
      bitmapData.extendPoints = await clipper.scaleOffsetPoints({
        pointsList: pathPointsList,
        options: { joinType: 'round', pointScale, offsetScale, offset },
      });
    }
    if (!vectorData) return;
    // A closed outline without an area is a line there and back.
    const closed: PointLike[][] = [];
    // Must come before the open lists are offset below, so that the flat shapes moved there are
    // widened with them.
    for (const points of vectorData.closePathPointsList)
      if ((await clipper.area({ points })) === 0) vectorData.openPathPointsList.push(points);
      else closed.push(points);
    vectorData.closePathPointsList = closed;
    if (vectorData.openPathPointsList.length)
      vectorData.shapeExtendPoints = await clipper.scaleOffsetPoints({
        pointsList: vectorData.openPathPointsList,
        options: { endType: 'openRound', pointScale, offsetScale: 1 / pointScale, offset },
      });
  } finally {
    // Runs after a failure and after the early return for missing vector data as well, so the
    // worker is let go in each case.
    WorkerManager.destroyClipperHelper();
  }
}

/** The outline of some elements, or of all, without holes inside pictures. */
export async function extractContours(canvas: QCanvas | undefined, ids?: string[]): Promise<string> {
  const offset = 0.1;
  // An empty list of ids counts as none given and takes all elements.
  const info = ids?.length
    ? await canvas?.getSpecifiedOutlineEleInfo(offset, ids)
    : await canvas?.getAllOutlineEleInfo(offset);
  // Without a canvas there is no info, and the result is an empty text.
  return info ? getOutlinePath(info, offset, { addBitmapInner: false }) : '';
}

/** With `layeredByColor`, a list of paths for each colour; else one path text. */
export async function convertToSvgPath(
  image: Pixels,
  options?: PotraceOptions,
  addCallback?: AddCallback,
): Promise<string | ColourPath[]> {
  // A list means paths by colour, which still have to be combined; a text is already finished.
  const result = await WorkerManager.potraceWorker.convertToSvgPath(image, options, addCallback);
  return Array.isArray(result) ? WorkerManager.potraceWorker.combinedPath(result) : result;
}

export const genCenterTrace = (
  images: Pixels[],
  options?: { aberrationThreshold?: number },
  addCallback?: AddCallback,
): Promise<string[] | string> => WorkerManager.centerTracingWorker.genCenterTrace(images, options, addCallback);
