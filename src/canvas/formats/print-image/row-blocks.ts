import type { RectangleLike } from '@/geometry/rectangle';

/** Rows of pixels of one kind; `end` is the first row behind them. */
export interface RowBlock {
  start: number;
  end: number;
  height: number;
  isBlank: boolean;
}

export interface RowBlocks {
  /** From the top to the bottom, without gaps. */
  blocks: RowBlock[];
  /** Where each of them lands when long blank stretches are shortened. */
  trimmedBlocks: RowBlock[];
  trimmedHeight: number;
  isTrimmed: boolean;
}

export interface RowScanOptions {
  /** Longest blank stretch that stays, in pixels. */
  maxSpace?: number;
  /** What the pixels show, in millimetres. */
  rect: RectangleLike;
  /** Rows beside these boxes never count as blank. */
  notBlankRects?: readonly RectangleLike[];
  /** Pixels a millimetre. */
  scaleNum?: number;
}

const tellTrimmed = (blocks: RowBlock[], trimmedBlocks: RowBlock[], trimmedHeight: number): RowBlocks => ({
  blocks,
  trimmedBlocks,
  trimmedHeight,
  isTrimmed: (blocks.at(-1)?.end ?? 0) > trimmedHeight,
});

export function scanPrintRowBlocks(
  { data, width, height }: Pick<ImageData, 'data' | 'width' | 'height'>,
  { maxSpace, rect, notBlankRects = [], scaleNum = 1 }: RowScanOptions,
): RowBlocks {
  const forced = notBlankRects
    .map(box => [Math.max(rect.y, box.y), Math.min(rect.y + rect.height, box.y + box.height)] as const)
    .filter(([top, bottom]) => bottom > top)
    .map(edges => edges.map(edge => (edge - rect.y) * scaleNum));
  const pixels = new Uint32Array(data.buffer, data.byteOffset, width * height);
  // The opacity is the last byte of a pixel, whatever the order in which the machine puts them into a number.
  const opacity = new Uint32Array(new Uint8Array([0, 0, 0, 255]).buffer)[0];
  const isPainted = (row: number) => {
    for (let i = row * width, end = i + width; i < end; i++) if (pixels[i] & opacity) return true;
    return false;
  };

  const blocks: RowBlock[] = [];
  for (let row = 0; row < height; row++) {
    const isBlank = !forced.some(([top, bottom]) => row >= top && row <= bottom) && !isPainted(row);
    const last = blocks.at(-1);
    if (last?.isBlank === isBlank) {
      last.end++;
      last.height++;
    } else blocks.push({ start: row, end: row + 1, height: 1, isBlank });
  }
  let end = 0;
  const trimmed = blocks.map(({ isBlank, height }) => {
    const length = isBlank && maxSpace && Number.isFinite(maxSpace) ? Math.min(height, maxSpace) : height;
    return { start: end, end: (end += length), height: length, isBlank };
  });
  return tellTrimmed(blocks, trimmed, end);
}

const scaleBlock = (block: RowBlock, factor: number): RowBlock => ({
  ...block,
  start: Math.floor(block.start * factor),
  end: Math.floor(block.end * factor),
  height: block.height * factor,
});

export type BlockQueryOptions = RowScanOptions & {
  /** The blocks are for a picture that is so many times as fine. */
  blockScale?: number;
};

export function PrintBlockQuery(canvas: HTMLCanvasElement, { blockScale, ...options }: BlockQueryOptions): RowBlocks {
  const context = canvas.getContext('2d', { willReadFrequently: true });
  if (!context || !canvas.width || !canvas.height) return tellTrimmed([], [], 0);
  const found = scanPrintRowBlocks(context.getImageData(0, 0, canvas.width, canvas.height), options);
  if (blockScale === undefined || !Number.isFinite(blockScale)) return found;
  return {
    blocks: found.blocks.map(block => scaleBlock(block, blockScale)),
    trimmedBlocks: found.trimmedBlocks.map(block => scaleBlock(block, blockScale)),
    trimmedHeight: Math.floor(found.trimmedHeight * blockScale),
    isTrimmed: found.isTrimmed,
  };
}

/** The blocks of the picture upside down. */
export function mirrorRowBlocks({ blocks, trimmedBlocks, trimmedHeight, isTrimmed }: RowBlocks): RowBlocks {
  const mirror = (list: RowBlock[], total: number) =>
    list.map(block => ({ ...block, start: total - block.end, end: total - block.start })).reverse();
  return {
    blocks: mirror(blocks, blocks.at(-1)?.end ?? 0),
    trimmedBlocks: mirror(trimmedBlocks, trimmedHeight),
    trimmedHeight,
    isTrimmed,
  };
}
