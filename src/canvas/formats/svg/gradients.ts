/*
 * Turns gradient records into SVG gradient nodes whose coordinates are fractions of the element's
 * box, from 0 to 1. The position of the gradient is expressed as a chain of transforms, of which
 * SVG applies the rightmost to the points first. A caller's transform therefore stands leftmost
 * and acts last, and the record's own matrix acts first.
 */
import type { RectangleLike } from '@/geometry/rectangle';
import { GradientType } from '../../enums';
import type { GradientRecord } from '../../model/record';
import { toStopNode } from '../../model/svg-paint-values';
import type { SvgNode } from '../../model/svg-hooks';

const matrixPart = ({ matrix }: GradientRecord) => (matrix ? `matrix(${matrix.join()})` : '');
/**
 * With no part left this gives undefined, so the serializer leaves the attribute out.
 */
const joinParts = (parts: (string | undefined)[]) => parts.filter(Boolean).join(' ') || undefined;

/**
 * Sorting works in place, so a copy is sorted and the record keeps its order.
 */
const writeStops = ({ stops }: GradientRecord) =>
  [...stops].sort((one, other) => one.offset - other.offset).map(toStopNode);

/** The definition of a gradient that spans the element's box. */
export function writeGradient(gradient: GradientRecord, id: string, box: RectangleLike, transform?: string): SvgNode {
  return gradient.type === GradientType.RADIAL
    ? writeRadialGradient(gradient, id, box, transform)
    : writeLinearGradient(gradient, id, transform);
}

function writeLinearGradient(gradient: GradientRecord, id: string, transform?: string): SvgNode {
  const { angle = 0, length = 1, cx = 0.5, cy = 0.5 } = gradient;
  // Turns about the gradient's centre; without the two moves it would turn about the box's corner.
  const turn = angle ? `translate(${cx},${cy}) rotate(${angle}) translate(${-cx},${-cy})` : '';
  return {
    tag: 'linearGradient',
    attrs: {
      id,
      x1: cx - length / 2,
      y1: cy,
      x2: cx + length / 2,
      y2: cy,
      gradientTransform: joinParts([transform, turn, matrixPart(gradient)]),
    },
    children: writeStops(gradient),
  };
}

function writeRadialGradient(gradient: GradientRecord, id: string, box: RectangleLike, transform?: string): SvgNode {
  const { angle = 0, cx = 0.5, cy = 0.5, r = 0.5, ry = 0.5, fx = cx, fy = cy, fr = 0 } = gradient;
  // A box without width or height has no shape to bring the gradient into.
  const longest = Math.max(box.width, box.height);
  // The longer side counts as 1, so a box of 40 by 20 gives w 1 and h 0.5. Turning in these
  // proportions keeps the ellipse from being skewed by the box.
  const w = box.width && box.height ? box.width / longest : 1;
  const h = box.width && box.height ? box.height / longest : 1;
  return {
    tag: 'radialGradient',
    attrs: {
      id,
      cx: 0.5,
      cy: 0.5,
      r: 0.5,
      fx: fx === cx ? undefined : fx,
      fy: fy === cy ? undefined : fy,
      fr: fr || undefined,
      gradientTransform: joinParts([
        transform,
        `scale(${1 / w},${1 / h})`,
        `translate(${cx * w},${cy * h})`,
        `rotate(${angle})`,
        `scale(${r / 0.5},${ry / 0.5})`,
        `translate(${-0.5 * w},${-0.5 * h})`,
        `scale(${w},${h})`,
        matrixPart(gradient),
      ]),
    },
    children: writeStops(gradient),
  };
}
