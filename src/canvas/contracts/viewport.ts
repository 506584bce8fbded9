/*
 * Option types for setting up a viewport and for asking which of its elements are interactive; no
 * values stand here, so defaults have to come from whoever reads the options.
 */
import type { PointLike } from '@/geometry/point';
import type { RectangleLike } from '@/geometry/rectangle';
import type { SceneInteraction } from '../scene';
import type { SceneElement } from './element';

export type { BoundsLike } from '@/geometry/points-and-rects';

/**
 * Each side is required here; `worldPadding` loosens that with `Partial`.
 */
export interface Sides {
  top: number;
  right: number;
  bottom: number;
  left: number;
}

/**
 * Just the screen size is required. The index signature admits further keys with `unknown` values,
 * so a misspelt option name still compiles.
 */
export interface ViewportOptions {
  screenWidth: number;
  screenHeight: number;
  worldWidth?: number;
  worldHeight?: number;
  /**
   * May name a single side, so a reader has to fill in the other three.
   */
  worldPadding?: Partial<Sides>;
  interaction?: SceneInteraction | null;
  disableOnContextMenu?: boolean;
  divWheel?: HTMLElement | null;
  view?: HTMLElement | null;
  passiveWheel?: boolean;
  stopPropagation?: boolean;
  minScale?: number;
  maxScale?: number;
  fitOffsetRatio?: number;
  focusOffsetRatio?: number;
  align?: string;
  offsetX?: number;
  offsetY?: number;
  offsetRight?: number;
  offsetBottom?: number;
  isRezieAlign?: boolean;
  backgroundColor?: number;
  backgroundAlpha?: number;
  outlineNative?: boolean;
  outlineWidth?: number;
  outlineColor?: number;
  outlineAlpha?: number;
  [key: string]: unknown;
}

/**
 * Every key may be left out, so `{}` is a valid query.
 */
export interface InteractiveElementOptions {
  scope?: string | SceneElement[];
  ids?: string[];
  excludeIds?: string[];
  /** Only what may be hit at this point of the viewport, or close by. */
  near?: PointLike;
  excludeOutSide?: boolean;
  outSideRange?: RectangleLike;
  outSideTolerance?: number;
  excludeHidden?: boolean;
  excludeLock?: boolean;
  excludeNoVisiblePainted?: boolean;
}
