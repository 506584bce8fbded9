/*
 * Lists the settings a transformer can be given, at creation or in a later update. Every one is
 * optional, and TransformerFrame keeps its present value for a plain setting that is undefined.
 */
import type { BoundsLike, SceneElement } from '../../contracts';
import type { SceneNode, SourcePointerEvent } from '../../scene';
import type { HandleStyle } from './handle-table';
import type { TransformerHandle } from './transformer-handle';

export interface TransformerOptions {
  group?: SceneElement[];
  boundingBoxes?: string;
  boxRotationEnabled?: boolean;
  boxRotationTolerance?: number;
  boxScalingEnabled?: boolean;
  boxScalingTolerance?: number;
  centeredScaling?: boolean;
  cursors?: Record<string, string>;
  lockAspectRatio?: boolean;
  rotationSnaps?: number[];
  rotationSnapTolerance?: number;
  skewRadius?: number;
  skewSnaps?: number[];
  skewSnapTolerance?: number;
  rotateEnabled?: boolean;
  scaleEnabled?: boolean;
  skewEnabled?: boolean;
  /**
   * When this is off, the frame also draws without the fill that takes the pointer inside the
   * boxes.
   */
  translateEnabled?: boolean;
  transientGroupTilt?: boolean;
  movableArea?: BoundsLike | null;
  wireframeStyle?: { color?: number; thickness?: number };
  /** The node whose pointer moves are followed during a drag. */
  stage?: SceneNode | null;
  handleConstructor?: typeof TransformerHandle;
  defaultHandleMode?: string;
  /**
   * Keyed by mode name. TransformerFrame takes this up only together with defaultHandleMode, and
   * leaving it out then empties the modes.
   */
  handleModes?: Record<string, { handleStyle?: Partial<HandleStyle> }>;
  onPointerDown?: (event: SourcePointerEvent) => void;
  onPointerUp?: (event: SourcePointerEvent) => void;
  showRotatorLine?: boolean;
  handleEnabled?: boolean;
  wireframeEnabled?: boolean;
  outWireframeEnabled?: boolean;
}
