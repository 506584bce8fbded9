import type { PointLike } from '@/geometry/point';
import type { RectangleLike } from '@/geometry/rectangle';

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
