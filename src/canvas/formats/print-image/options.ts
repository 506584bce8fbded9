import type { PointLike } from '@/geometry/point';
import type { RectangleLike } from '@/geometry/rectangle';
import type { WorldArea } from './surfaces';

/** All lengths are millimetres. */
export interface PrintImageOptions extends Partial<WorldArea> {
  query?: string | string[];
  /** Laid over the options of the pictures taken. */
  objShot?: Record<string, unknown>;
  /** Holds "x" and "y" for the directions to mirror. */
  mirrorFlip?: string;
  /** Shortens blank stretches between what is printed. */
  trimSpace?: { enabled?: boolean; maxSpace?: number };
  colorBar?: {
    enabled?: boolean;
    position?: 'left' | 'right' | 'left-right';
    barWidth?: number;
    barColors?: string[];
    /** The picture grows by so much at most on each side. */
    maxExtension?: number;
    includeBlank?: boolean;
  };
  /** Rows beside an element count as printed even where the element is transparent. */
  keepBitmapBlank?: boolean;
  queryBoundsMinHeight?: number;
  alignTo?: { targetRect: RectangleLike; anchor?: string; targetAnchor?: string; alignDirection?: string };
  moveWholePositionTo?: PointLike;
  binaryImg?: { enabled?: boolean; bitmapAreaType?: 'bounds' | 'spot-W1'; excludeColorBar?: boolean };
}
