import { Matrix } from '@/geometry/matrix';
import { PathData } from '@/geometry/path-data';
import { getSvgLength } from '../../model/shapes/svg-lengths';
import { parseLengthOrPercent, queryReference, readSvgPaints, type SvgPaint } from '../../model/svg-import';
import { areaOf, combineAreas, rectangleArea } from './areas';
import type { Clip, ClipReading } from './clip';
import { outlineOf, ownMatrix } from './outlines';

/** What is seen of an element through the clip around it and its own ones. */
export function clipOf(
  element: SVGGraphicsElement,
  style: CSSStyleDeclaration,
  matrix: Matrix,
  outer: Clip | undefined,
  reading: ClipReading,
): Clip | undefined {
  let clip = outer;
  const add = (paint: string, read: (source: Element, matrix: Matrix) => PathData | undefined) => {
    if (!paint || paint === 'none') return;
    const source = queryReference(element, paint);
    // A reference to nothing clips nothing.
    if (!source) return paint.startsWith('url') ? undefined : reading.omit('clip');
    const units = source.getAttribute('clipPathUnits') ?? source.getAttribute('maskContentUnits');
    const path = read(source, units === 'objectBoundingBox' ? matrix.clone().append(boxMatrix(element)) : matrix);
    if (path) clip = reading.narrow(clip, path);
    else reading.omit('clip');
  };
  add(style.clipPath, (source, inner) => readClipPath(source, reading)?.transform(inner));
  // Beside its outline, a stroke of our own is drawn with a mask; the element itself says where it lies.
  if (!element.hasAttribute('data-stroke-alignment'))
    add(style.mask || style.maskImage, (source, inner) => {
      const path = reading.areaOnce(source, () => readMask(source, reading));
      const region = reading.narrow(undefined, maskRegion(source, element, matrix));
      return path && reading.narrow(region, path.transform(inner)).path;
    });
  return clip;
}

/** The frame of a picture, or of a drawing within the drawing. `matrix` leads from the units that it is given in. */
export function frameOf(element: Element, style: CSSStyleDeclaration, matrix: Matrix): PathData | undefined {
  if (style.overflow === 'visible' || style.overflow === 'auto') return undefined;
  const [x, y, width, height] = ['x', 'y', 'width', 'height'].map(name => getSvgLength(element, name));
  return width && height ? rectangleArea({ x, y, width, height }).transform(matrix) : undefined;
}

function boxMatrix(element: SVGGraphicsElement): Matrix {
  const { x, y, width, height } = element.getBBox();
  return new Matrix(width, 0, 0, height, x, y);
}

const isHidden = ({ display, visibility }: CSSStyleDeclaration) => display === 'none' || visibility !== 'visible';

/** Nobody sees them. */
const SILENT = new Set(['title', 'desc', 'defs', 'style']);

/** The area of a clip path, or of a group or shape in it; nothing when that can't be said. */
function clipArea(element: Element, outer: Matrix, reading: ClipReading): PathData | undefined {
  const style = getComputedStyle(element);
  const matrix = outer.clone().append(ownMatrix(style));
  let area: PathData | undefined;
  if (element.localName === 'g' || element.localName === 'clipPath')
    area = joinParts(element.children, matrix, reading);
  else if (isHidden(style)) return new PathData();
  else {
    const outline = outlineOf(element, style) ?? (SILENT.has(element.localName) ? new PathData() : undefined);
    if (!outline || !reading.affords(outline)) return undefined;
    area = areaOf(outline.transform(matrix), style.clipRule);
  }
  if (!area || !style.clipPath || style.clipPath === 'none') return area;
  // What clips may be clipped itself.
  const source = queryReference(element, style.clipPath);
  if (!source) return style.clipPath.startsWith('url') ? area : undefined;
  if (source.getAttribute('clipPathUnits') === 'objectBoundingBox') return undefined;
  const own = readClipPath(source, reading)?.transform(matrix);
  return own && reading.affords(area, own) ? combineAreas(area, own, 'INTERSECT') : undefined;
}

/** What any of the parts covers. Nothing when one isn't known: then nobody can say what is hidden. */
function joinParts(parts: HTMLCollection, matrix: Matrix, reading: ClipReading): PathData | undefined {
  const all = new PathData();
  let count = 0;
  for (const part of parts) {
    const area = clipArea(part, matrix, reading);
    if (!area) return undefined;
    if (!area.commandCount) continue;
    area.forEachCommand(command => all.addCommand(command));
    count++;
  }
  if (count < 2) return all;
  // All are wound the same way round.
  return reading.affords(all) ? areaOf(all, 'nonzero') : undefined;
}

const readClipPath = (source: Element, reading: ClipReading) =>
  reading.areaOnce(source, () => clipArea(source, new Matrix(), reading));

const WHITE = 0xffffff;

/** A mask of opaque white and black shapes is a clip by another name; any other one is more than elements can show. */
function readMask(source: Element, reading: ClipReading): PathData | undefined {
  const isAlpha = getComputedStyle(source).getPropertyValue('mask-type') === 'alpha';
  let shown = new PathData();
  const add = (paint: SvgPaint, opacity: string, read: () => PathData): boolean => {
    if (paint.kind === 'none') return true;
    if (paint.kind !== 'colour' || paint.alpha !== 1 || Number(opacity) !== 1) return false;
    if (!isAlpha && paint.color !== WHITE && paint.color !== 0) return false;
    const area = read();
    if (!reading.affords(shown, area)) return false;
    shown = combineAreas(shown, area, isAlpha || paint.color === WHITE ? 'UNION' : 'DIFFERENCE');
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
    if (!reading.affords(outline)) return false;
    const { fill, stroke } = readSvgPaints(element as SVGGraphicsElement, style);
    return (
      add(fill, style.fillOpacity, () => areaOf(outline.clone().transform(matrix), style.fillRule)) &&
      add(stroke, style.strokeOpacity, () => areaOf(strokeArea(outline, style).transform(matrix), 'nonzero'))
    );
  };
  return [...source.children].every(child => visit(child, new Matrix())) ? shown : undefined;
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
