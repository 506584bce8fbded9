import { isLineFirst, isOpaque, type SvgPaints } from '../../model/svg-import';
import { fitMiterLimit } from './miter-limit';
import { outlineOf } from './outlines';
import { isUneven, type Surroundings } from './surroundings';

/** What is to be minded of a shape where its line is seen in its full width. */
export interface PrintedLook {
  /** The line is wider in one direction than in the other. */
  isStretched?: boolean;
  /** What lies below shows through area and line. */
  isSheer?: boolean;
  /** The area is drawn over the line. */
  isLineBelow?: boolean;
  /** Where the line lies over the area, only the line is seen. */
  isSeeThrough?: boolean;
  miterLimit?: number;
}

export function printedLook(
  element: SVGGraphicsElement,
  style: CSSStyleDeclaration,
  { fill, stroke }: SvgPaints,
  { opacity, matrix }: Surroundings,
): PrintedLook {
  const hasArea = fill.kind !== 'none';
  const isLineBelow = hasArea && isLineFirst(style);
  // Lines of our own are as wide as the element says, however it is stretched.
  if (element.hasAttribute('data-stroke-width')) return { isLineBelow };
  const isSheer = hasArea && opacity * Number.parseFloat(style.opacity) < 1;
  const outline =
    style.strokeLinejoin === 'miter' && element.localName === 'path' ? outlineOf(element, style) : undefined;
  return {
    isLineBelow,
    isSheer,
    isSeeThrough: isSheer && !isLineBelow && isOpaque(stroke),
    isStretched: style.vectorEffect === 'none' && isUneven(matrix),
    miterLimit: outline && fitMiterLimit(outline, Number.parseFloat(style.strokeMiterlimit)),
  };
}

/** Below a sheer line the area is seen, less than where each has the opacity for itself; and the other way round. */
export const isMixed = (look: PrintedLook, { fill }: SvgPaints, isDivided: boolean): boolean =>
  look.isLineBelow
    ? !isOpaque(fill) || Boolean(look.isSheer && isDivided)
    : Boolean(look.isSheer && !look.isSeeThrough);
