/*
 * Holds the pixel work of a print: mirroring, squeezing blank rows, painting bars and widening.
 * Canvases and rows are measured in pixels and rectangles in millimetres, with `scaleNum`
 * converting between them. Most steps draw into a new surface and hand back the canvas they got
 * when there is nothing to do or no context, whereas the bars are painted into the given canvas.
 * Bars belong after squeezing and widening, since they follow the final rows and the final edges.
 */
import type { PointLike } from '@/geometry/point';
import type { RectangleLike } from '@/geometry/rectangle';
import { createSurface } from '../../model/surface';
import type { RowBlocks } from './row-blocks';

interface Surface {
  canvas: HTMLCanvasElement;
}

const copyRect = ({ x, y, width, height }: RectangleLike): RectangleLike => ({ x, y, width, height });

export function flipCanvas({ canvas, flip }: Surface & { flip: string }): Surface {
  const { width, height } = canvas;
  const flipped = createSurface(width, height);
  const context = flipped.getContext('2d');
  if (!context) return { canvas };
  const [x, y] = [flip.includes('x'), flip.includes('y')];
  // A negative scale alone would draw outside the surface, so the picture is shifted back by its
  // size: at a width of 100, x = 10 lands at 90.
  context.setTransform(x ? -1 : 1, 0, 0, y ? -1 : 1, x ? width : 0, y ? height : 0);
  context.drawImage(canvas, 0, 0);
  return { canvas: flipped };
}

/** Squeezes blank stretches into the length that is left of them. The top of the rectangle stays. */
export function trimPrintBlankSpace({
  canvas,
  rect,
  scaleNum,
  queryBlockRes: { blocks, trimmedBlocks, trimmedHeight, isTrimmed },
}: Surface & { rect?: RectangleLike; scaleNum: number; queryBlockRes: RowBlocks }) {
  const unchanged = { canvas, blocks, trimmedBlocks, rect };
  if (!isTrimmed) return unchanged;
  const trimmed = createSurface(canvas.width, trimmedHeight);
  const context = trimmed.getContext('2d');
  if (!context) return unchanged;
  for (const [i, from] of blocks.entries()) {
    // Both lists have the same length and order, so the index pairs a stretch with its new place.
    const to = trimmedBlocks[i];
    const [height, room] = [from.end - from.start, to.end - to.start];
    if (height > 0 && room > 0)
      context.drawImage(canvas, 0, from.start, canvas.width, height, 0, to.start, canvas.width, room);
  }
  // Removed rows in millimetres: 400 rows cut to 300 at 4 a millimetre make the rectangle 25
  // shorter.
  const cut = (canvas.height - trimmedHeight) / scaleNum;
  return { canvas: trimmed, blocks, trimmedBlocks, rect: rect && { ...copyRect(rect), height: rect.height - cut } };
}

export interface BarStyle {
  fillStyle: string;
  /** Share of the bar's width. */
  widthBasis?: number;
}

/** Columns of colour, side by side. */
export function genColorBarImage({
  width,
  height = width,
  styles,
}: {
  width: number;
  height?: number;
  styles: readonly BarStyle[];
}): Surface {
  const canvas = createSurface(width, height);
  const context = canvas.getContext('2d');
  if (!context) return { canvas };
  const total = styles.reduce((sum, { widthBasis = 1 }) => sum + widthBasis, 0);
  let left = 0;
  for (const { fillStyle, widthBasis = 1 } of styles) {
    // Shares are relative to their sum: 1, 1 and 2 on a width of 40 give columns of 10, 10 and 20.
    const share = (widthBasis / total) * width;
    context.fillStyle = fillStyle;
    context.fillRect(left, 0, share, height);
    left += share;
  }
  return { canvas };
}

/** Draws bars beside everything printed, into the canvas itself. */
export function drawPrintColorBars({
  canvas,
  barImg,
  position,
  queryBlockRes,
  includeBlank = false,
}: Surface & { barImg: HTMLCanvasElement; position: string; queryBlockRes: RowBlocks; includeBlank?: boolean }) {
  // The canvas was squeezed exactly when `isTrimmed` is set, so the bars must follow the same list
  // of rows.
  const blocks = queryBlockRes.isTrimmed ? queryBlockRes.trimmedBlocks : queryBlockRes.blocks;
  const context = canvas.getContext('2d');
  if (!context || !barImg.width || !barImg.height) return { canvas, blocks };
  // These are edges, not yet the places of the bars: 0 for the left one, the full width for the
  // right one.
  const places = [...(position.includes('left') ? [0] : []), ...(position.includes('right') ? [canvas.width] : [])];
  for (const { start, end, isBlank } of blocks) {
    if (isBlank && !includeBlank) continue;
    // The left bar starts at 0; the right one is moved in by its own width, so on 500 pixels a bar
    // of 20 starts at 480. The image is stretched to the height of the block.
    for (const edge of places) context.drawImage(barImg, edge && edge - barImg.width, start, barImg.width, end - start);
  }
  return { canvas, blocks };
}

export interface WorldArea {
  worldSize: { width: number; height: number };
  worldPadding: { left: number; right: number; top?: number; bottom?: number };
}

/** Widens a picture to the edges of the area that can be printed. */
export function extendContentShotToWorld({
  canvas,
  contentRect,
  worldSize,
  worldPadding,
  scaleNum,
  position,
  contentOffset,
  maxExtension = Infinity,
}: Surface &
  WorldArea & {
    contentRect: RectangleLike;
    scaleNum: number;
    position: string;
    contentOffset?: PointLike;
    maxExtension?: number;
  }): Surface & { rect?: RectangleLike } {
  // The room is measured from where the content will be printed, not from where it lies on the
  // canvas.
  const start = contentRect.x + (contentOffset?.x ?? 0);
  const widening = (side: string, room: number) =>
    position.includes(side) ? Math.max(0, Math.min(room, maxExtension)) : 0;
  // Content printed at 50 with a padding of 10 has 40 millimetres of room; a `maxExtension` of 15
  // leaves 15.
  const left = widening('left', start - worldPadding.left);
  const right = widening('right', worldSize.width - worldPadding.right - start - contentRect.width);
  // Written as a negation so that NaN, from a missing number, also returns the picture unchanged.
  if (!(left + right > 0)) return { canvas };
  const extended = createSurface(canvas.width + (left + right) * scaleNum, canvas.height);
  const context = extended.getContext('2d');
  if (!context) return { canvas };
  // On whole pixels, or the print would lose its sharp edges.
  context.drawImage(canvas, Math.round(left * scaleNum), 0);
  // The rectangle stays in canvas coordinates, without the offset, because the caller adds that
  // later.
  const rect = { ...copyRect(contentRect), x: contentRect.x - left, width: contentRect.width + left + right };
  return { canvas: extended, rect };
}
