import { nanoid } from 'nanoid';
import type { PointLike } from '@/geometry/point';
import type { GradientType, PaintType } from '../enums';

/** The records, each followed by the mask that lies within it: that is an element, too. */
export const withMasks = <Record extends object>(records: readonly Record[]): Record[] =>
  records.flatMap(record => {
    const { mask } = record as { mask?: Record | null };
    return mask ? [record, mask] : [record];
  });

/** As another element, which knows what it was copied from; so does its mask. */
export const copyOfRecord = (record: ElementRecord): ElementRecord => ({
  ...record,
  id: nanoid(),
  sourceId: record.id ?? record.sourceId,
  ...(record.mask && { mask: copyOfRecord(record.mask as ElementRecord) }),
});

export interface GradientStop {
  /** 0xRRGGBB */
  color: number;
  alpha: number;
  /** From 0 to 1. */
  offset: number;
}

/** Geometry relative to the painted box; angles in degrees. */
export interface GradientRecord {
  /** Linear when missing. */
  type?: GradientType;
  stops: GradientStop[];
  angle?: number;
  length?: number;
  cx?: number;
  cy?: number;
  r?: number;
  ry?: number;
  fx?: number;
  fy?: number;
  fr?: number;
  matrix?: number[];
}

export interface PaintRecord {
  paintType?: PaintType;
  visible?: boolean;
  color?: number;
  alpha?: number;
  gradient?: GradientRecord;
}

export interface StrokeRecord extends PaintRecord {
  /** Points, a 72nd of an inch. */
  width?: number;
  cap?: 'butt' | 'round' | 'square';
  join?: 'miter' | 'round' | 'bevel';
  miterLimit?: number;
  /** 0 inside the outline, 0.5 on it, 1 outside. */
  alignment?: number;
}

export interface DisplayStyle {
  fill?: PaintRecord;
  stroke?: StrokeRecord;
  /** The preset that the style was taken from. */
  refId?: string;
  /** "replace" takes the place of the whole style. */
  _setStyleMode?: string;
}

/**
 * The stored form of an element, whole or in part: what project files, the clipboard, undo records and the cloud hold.
 * Each kind adds fields of its own. Lengths are millimetres, `angle` is in degrees, `skew` in radians.
 */
export interface ElementRecord extends DisplayStyle {
  id?: string;
  name?: string | null;
  type?: string;
  x?: number;
  y?: number;
  angle?: number;
  scale?: PointLike;
  skew?: PointLike;
  pivot?: PointLike;
  localSkew?: PointLike;
  offsetX?: number;
  offsetY?: number;
  lockRatio?: boolean;
  isClosePath?: boolean;
  zOrder?: number;
  sourceId?: string;
  groupTag?: string;
  layerTag?: string;
  layerColor?: string;
  visible?: boolean;
  originColor?: string;
  enableTransform?: boolean;
  visibleState?: boolean;
  lockState?: boolean;
  resourceOrigin?: string;
  customData?: Record<string, unknown>;
  width?: number;
  height?: number;
  [field: string]: any;
}
