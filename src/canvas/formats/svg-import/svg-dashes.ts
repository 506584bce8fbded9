import { isClosedContour } from '@/geometry/closed';
import { dashPolyline } from '@/geometry/dashes';
import type { ClipReading } from './clip';

export const isDashed = (style: CSSStyleDeclaration) => /[1-9]/.test(style.strokeDasharray);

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

/** Where a closed line begins within a dash, that dash goes round the corner. */
function joinEnds(line: readonly number[], dashes: number[][]): number[][] {
  const [first, last] = [dashes[0], dashes.at(-1)];
  const meet = (one: readonly number[], other: readonly number[]) => one[0] === other[0] && one[1] === other[1];
  if (!first || !last || first === last || !isClosedContour(line)) return dashes;
  if (!meet(first, line) || !meet(last.slice(-2), line.slice(-2))) return dashes;
  return [[...last, ...first.slice(2)], ...dashes.slice(1, -1)];
}

/** Each line as its dashes, as long as the drawing may have more. */
export function dashLines(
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
