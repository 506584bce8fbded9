import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import { ALIGN_TYPE } from '@/canvas/enums';
import { Rectangle, type RectangleLike } from '@/canvas/geometry/rectangle';
import { fitSizeTo } from '@/canvas/geometry/transforms';
import { pointsToPathString } from '@/canvas/geometry/path-operations';
import type { CanvasElement } from '@/canvas/model/element';
import { getMatrixWithin } from '@/canvas/model/element-transform';
import type { PointLike } from '@/canvas/geometry/point';
import type { SceneNode } from '@/canvas/scene';
import type { ExtractOptions } from '@/canvas/tools/contracts';

export { getHitAreaGlobalPoints } from '@/canvas/model/hit-test';

// ---- align and distribute

/** An element, or the elements of one group, which move as one. */
export type AlignEntry<T extends CanvasElement = CanvasElement> = T | readonly T[];

export interface AlignTarget {
  /** World coordinates of the entry's new top-left corner; an axis that doesn't move is missing. */
  worldTargetX?: number;
  worldTargetY?: number;
}

export interface AlignOptions<T extends CanvasElement = CanvasElement> {
  alignType: string;
  entries: readonly AlignEntry<T>[];
  /** The box around all entries when absent. */
  targetBounds?: RectangleLike;
  getBounds?: (entry: AlignEntry<T>) => RectangleLike;
  withShiftKey?: boolean;
  isFrameSelectMode?: boolean;
}

const partsOf = <T extends CanvasElement>(entry: AlignEntry<T>) => [entry].flat() as T[];
const firstOf = (entry: AlignEntry) => partsOf(entry)[0];

/** Where each entry goes, by group tag for groups and by id for elements. */
export function getAlignTargets<T extends CanvasElement>({
  alignType,
  entries,
  targetBounds,
  getBounds = getWorldBox,
  withShiftKey = false,
  isFrameSelectMode = false,
}: AlignOptions<T>): Map<string, AlignTarget> {
  const targets = new Map<string, AlignTarget>();
  if (!entries.length) return targets;
  const boxes = entries.map(entry => ({ entry, box: getBounds(entry) }));
  const target = new Rectangle().copyFrom(targetBounds ?? enclose(boxes.map(({ box }) => box)));
  const set = (entry: AlignEntry, value: AlignTarget) =>
    targets.set(Array.isArray(entry) ? firstOf(entry).groupTag : firstOf(entry).id, value);

  if (alignType === ALIGN_TYPE.HORIZONTAL_DISTRIBUTE || alignType === ALIGN_TYPE.VERTICAL_DISTRIBUTE) {
    if (entries.length < 3) return targets;
    const isHorizontal = alignType === ALIGN_TYPE.HORIZONTAL_DISTRIBUTE;
    const [start, size] = isHorizontal ? (['x', 'width'] as const) : (['y', 'height'] as const);
    const occupied = boxes.reduce((sum, { box }) => sum + box[size], 0);
    const gap = (target[size] - occupied) / (entries.length - 1);
    let at = target[start];
    for (const { entry, box } of [...boxes].sort((one, other) => one.box[start] - other.box[start])) {
      set(entry, isHorizontal ? { worldTargetX: at } : { worldTargetY: at });
      at += box[size] + gap;
    }
    return targets;
  }

  let center = target.center;
  if (alignType === ALIGN_TYPE.ALIGN_CENTER && entries.length > 1) {
    const lowest = boxes.reduce((one, other) =>
      firstOf(other.entry).zOrder < firstOf(one.entry).zOrder ? other : one,
    );
    const { box } = withShiftKey && !isFrameSelectMode ? boxes[boxes.length - 1] : lowest;
    center = { x: box.x + box.width / 2, y: box.y + box.height / 2 };
  }
  for (const { entry, box } of boxes) {
    const centered = { worldTargetX: center.x - box.width / 2, worldTargetY: center.y - box.height / 2 };
    switch (alignType) {
      case ALIGN_TYPE.LEFT:
        set(entry, { worldTargetX: target.left });
        break;
      case ALIGN_TYPE.RIGHT:
        set(entry, { worldTargetX: target.right - box.width });
        break;
      case ALIGN_TYPE.TOP:
        set(entry, { worldTargetY: target.top });
        break;
      case ALIGN_TYPE.BOTTOM:
        set(entry, { worldTargetY: target.bottom - box.height });
        break;
      case ALIGN_TYPE.VERTICAL_CENTER:
        set(entry, { worldTargetX: centered.worldTargetX });
        break;
      case ALIGN_TYPE.HORIZONTAL_CENTER:
        set(entry, { worldTargetY: centered.worldTargetY });
        break;
      case ALIGN_TYPE.ALIGN_CENTER:
        set(entry, centered);
        break;
    }
  }
  return targets;
}

function enclose([first, ...others]: readonly RectangleLike[]): Rectangle {
  const box = new Rectangle().copyFrom(first);
  for (const other of others) box.enlarge(other);
  return box;
}

function getWorldBox(entry: AlignEntry): Rectangle {
  return enclose(partsOf(entry).map(element => element.getBounds()));
}

// ---- path text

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
  const interpolated = optimizePathInterpolation ? ownPath().convertToLines().toString() : '';
  if (interpolated) return interpolated;
  const points = source.getRealPoints?.(reference);
  if (!points) return ownPath().convertToLines().toString();
  return pointsToPathString(points, 1, element.isClosePath, 0, 0, fractionPrecision);
}

// ---- pixels

/** The drawing surface behind a bitmap, or a new one that holds its image. */
export function getSourceSurface(
  source: CanvasImageSource | null | undefined,
): { canvas: HTMLCanvasElement; ctx: CanvasRenderingContext2D } | undefined {
  if (!source) return undefined;
  let canvas: HTMLCanvasElement;
  if (source instanceof HTMLCanvasElement) canvas = source;
  else {
    const { naturalWidth, naturalHeight, width, height } = source as HTMLImageElement;
    canvas = document.createElement('canvas');
    canvas.width = naturalWidth || width;
    canvas.height = naturalHeight || height;
    canvas.getContext('2d')?.drawImage(source, 0, 0);
  }
  const ctx = canvas.getContext('2d');
  return ctx ? { canvas, ctx } : undefined;
}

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
