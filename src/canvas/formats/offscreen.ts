/*
 * Draws a single element into a canvas of its own and reads the pixels back. The region is settled
 * first: a given frame wins, then the mask of a bitmap, then the element's own bounds with or
 * without strokes. From its size follows the final scale, and only then is the padding added. The
 * drawing itself is left to the `extract` callback, which sees the element made visible for as
 * long as it runs.
 */
import { transformRect } from '@/geometry/points-and-rects';
import { Rectangle, type RectangleLike } from '@/geometry/rectangle';
import { fitSizeTo } from '@/geometry/sizes';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import type { ExtractOptions } from '../contracts';
import type { CanvasElement } from '../model/element';
import { getMatrixWithin } from '../model/element-transform';
import type { SceneNode } from '../scene';

export interface OffscreenOptions {
  scale?: number;
  /** Pixels on every side. */
  padding?: number;
  /** Part of the element's own coordinates. */
  contentFrame?: RectangleLike;
  withStroke?: boolean;
  maxSize?: number;
}

export interface OffscreenPicture {
  canvas: HTMLCanvasElement;
  imageData: ImageData;
  /** Pixels for each unit of the element's own coordinates. */
  scale: number;
}

const LARGEST_SIDE = 4096;

/** Draws one element alone, without its place on the canvas. */
export function renderOffscreen(
  element: CanvasElement,
  extract: (node: SceneNode, options: ExtractOptions) => HTMLCanvasElement,
  { scale = 1, padding = 0, contentFrame, withStroke = false, maxSize = LARGEST_SIDE }: OffscreenOptions = {},
): OffscreenPicture {
  const masked = element.type === DISPLAY_TYPE.BITMAP ? element.mask : null;
  const frame = contentFrame ?? (masked && getBoxWithin(masked, element));
  const box = frame ?? (withStroke ? getStrokeBox(element) : element.getLocalBounds());
  const region = new Rectangle(box.x, box.y, box.width, box.height);

  const width = region.width * scale + 2 * padding;
  const height = region.height * scale + 2 * padding;
  if (width > maxSize || height > maxSize) {
    // The fitted width over the wanted one is the factor: 8192 pixels that must fit into 4096
    // halve the scale.
    scale *= fitSizeTo({ width, height }, { width: maxSize, height: maxSize }).width / width;
  } else if (region.width * scale < 1 && region.height * scale < 1) {
    // Gives the longer side one pixel: 0.2 by 0.1 units at scale 1 get scale 5. An empty region
    // falls back to 1 instead of dividing by zero.
    scale = 1 / (Math.max(region.width, region.height) || 1);
  }
  // Padding is in pixels but the region in units, so this needs the final scale: 10 pixels at
  // scale 2 are 5 units.
  region.pad(padding / scale);
  region.width = Math.max(region.width, 1 / scale);
  region.height = Math.max(region.height, 1 / scale);

  const { visible } = element;
  element.visible = true;
  try {
    const canvas = extract(element, { region, resolution: scale });
    const imageData = canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height);
    return { canvas, imageData, scale };
  } finally {
    // Put back even when `extract` throws, or a hidden element would stay visible.
    element.visible = visible;
  }
}

const getBoxWithin = (node: SceneNode, container: SceneNode): Rectangle =>
  transformRect(node.getLocalBounds(), getMatrixWithin(node, container));

function getStrokeBox(element: CanvasElement): Rectangle {
  if (element.isPrintView) element._renderStrokeDisplay();
  const { strokeDisplay } = element;
  const box = element.getLocalBounds();
  return strokeDisplay ? box.enlarge(getBoxWithin(strokeDisplay, element)) : box;
}
