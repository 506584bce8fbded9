import type { RectangleLike } from '@/geometry/rectangle';
import { getDisplayGroupRects } from '../../model/element-set';
import type { QCanvas } from '../../q-canvas/q-canvas';
import type { Shot } from '../canvas-shots';
import type { PrintImageOptions } from './options';
import { PrintBlockQuery, type RowBlocks } from './row-blocks';
import { qCanvasShotObject } from './shot-object';
import { timed } from './timed';

/** Blocks are found on a picture no finer than this, in pixels a millimetre: only that one is read pixel by pixel. */
const FINEST_SCAN = 3;

/** Which rows of a shot are printed. */
export async function findRowBlocks(
  canvas: QCanvas,
  rect: RectangleLike,
  { canvas: image, scaleNum }: Shot,
  { query = 'all', objShot, trimSpace, keepBitmapBlank, queryBoundsMinHeight = 2 }: PrintImageOptions,
): Promise<RowBlocks> {
  const notBlankRects =
    keepBitmapBlank === false ? [] : getDisplayGroupRects(canvas, { query, minSize: queryBoundsMinHeight });
  const options = {
    // A wanted size would count more than the resolution.
    ...objShot,
    targetSize: undefined,
    scaleNum: Math.min(FINEST_SCAN, scaleNum),
    ensureOnePxWidth: true,
    noDebugOpts: true,
  };
  const scan = (await timed('queryBlockShot', () => qCanvasShotObject(canvas, query, options)))!;
  const maxSpace = trimSpace?.enabled && trimSpace.maxSpace ? trimSpace.maxSpace * scan.scaleNum : undefined;
  // By their rows: both pictures have whole ones, and the last of them must not be cut off.
  const blockScale = image.height / scan.canvas.height;
  return timed('queryBlocks', () =>
    PrintBlockQuery(scan.canvas, { maxSpace, rect, scaleNum: scan.scaleNum, notBlankRects, blockScale }),
  );
}
