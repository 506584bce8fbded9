import { Bounds } from '@/geometry/bounds';
import { Matrix, type MatrixLike } from '@/geometry/matrix';
import type { PointLike } from '@/geometry/point';
import type { Rectangle, RectangleLike } from '@/geometry/rectangle';
import { addRectToBounds } from '@/geometry/points-and-rects';
import { applyWorldMatrixToElement } from '@/geometry/transforms';
import type { SceneNode } from '../scene';
import { mergeDeep } from './deep-copy';
import type { CanvasElement } from './element';
import { readStoredJSON } from './image-routines';
import { getVisualBounds } from './masks';

export interface ObjectBoundsOptions {
  /** Accepted; transforms are always up to date. */
  skipUpdate?: boolean;
  withStroke?: boolean;
  /** The bounds are given in this node's coordinates, else in the world's. */
  relativeObj?: SceneNode | null;
}

/** The box around elements; empty when none of them has an extent. */
export function calcObjsBounds(
  displays: Iterable<CanvasElement>,
  { withStroke = false, relativeObj }: ObjectBoundsOptions = {},
): Bounds {
  const bounds = new Bounds();
  const toRelative = relativeObj && Matrix.from(relativeObj.worldTransform).invert();
  for (const display of displays) {
    if (display.destroyed) continue;
    const box = withStroke ? display.getStrokeBounds() : getVisualBounds(display);
    if (box.width || box.height) addRectToBounds(bounds, box, toRelative);
  }
  return bounds;
}

interface ElementCanvas {
  viewport: SceneNode;
  getViewportDisplayObjects(query?: unknown): CanvasElement[];
}

export interface GroupRectOptions {
  query?: string | string[];
  /** Lower rectangles grow to this height. */
  minSize?: number;
  offset?: Partial<PointLike>;
  /** One rectangle for each group instead of each element. */
  useGroupBounds?: boolean;
}

/** The boxes of a canvas's groups, strokes included, in the viewport's coordinates. */
export function getDisplayGroupRects(
  canvas: ElementCanvas,
  { query = 'all', minSize = 2, offset, useGroupBounds = true }: GroupRectOptions = {},
): Rectangle[] {
  const groups = new Map<unknown, CanvasElement[]>();
  for (const display of canvas.getViewportDisplayObjects(query)) {
    const key = useGroupBounds ? display.groupTag : display;
    const group = groups.get(key);
    if (group) group.push(display);
    else groups.set(key, [display]);
  }
  return [...groups.values()].map(group => {
    const rect = calcObjsBounds(group, { withStroke: true, relativeObj: canvas.viewport }).getRectangle();
    rect.x += offset?.x ?? 0;
    rect.y += offset?.y ?? 0;
    if (rect.height < minSize) {
      rect.y -= (minSize - rect.height) / 2;
      rect.height = minSize;
    }
    return rect;
  });
}

// ---- anchors

const ANCHOR_FRACTIONS: Record<string, number> = { left: 0, center: 0.5, right: 1, top: 0, bottom: 1 };

/** The place in a box that an anchor such as "center-bottom" names, as fractions of its size. */
export function parseAnchor(anchor = 'left-top'): PointLike {
  const [horizontal, vertical] = anchor.split('-');
  const fraction = (word: string, words: string[]) => (words.includes(word) ? ANCHOR_FRACTIONS[word] : 0);
  return {
    x: fraction(horizontal, ['left', 'center', 'right']),
    y: fraction(vertical, ['top', 'center', 'bottom']),
  };
}

function getAnchorPoint(displays: Iterable<CanvasElement>, anchor?: string | PointLike | null): PointLike {
  if (typeof anchor !== 'string') return anchor ?? { x: 0, y: 0 };
  const { x, y, width, height } = calcObjsBounds(displays, { withStroke: true }).getRectangle();
  const fraction = parseAnchor(anchor);
  return { x: x + width * fraction.x, y: y + height * fraction.y };
}

export interface AnchorAlignment {
  rect: RectangleLike;
  targetRect: RectangleLike;
  anchor?: string;
  targetAnchor?: string;
  /** Holds the letters of the axes that move. */
  alignDirection?: string;
}

/** How far a rectangle has to move so that its anchor lies on the target's. */
export function getAlignOffset({
  rect,
  targetRect,
  anchor = 'left-top',
  targetAnchor = anchor,
  alignDirection = 'xy',
}: AnchorAlignment): PointLike {
  const from = parseAnchor(anchor);
  const to = parseAnchor(targetAnchor);
  const x = targetRect.x + targetRect.width * to.x - rect.x - rect.width * from.x;
  const y = targetRect.y + targetRect.height * to.y - rect.y - rect.height * from.y;
  return { x: alignDirection.includes('x') ? x : 0, y: alignDirection.includes('y') ? y : 0 };
}

// ---- scaling and mirroring sets of elements

interface TransformHooks {
  transformUpdate?(): void;
  transformCommit?(type?: string): void;
}

function transformDisplays<T extends CanvasElement>(displays: readonly T[], matrix: MatrixLike): readonly T[] {
  for (const display of displays) {
    applyWorldMatrixToElement(display, matrix);
    const hooks = display as TransformHooks;
    hooks.transformUpdate?.();
    hooks.transformCommit?.('scale');
  }
  return displays;
}

export interface ScaleDisplaysOptions {
  scale?: PointLike;
  anchor?: string | PointLike;
  scaleStroke?: boolean;
}

export function scaleDisplays<T extends CanvasElement>(
  displays: readonly T[],
  { scale, anchor = 'left-top', scaleStroke = false }: ScaleDisplaysOptions = {},
): readonly T[] {
  if (!scale) return displays;
  const { x, y } = getAnchorPoint(displays, anchor);
  transformDisplays(displays, new Matrix().translate(-x, -y).scale(scale.x, scale.y).translate(x, y));
  if (!scaleStroke) return displays;
  for (const display of displays) {
    const width = (display.displayStyle?.stroke?.width ?? 0) * Math.min(scale.x, scale.y);
    if (!Number.isFinite(width) || width <= 0) continue;
    display.parseJSON({ stroke: { width } });
    display.redrawStroke();
  }
  return displays;
}

export function flipDisplays<T extends CanvasElement>(
  displays: readonly T[],
  { flipX = false, flipY = false } = {},
): readonly T[] {
  const { x, y } = getAnchorPoint(displays, 'center-center');
  const flip = new Matrix()
    .translate(-x, -y)
    .scale(flipX ? -1 : 1, flipY ? -1 : 1)
    .translate(x, y);
  return transformDisplays(displays, flip);
}

// ---- shots

interface ShootingCanvas<Shot> extends ElementCanvas {
  getSpecifiedDisplaysShotById(options: any): Promise<Shot>;
}

/** A picture of the elements that a query selects, their strokes included. */
export async function qCanvasShotObject<Shot>(
  canvas: ShootingCanvas<Shot>,
  query: string | string[] = 'all',
  options: Record<string, unknown> & { noDebugOpts?: boolean } = {},
): Promise<Shot> {
  const displayIds = canvas.getViewportDisplayObjects(query).map(({ id }) => id);
  const used = mergeDeep({ displayIds, padding: 0, withStroke: true }, options);
  if (!options.noDebugOpts) mergeDeep(used, readStoredJSON<object>('EXPORT_PRINT_IMG_SHOT_OPTS') ?? {});
  console.log('[ ExportPrintImg ] usedShotOpts:', used);
  return canvas.getSpecifiedDisplaysShotById(used);
}
