/*
 * Works out how large a picture of some content becomes and which part of the canvas it shows. The
 * content box is clipped first, then scaled. Without a wanted width or height, padding is added
 * around the scaled content; with one, it is taken from inside the wanted size and the content is
 * fitted to the rest. Lengths are turned back into canvas units by dividing by the final view
 * scale.
 */
import { Rectangle, type RectangleLike } from '@/geometry/rectangle';
import { fitSizeTo } from '@/geometry/sizes';

export interface SvgFrameOptions {
  /** A part of the content, measured from its corner. */
  clipBox?: Partial<RectangleLike>;
  precision?: number;
  padding?: number;
  alignCenter?: boolean;
  dpr?: number;
  width?: number;
  height?: number;
  scale?: number;
}

export interface SvgFrame {
  width: number;
  height: number;
  /** x, y, width, height in the canvas's units. */
  viewBox: [number, number, number, number];
  /** From the canvas's units to the output's. */
  viewScale: number;
}

/**
 * The clip box counts from the content's corner: content from 10 to 50 with x 10 and width 10
 * gives 20 to 30. If nothing of the content is left, the whole content is kept.
 */
function clip(content: Rectangle, { x = 0, y = 0, width, height }: Partial<RectangleLike>): Rectangle {
  const left = Math.max(content.left, content.x + x);
  const top = Math.max(content.top, content.y + y);
  const right = Math.min(content.right, content.x + x + (width ?? content.width));
  const bottom = Math.min(content.bottom, content.y + y + (height ?? content.height));
  return right > left && bottom > top ? new Rectangle(left, top, right - left, bottom - top) : content;
}

/** Size and view box of a picture of the content. */
export function createSvgFrame(box: RectangleLike, options: SvgFrameOptions = {}): SvgFrame {
  const { clipBox, precision, padding = 0, alignCenter = true, dpr = 1, width, height } = options;
  let content = new Rectangle(box.x, box.y, box.width, box.height);
  if (clipBox) content = clip(content, clipBox);
  const round = (value: number) => {
    // Empty content leads to divisions by zero; 0 keeps NaN and Infinity out of the markup.
    if (!Number.isFinite(value)) return 0;
    return precision === undefined ? value : Number(value.toFixed(precision));
  };
  const scale = (options.scale ?? 1) * (dpr > 1 ? dpr : 1);

  let outWidth = round(content.width * scale + 2 * padding);
  let outHeight = round(content.height * scale + 2 * padding);
  let viewScale = scale;
  if (width !== undefined || height !== undefined) {
    // The missing side follows the content's shape: 40 by 20 at width 80 gets height 40.
    const ratio = content.width / content.height;
    outWidth = round((width ?? height! * ratio) * scale);
    outHeight = round((height ?? width! / ratio) * scale);
    const inner = { width: outWidth - 2 * padding, height: outHeight - 2 * padding };
    viewScale = fitSizeTo(content, inner).width / content.width;
  }

  const spareX = (outWidth - 2 * padding) / viewScale - content.width;
  const spareY = (outHeight - 2 * padding) / viewScale - content.height;
  const margin = padding / viewScale;
  return {
    width: outWidth,
    height: outHeight,
    viewBox: [
      round(content.x - margin - (alignCenter ? spareX / 2 : 0)),
      round(content.y - margin - (alignCenter ? spareY / 2 : 0)),
      round(content.width + 2 * margin),
      round(content.height + 2 * margin),
    ],
    viewScale,
  };
}
