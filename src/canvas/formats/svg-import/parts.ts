import { Bounds } from '@/geometry/bounds';
import { isClosedContour } from '@/geometry/closed';
import { dashPolyline } from '@/geometry/dashes';
import { linesWithin } from '@/geometry/lines-within';
import type { Matrix } from '@/geometry/matrix';
import { PathData } from '@/geometry/path-data';
import type { Rectangle } from '@/geometry/rectangle';
import { NO_PAINT, readSvgPaints, type SvgPaints } from '../../model/svg-import';
import { areaOf, boxOf, combineAreas, rectangleArea } from './areas';
import type { Clip, ClipReading } from './clip';
import { strokeArea } from './clips';
import { nearOf } from './near';
import { flattenOutline, outlineOf } from './outlines';

/** A part of a shape that becomes an element of its own, in the shape's units. */
export interface ShapePart {
  dPath: string;
  fillRule?: string;
  paints: SvgPaints;
}

const HAIR = 1e-3;

/** The part of a clip that hides something of a box; nothing when all of it is seen. */
export function clipOver(box: Rectangle, clip: Clip, reading: ClipReading): Clip | undefined {
  const { hair } = clip;
  const near = clip.around(box);
  if (near.covers(box, hair)) return undefined;
  if (!near.reaches(box, hair)) return near;
  const [width, height] = [box.width - 2 * hair, box.height - 2 * hair].map(size => Math.max(hair, size));
  const whole = rectangleArea({ x: box.x + hair, y: box.y + hair, width, height });
  if (near.runsWithin(whole)) return near;
  const path = nearOf(near.path, whole);
  if (!reading.affords(whole, path)) return near;
  return combineAreas(whole, path, 'DIFFERENCE').commandCount ? near : undefined;
}

/** Dashes and gaps in the shape's units. */
function dashesOf(element: SVGGraphicsElement, style: CSSStyleDeclaration) {
  const dashArray =
    style.strokeDasharray === 'none' ? [] : style.strokeDasharray.split(/[\s,]+/).map(Number.parseFloat);
  const { pathLength, getTotalLength } = element as SVGGeometryElement;
  const given = dashArray.length && pathLength?.baseVal;
  const unit = given ? getTotalLength.call(element) / given : 1;
  return {
    dashArray: dashArray.map(length => length * unit),
    dashOffset: (Number.parseFloat(style.strokeDashoffset) || 0) * unit,
  };
}

export const isDashed = (style: CSSStyleDeclaration) => /[1-9]/.test(style.strokeDasharray);

/** Where a closed line begins within a dash, that dash goes round the corner. */
function joinEnds(line: readonly number[], dashes: number[][]): number[][] {
  const [first, last] = [dashes[0], dashes.at(-1)];
  const meet = (one: readonly number[], other: readonly number[]) => one[0] === other[0] && one[1] === other[1];
  if (!first || !last || first === last || !isClosedContour(line)) return dashes;
  if (!meet(first, line) || !meet(last.slice(-2), line.slice(-2))) return dashes;
  return [[...last, ...first.slice(2)], ...dashes.slice(1, -1)];
}

/** Each line as its dashes, as long as the drawing may have more. */
function dashLines(
  lines: readonly number[][],
  element: SVGGraphicsElement,
  style: CSSStyleDeclaration,
  reading: ClipReading,
): number[][] {
  const pattern = dashesOf(element, style);
  const dashed = lines.flatMap(line => {
    if (reading.dashesLeft <= 0) return [line];
    const dashes = joinEnds(line, dashPolyline(line, pattern));
    reading.dashesLeft -= dashes.length;
    return dashes;
  });
  if (reading.dashesLeft <= 0) reading.omit('effect');
  return dashed;
}

/** Those of which something may be seen. Away from a small clip there may be thousands, which are much work. */
function linesNear(area: PathData, lines: number[][], { strokeWidth, strokeMiterlimit }: CSSStyleDeclaration) {
  const box = boxOf(area).pad((Number.parseFloat(strokeWidth) * Math.max(2, Number.parseFloat(strokeMiterlimit))) / 2);
  return lines.filter(line => {
    const { minX, minY, maxX, maxY } = new Bounds().addPoints(line);
    return maxX >= box.left && minX <= box.right && maxY >= box.top && minY <= box.bottom;
  });
}

const toPath = (lines: readonly number[][]) =>
  new PathData().addString(lines.map(line => `M${line.join(' ')}`).join(''));

interface Cut {
  paints: SvgPaints;
  clip: Clip | undefined;
  reading: ClipReading;
  /** From the shape's units to those of the drawing. */
  matrix: Matrix;
  /** Millimetres for each unit of the drawing. */
  scale: number;
  /** Lines are seen in a form that no line of the canvas has. */
  linesAsAreas: boolean;
  /** Where the line lies over the area, only the line is seen. */
  isSeeThrough: boolean;
}

/**
 * The area and the lines of a shape apart, for one whose lines are dashed or that is seen through clips: no line may run
 * where a clip ends.
 */
export function partsOfShape(element: SVGGraphicsElement, style: CSSStyleDeclaration, cut: Cut): ShapePart[] {
  const outline = outlineOf(element, style);
  const { matrix, paints, reading, linesAsAreas } = cut;
  if (!outline || !matrix.determinant) return [];
  const size = cut.scale * Math.sqrt(Math.abs(matrix.determinant));
  const hasFill = paints.fill.kind !== 'none';
  const hasLine = paints.stroke.kind !== 'none';
  const hasDashes = hasLine && isDashed(style);

  const reach = cut.clip && linesAsAreas && hasLine ? strokeArea(outline, style) : outline;
  let seen = cut.clip && nearOf(cut.clip.path.clone().transform(matrix.clone().invert()), reach);
  let { isSeeThrough } = cut;
  if ((seen || isSeeThrough) && !reading.affords(outline, ...(seen ? [seen] : []))) {
    reading.omit(seen ? 'clip' : 'effect');
    seen = undefined;
    isSeeThrough = false;
  }
  const within = (area: PathData) => (seen ? combineAreas(area, seen, 'INTERSECT') : area);

  const parts: ShapePart[] = [];
  const add = (
    path: PathData,
    kind: keyof SvgPaints,
    { as = kind, fillRule }: { as?: keyof SvgPaints; fillRule?: string } = {},
  ) => {
    const dPath = path.toString();
    if (!dPath) return;
    // Gradients are stored by the box of what they paint.
    const own = paints[kind].kind === 'gradient' ? readSvgPaints(element, style, boxOf(path)) : paints;
    parts.push({ dPath, fillRule, paints: { fill: NO_PAINT, stroke: NO_PAINT, [as]: own[kind] } });
  };
  /** `band` is the area that the line covers, if it has to be left out of the fill. */
  const addFill = (band?: PathData) => {
    if (!hasFill) return;
    if (band) add(within(combineAreas(areaOf(outline, style.fillRule), band, 'DIFFERENCE')), 'fill');
    else if (seen) add(within(areaOf(outline, style.fillRule)), 'fill');
    else add(outline, 'fill', { fillRule: style.fillRule });
  };

  let lines = hasDashes || (hasLine && !linesAsAreas) ? flattenOutline(outline, size) : [];
  if (hasDashes) lines = dashLines(lines, element, style, reading);
  if (seen) lines = linesNear(seen, lines, style);

  if (hasLine && linesAsAreas) {
    const stroke = strokeArea(hasDashes ? toPath(lines) : outline, style);
    const band = seen || isSeeThrough ? areaOf(stroke, 'nonzero') : stroke;
    addFill(isSeeThrough ? band : undefined);
    add(within(band), 'stroke', { as: 'fill' });
    return parts;
  }
  addFill();
  if (!hasLine) return parts;
  const spend = (edges: number) => reading.spend(edges);
  const found = seen ? linesWithin(lines, flattenOutline(seen, size), { tolerance: HAIR / size, spend }) : lines;
  if (!found) reading.omit('clip');
  add(toPath(found ?? lines), 'stroke');
  return parts;
}
