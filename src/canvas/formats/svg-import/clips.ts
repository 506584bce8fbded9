import { Matrix } from '@/geometry/matrix';
import { PathData } from '@/geometry/path-data';
import type { Rectangle } from '@/geometry/rectangle';
import { getSvgLength } from '../../model/shapes/svg-lengths';
import { parseLengthOrPercent, queryReference, readSvgPaints, type SvgPaint } from '../../model/svg-import';
import { areaOf, boxOf, combineAreas, rectangleArea } from './areas';
import { outlineOf, ownMatrix } from './outlines';

/** An area, in the drawing's units, outside which nothing of some elements is seen. */
export interface Clip {
  path: PathData;
  box: Rectangle;
}

/** The clips around an element together with its own; `omit` hears of those that can't be read. */
export function clipsOf(
  element: SVGGraphicsElement,
  style: CSSStyleDeclaration,
  matrix: Matrix,
  outer: readonly Clip[],
  omit: (kind: string) => void,
): readonly Clip[] {
  const clips = [...outer];
  const add = (paint: string, read: (source: Element, matrix: Matrix) => PathData | undefined) => {
    if (!paint || paint === 'none') return;
    const source = queryReference(element, paint);
    // A reference to nothing clips nothing.
    if (!source) return paint.startsWith('url') ? undefined : omit('clip');
    const units = source.getAttribute('clipPathUnits') ?? source.getAttribute('maskContentUnits');
    const path = read(source, units === 'objectBoundingBox' ? matrix.clone().append(boxMatrix(element)) : matrix);
    if (path) clips.push({ path, box: boxOf(path) });
    else omit('clip');
  };
  add(style.clipPath, readClipPath);
  // Beside its outline, a stroke of our own is drawn with a mask; the element itself says where it lies.
  if (!element.hasAttribute('data-stroke-alignment'))
    add(style.mask || style.maskImage, (source, inner) => {
      const path = readMask(source, inner);
      return path && combineAreas(path, maskRegion(source, element, matrix), 'INTERSECT');
    });
  return clips.length === outer.length ? outer : clips;
}

/** The frame of a picture, or of a drawing within the drawing. `matrix` leads from the units that it is given in. */
export function frameClip(element: Element, style: CSSStyleDeclaration, matrix: Matrix): Clip | undefined {
  if (style.overflow === 'visible' || style.overflow === 'auto') return undefined;
  const [x, y, width, height] = ['x', 'y', 'width', 'height'].map(name => getSvgLength(element, name));
  if (!width || !height) return undefined;
  const path = rectangleArea({ x, y, width, height }).transform(matrix);
  return { path, box: boxOf(path) };
}

function boxMatrix(element: SVGGraphicsElement): Matrix {
  const { x, y, width, height } = element.getBBox();
  return new Matrix(width, 0, 0, height, x, y);
}

const isHidden = ({ display, visibility }: CSSStyleDeclaration) => display === 'none' || visibility !== 'visible';

/** Nobody sees them. */
const SILENT = new Set(['title', 'desc', 'defs', 'style']);

/** The area of a clip path, or of a group or shape in it; nothing when that can't be said. `open` are the paths around. */
function clipArea(element: Element, outer: Matrix, open: readonly Element[]): PathData | undefined {
  const style = getComputedStyle(element);
  const matrix = outer.clone().append(ownMatrix(style));
  let area: PathData | undefined;
  if (element.localName === 'g' || element.localName === 'clipPath')
    area = joinAreas([...element.children].map(child => clipArea(child, matrix, open)));
  else if (isHidden(style)) return new PathData();
  else {
    const outline = outlineOf(element, style) ?? (SILENT.has(element.localName) ? new PathData() : undefined);
    area = outline && areaOf(outline.transform(matrix), style.clipRule);
  }
  if (!area || !style.clipPath || style.clipPath === 'none') return area;
  // What clips may be clipped itself.
  const source = queryReference(element, style.clipPath);
  if (!source) return style.clipPath.startsWith('url') ? area : undefined;
  if (open.includes(source) || source.getAttribute('clipPathUnits') === 'objectBoundingBox') return undefined;
  const own = clipArea(source, matrix, [...open, source]);
  return own && combineAreas(area, own, 'INTERSECT');
}

/** Nothing when a part isn't known: then nobody can say what is hidden. */
function joinAreas(areas: readonly (PathData | undefined)[]): PathData | undefined {
  if (areas.some(area => !area)) return undefined;
  return areas.reduce<PathData>(
    (all, next) => (all.commandCount ? combineAreas(all, next!, 'UNION') : next!),
    new PathData(),
  );
}

const readClipPath = (source: Element, outer: Matrix) => clipArea(source, outer, [source]);

const WHITE = 0xffffff;

/** A mask of opaque white and black shapes is a clip by another name; any other one is more than elements can show. */
function readMask(source: Element, outer: Matrix): PathData | undefined {
  const isAlpha = getComputedStyle(source).getPropertyValue('mask-type') === 'alpha';
  let shown = new PathData();
  const add = (paint: SvgPaint, opacity: string, read: () => PathData): boolean => {
    if (paint.kind === 'none') return true;
    if (paint.kind !== 'colour' || paint.alpha !== 1 || Number(opacity) !== 1) return false;
    if (!isAlpha && paint.color !== WHITE && paint.color !== 0) return false;
    shown = combineAreas(shown, read(), isAlpha || paint.color === WHITE ? 'UNION' : 'DIFFERENCE');
    return true;
  };
  const visit = (element: Element, around: Matrix): boolean => {
    const style = getComputedStyle(element);
    if (style.display === 'none') return true;
    if (Number(style.opacity) !== 1 || style.clipPath !== 'none' || style.filter !== 'none') return false;
    const matrix = around.clone().append(ownMatrix(style));
    if (element.localName === 'g') return [...element.children].every(child => visit(child, matrix));
    if (isHidden(style)) return true;
    const outline = outlineOf(element, style);
    if (!outline) return SILENT.has(element.localName);
    const { fill, stroke } = readSvgPaints(element as SVGGraphicsElement, style);
    return (
      add(fill, style.fillOpacity, () => areaOf(outline.clone().transform(matrix), style.fillRule)) &&
      add(stroke, style.strokeOpacity, () => areaOf(strokeArea(outline, style).transform(matrix), 'nonzero'))
    );
  };
  return [...source.children].every(child => visit(child, outer)) ? shown : undefined;
}

/** Its contours may overlap. */
export function strokeArea(outline: PathData, style: CSSStyleDeclaration): PathData {
  const { strokeLinecap: cap, strokeLinejoin: join } = style;
  const [width, miterLimit] = [style.strokeWidth, style.strokeMiterlimit].map(Number.parseFloat);
  return outline.clone().stroke({ width, cap, join, miterLimit });
}

/** A mask shows nothing outside a frame, which mostly is a little larger than the element. */
function maskRegion(source: Element, element: SVGGraphicsElement, matrix: Matrix): PathData {
  const isUserSpace = source.getAttribute('maskUnits') === 'userSpaceOnUse';
  const [x, y, width, height] = (['x', 'y', 'width', 'height'] as const).map(name => {
    const length = (source as SVGMaskElement)[name].baseVal;
    return isUserSpace ? length.value : parseLengthOrPercent(length.valueAsString);
  });
  const region = rectangleArea({ x, y, width, height });
  return region.transform(isUserSpace ? matrix : matrix.clone().append(boxMatrix(element)));
}
