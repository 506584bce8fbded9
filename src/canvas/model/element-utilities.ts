import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import { Bounds } from '../geometry/bounds';
import type { MatrixLike } from '../geometry/matrix';
import { PathData } from '../geometry/path-data';
import { pointsToPathString } from '../geometry/path-operations';
import type { PointLike } from '../geometry/point';
import { segmentsIntersect } from '../geometry/polylines';
import type { Rectangle } from '../geometry/rectangle';
import type { SceneNode, SpriteNode } from '../scene';
import type { CanvasElement } from './element';
import { getMatrixWithin } from './element-transform';
import { getMaskedContentRect } from './masks';

export { CLOSED_STROKE_TOLERANCE, isClosedContour } from '../geometry/closed';
export { deepCopy } from './deep-copy';
export * from './images';

// ---- bounds

/** The upright box around all elements, in the container's coordinates or the world's. */
export function getGroupBounds(elements: SceneNode | Iterable<SceneNode>, container?: SceneNode | null): Rectangle {
  const bounds = new Bounds();
  for (const element of Symbol.iterator in elements ? elements : [elements]) {
    if (element.destroyed) continue;
    const parts = element.isSprite || !element.children.length ? [element] : element.children;
    for (const part of parts) {
      const box = part.getLocalBounds();
      if (parts.length === 1 || box.width || box.height) bounds.addRectangle(box, getMatrixWithin(part, container));
    }
  }
  return bounds.getRectangle();
}

/** World vector that brings the group's top-left corner to a point of the container; a missing coordinate stays. */
export function getOffsetToPlaceGroup(
  container: SceneNode,
  elements: Iterable<SceneNode>,
  { x, y }: { x?: number; y?: number },
): PointLike {
  const corner = getGroupBounds(elements);
  const local = container.toLocal(corner);
  const target = container.toGlobal({ x: x ?? local.x, y: y ?? local.y });
  return { x: target.x - corner.x, y: target.y - corner.y };
}

/** Where the group's bottom-right corner lies in the world once it has a new size; the top-left one stays. */
export function getCornerForNewSize(
  container: SceneNode,
  elements: Iterable<SceneNode>,
  width?: number | null,
  height?: number | null,
  keepRatio = false,
): PointLike | undefined {
  const hasWidth = typeof width === 'number';
  if (!hasWidth && typeof height !== 'number') return undefined;
  const box = getGroupBounds(elements, container);
  let newWidth = width ?? box.width;
  let newHeight = height ?? box.height;
  if (keepRatio && box.width && box.height) {
    if (hasWidth) newHeight = (newWidth * box.height) / box.width;
    else newWidth = (newHeight * box.width) / box.height;
  }
  return container.toGlobal({ x: box.x + newWidth, y: box.y + newHeight });
}

/** What is seen of the element: of a masked picture only the part under its mask. */
export function getVisualBounds(element: SceneNode, container?: SceneNode | null): Rectangle {
  if (element.isSprite && element.mask) return getMaskedContentRect(element as SpriteNode, container);
  return container ? getGroupBounds(element, container) : element.getBounds();
}

export function anyLocksRatio(elements: Iterable<SceneNode>): boolean {
  return [...elements].some(element => element.lockRatio);
}

// ---- selection

/** A drag this thin is meant as a click: only the topmost element counts. */
const THIN_DRAG = 5;

export function pickByThinDrag<T extends SceneNode>(start: PointLike, end: PointLike, hit: readonly T[]): T[] {
  const isThin = Math.abs(end.x - start.x) < THIN_DRAG || Math.abs(end.y - start.y) < THIN_DRAG;
  if (!isThin || hit.length < 2) return [...hit];
  return [hit.reduce((top, element) => (element.zOrder > top.zOrder ? element : top))];
}

export type Segment = readonly [PointLike, PointLike];

export function anySegmentsIntersect(ones: readonly Segment[], others: readonly Segment[]): boolean {
  return ones.some(([a, b]) => others.some(([c, d]) => segmentsIntersect(a, b, c, d)));
}

// ---- trees and lists

/** Destroys a node, and the containers above it that held nothing else. */
export function destroyAndPrune(node: SceneNode): void {
  let top = node;
  while (top.parent && top.parent.children.length === 1) top = top.parent;
  top.destroy({ children: true });
}

/** Depth first. With a test, the nodes that pass it; else the leaves, a text or a picture counting as one. */
export function collectLeaves<T extends SceneNode>(root: SceneNode, test?: (node: SceneNode) => boolean): T[] {
  const found: SceneNode[] = [];
  const visit = (node: SceneNode) => {
    if (test?.(node)) found.push(node);
    else if (node.type === DISPLAY_TYPE.TEXT || node.type === DISPLAY_TYPE.BITMAP || !node.children.length) {
      if (!test) found.push(node);
    } else node.children.forEach(visit);
  };
  visit(root);
  return found as T[];
}

const NO_ELEMENTS = ['GRID', 'BACKDROP', 'SELECTOR'];

/** The elements that a container shows, outermost first. */
export function getInteractiveElements<T extends SceneNode>(container: SceneNode): T[] {
  return container.children
    .filter(child => !NO_ELEMENTS.includes(child.name ?? ''))
    .flatMap(child => collectLeaves<T>(child, node => node.interactive));
}

const isValid = (element: CanvasElement) => element.isVaild?.() ?? true;

export function splitValid<T extends CanvasElement>(elements: readonly T[]) {
  return {
    validDisplays: elements.filter(isValid),
    invalidDisplays: elements.filter(element => !isValid(element)),
  };
}

export function dropInvalid<T extends CanvasElement>(elements: readonly T[]) {
  const { validDisplays, invalidDisplays } = splitValid(elements);
  const invalidData = invalidDisplays.map(({ id }) => ({ id }));
  for (const element of invalidDisplays) element.destroy();
  return { validDisplays, invalidData };
}

export function filterByType<T extends { type: string }>(
  elements: readonly T[],
  { include = [], exclude = [] }: { include?: readonly string[]; exclude?: readonly string[] } = {},
): T[] {
  return elements.filter(({ type }) => (!include.length || include.includes(type)) && !exclude.includes(type));
}

// ---- paths

/** The element's path in the coordinates of another node; empty when it has none. */
export function getPathTextRelativeTo(
  element: CanvasElement,
  relativeTo?: SceneNode | null,
  fractionPrecision?: number,
): string {
  const path = element.toPathData({ unArc: false });
  if (!path.commands.length) return '';
  return path.transform(getMatrixWithin(element, relativeTo), { fractionPrecision }).toString();
}

/** The element's points as straight lines. */
export function getPointsPathText(
  element: { getRealPoints(container?: SceneNode | null): PointLike[][] },
  container?: SceneNode | null,
  { close, dx, dy, precision }: { close?: boolean; dx?: number; dy?: number; precision?: number } = {},
): string {
  return pointsToPathString(element.getRealPoints(container), 1, close, dx, dy, precision);
}

export interface PathRecord {
  data: PathData;
  matrix?: MatrixLike;
}

/** One path for each glyph of a text, one for any other element. */
export function getPathRecords(element: CanvasElement, relativeTo?: SceneNode | null): PathRecord[] {
  const parts = element.type === DISPLAY_TYPE.TEXT ? (element.children as CanvasElement[]) : [element];
  return parts.map(part => ({
    data: part.toPathData(),
    ...(relativeTo && { matrix: getMatrixWithin(part, relativeTo) }),
  }));
}

export function getPathTexts(element: CanvasElement, relativeTo?: SceneNode | null): string[] {
  return getPathRecords(element, relativeTo).map(({ data, matrix }) => data.transform(matrix).toString());
}

export interface ContourRecord extends PathRecord {
  fillRule?: string;
  strokePath?: PathData;
  originDisplay?: CanvasElement;
}

/** Every contour as a path of its own that remembers where it comes from. */
export function splitContours(paths: Iterable<ContourRecord>): ContourRecord[] {
  return [...paths].flatMap(path => [...path.data.iterateContoursAsPathData()].map(data => ({ ...path, data })));
}
