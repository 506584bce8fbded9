import { exactCurves } from '@/geometry/curve-settings';
import { pointsToPathString } from '@/geometry/path-operations';
import type { PointLike } from '@/geometry/point';
import { Rectangle, type RectangleLike } from '@/geometry/rectangle';
import { fitSizeTo } from '@/geometry/sizes';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import type { ExtractOptions } from '../contracts';
import type { CanvasElement } from '../model/element';
import { getMatrixWithin } from '../model/element-transform';
import type { SceneNode } from '../scene';

export interface PathStringOptions {
  /** Curves and arcs stay; else they become points. */
  keepCurve?: boolean;
  fractionPrecision?: number;
  optimizePathInterpolation?: boolean;
}

interface RealPointSource {
  toRealPathString?(reference: SceneNode | null | undefined, options: PathStringOptions): string;
  getRealPoints?(container?: SceneNode | null): PointLike[][];
}

/** An element's outline as path text in the coordinates of another node. */
export function getElementPathString(
  element: CanvasElement,
  reference?: SceneNode | null,
  options: PathStringOptions = {},
): string {
  const { keepCurve = false, fractionPrecision, optimizePathInterpolation = false } = options;
  const source = element as RealPointSource;
  if (!keepCurve && source.toRealPathString) return source.toRealPathString(reference, options);
  const ownPath = () =>
    element.toPathData({ unArc: false }).clone().transform(getMatrixWithin(element, reference), { fractionPrecision });
  if (keepCurve) return ownPath().toString();
  // Flattened where it lies: large elements get as many points as their size asks for.
  const interpolated = optimizePathInterpolation ? ownPath().convertToLines(exactCurves()).toString() : '';
  if (interpolated) return interpolated;
  const points = source.getRealPoints?.(reference);
  if (!points) return ownPath().convertToLines(exactCurves()).toString();
  return pointsToPathString(points, 1, element.isClosePath, 0, 0, fractionPrecision);
}

// ---- pixels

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
    scale *= fitSizeTo({ width, height }, { width: maxSize, height: maxSize }).width / width;
  } else if (region.width * scale < 1 && region.height * scale < 1) {
    scale = 1 / (Math.max(region.width, region.height) || 1);
  }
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
    element.visible = visible;
  }
}

function getBoxWithin(node: SceneNode, container: SceneNode): Rectangle {
  const { left, top, right, bottom } = node.getLocalBounds();
  const matrix = getMatrixWithin(node, container);
  const xs: number[] = [];
  const ys: number[] = [];
  for (const x of [left, right]) {
    for (const y of [top, bottom]) {
      const corner = matrix.apply({ x, y });
      xs.push(corner.x);
      ys.push(corner.y);
    }
  }
  const [x, y] = [Math.min(...xs), Math.min(...ys)];
  return new Rectangle(x, y, Math.max(...xs) - x, Math.max(...ys) - y);
}

function getStrokeBox(element: CanvasElement): Rectangle {
  if (element.isPrintView) element._renderStrokeDisplay();
  const { strokeDisplay } = element;
  const box = element.getLocalBounds();
  return strokeDisplay ? box.enlarge(getBoxWithin(strokeDisplay, element)) : box;
}
