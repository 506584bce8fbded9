import type { Matrix } from '@/geometry/matrix';
import type { PointLike } from '@/geometry/point';
import type { Rectangle } from '@/geometry/rectangle';
import type { CanvasElement } from '../model/element';
import type { HitArea, ScenePointerEvent } from '../scene';

/** Any element on a canvas, with the members that only some kinds have. */
export interface SceneElement extends CanvasElement {
  /** The element follows a change that is going on, or one that has ended. */
  transformUpdate?(): void;
  transformCommit?(type?: string): void;
  /** Kinds that are drawn anew while they are scaled: the answer gives them back the form that they have now. */
  holdForm?(): () => void;
  /** Measured instead of the element's own transform and bounds. */
  getTransformerBounds?(): { transform: Matrix; localBounds: Rectangle };
  /** False keeps the element out of the smart guides' targets. */
  snapAble?: boolean;
  /** Hover on and off. */
  highlightBound?(event?: unknown): void;
  reset?(): void;
  /** The given area, or one of at least `minSize` around the local bounds. */
  addHitArea?(hitArea?: HitArea | null, minSize?: number): void;
  isFill?: boolean;
  isCompoundPath?: boolean;
  text?: string;
  /** After a change of a text: keeps it on the point that its alignment holds. */
  applyTextAnchorFixup?(): void;
  /** Kinds that a drawing tool makes. */
  start?(point: PointLike, event?: ScenePointerEvent): void;
  update?(point: PointLike, event?: ScenePointerEvent): void;
  end?(point: PointLike, event?: ScenePointerEvent): void;
  done?(): void;
  editing?: boolean;
}

export interface GroupEntry {
  groupName: string;
  groupTag: string;
  visible: boolean;
  enableTransform: boolean;
  zOrder?: number;
}
export type GroupMap = Record<string, GroupEntry>;
