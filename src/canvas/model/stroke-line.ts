import type { LineStyle } from '../scene';
import { POINT_TO_MM } from './display-style';
import type { CanvasElement } from './element';
import type { GradientTexture } from './gradient';

/** Shows that the pointer is over an element whose own line is its stroke; transparent until then. */
export const HOVER_LINE: LineStyle = {
  visible: true,
  color: 0xffffff,
  alpha: 1,
  width: 1,
  native: true,
  alignment: 0.5,
  cap: 'butt',
  join: 'miter',
  miterLimit: 10,
  tint: 0,
  tintAlpha: 0,
};

/** Strokes beside the outline need a mask. A line without area has no side: its stroke lies on it in any case. */
export function hasStrokeMask(display: object, alignment: number | undefined): boolean {
  return (alignment === 0 || alignment === 1) && !(display as { isNoArea?: boolean }).isNoArea;
}

/** Gives a stroke display's line the true width and form of the stroke. */
export function styleStrokeLine(line: LineStyle, display: CanvasElement, gradient?: GradientTexture): void {
  const { width = 1, alignment = 0.5, cap, join, miterLimit } = display.displayStyle?.stroke ?? {};
  line.native = false;
  // The mask cuts one half away.
  line.width = width * POINT_TO_MM * (hasStrokeMask(display, alignment) ? 2 : 1);
  line.alignment = alignment === 0 || alignment === 1 ? 0.5 : alignment;
  if (cap) line.cap = cap;
  if (join) line.join = join;
  if (miterLimit !== undefined) line.miterLimit = miterLimit;
  line.texture = gradient?.texture ?? null;
  line.matrix = gradient?.matrix.clone().invert() ?? null;
}
