import type { PointLike } from '@/geometry/point';
import type { SceneNode } from '../../scene';

/** The nine handles of the box. */
export const HANDLE_NAMES = [
  'topLeft',
  'topCenter',
  'topRight',
  'middleLeft',
  'middleCenter',
  'middleRight',
  'bottomLeft',
  'bottomCenter',
  'bottomRight',
] as const;
const ALL_HANDLE_NAMES = [...HANDLE_NAMES, 'rotator', 'skewHorizontal', 'skewVertical'] as const;
export type BoxHandleName = (typeof HANDLE_NAMES)[number];
export type HandleName = (typeof ALL_HANDLE_NAMES)[number];

/** Which side of the box a handle pulls. */
export const HANDLE_DIRECTIONS: Record<BoxHandleName, PointLike> = {
  topLeft: { x: -1, y: -1 },
  topCenter: { x: 0, y: -1 },
  topRight: { x: 1, y: -1 },
  middleLeft: { x: -1, y: 0 },
  middleCenter: { x: 0, y: 0 },
  middleRight: { x: 1, y: 0 },
  bottomLeft: { x: -1, y: 1 },
  bottomCenter: { x: 0, y: 1 },
  bottomRight: { x: 1, y: 1 },
};

export const HANDLE_CURSORS: Record<HandleName, string> = {
  topLeft: 'nw-resize',
  topCenter: 'n-resize',
  topRight: 'ne-resize',
  middleLeft: 'w-resize',
  middleCenter: 'move',
  middleRight: 'e-resize',
  bottomLeft: 'sw-resize',
  bottomCenter: 's-resize',
  bottomRight: 'se-resize',
  rotator: 'move',
  skewHorizontal: 'pointer',
  skewVertical: 'pointer',
};

export const ROTATION_ZONES = [
  'boxRotateTopLeft',
  'boxRotateTopRight',
  'boxRotateBottomLeft',
  'boxRotateBottomRight',
] as const;

/** The square around a corner without the quarter that lies inside the frame, one for each rotation zone. */
export const BOX_ROTATION_ZONE_SHAPES: readonly (readonly (readonly [number, number])[])[] = [
  [
    [0, 0],
    [0, 1],
    [-1, 1],
    [-1, -1],
    [1, -1],
    [1, 0],
  ],
  [
    [0, 0],
    [-1, 0],
    [-1, -1],
    [1, -1],
    [1, 1],
    [0, 1],
  ],
  [
    [0, 0],
    [1, 0],
    [1, 1],
    [-1, 1],
    [-1, -1],
    [0, -1],
  ],
  [
    [0, 0],
    [0, -1],
    [1, -1],
    [1, 1],
    [-1, 1],
    [-1, 0],
  ],
];

export interface ShapeAttributes {
  /** A ready node shown as the handle. */
  component?: SceneNode & { isActive?: boolean };
  cursor?: string;
  /** The handle takes presses but never drags. */
  stopEvent?: boolean;
  /** The key of a state value that switches the component's `isActive`. */
  bindAttrKey?: string;
}

export interface HandleStyle {
  color: number;
  outlineColor: number;
  outlineThickness: number;
  radius: number;
  shape: string;
  shapeAttrs?: Partial<Record<string, ShapeAttributes>>;
  hitAreaPadding?: number;
  /** Distance of the rotator from the top edge. */
  rotatorDistance?: number;
  /** Below this width or height of the frame only `keepHandles` stay visible. */
  minSize?: number;
  keepHandles?: string[];
}

export const DEFAULT_HANDLE_STYLE: HandleStyle = {
  color: 0xffffff,
  outlineColor: 0,
  outlineThickness: 1,
  radius: 8,
  shape: 'tooth',
};

export const DEFAULT_WIREFRAME_STYLE = { color: 0, thickness: 2 };

const quarter = Math.PI / 4;

export const FRAME_DEFAULTS = {
  boxScalingTolerance: 4,
  boxRotationTolerance: 16,
  rotationSnaps: [
    quarter,
    2 * quarter,
    3 * quarter,
    4 * quarter,
    0,
    -quarter,
    -2 * quarter,
    -3 * quarter,
    -4 * quarter,
  ],
  rotationSnapTolerance: Math.PI / 90,
  skewRadius: 64,
  skewSnaps: [quarter, -quarter],
  skewSnapTolerance: Math.PI / 90,
  /** With the Shift key held. */
  rotationStep: Math.PI / 12,
};
