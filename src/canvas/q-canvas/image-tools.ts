import type { PointLike } from '@/geometry/point';
import type { BitmapOutline, VectorOutline } from '@/workers/clients/outline';
import type { ElementRecord, SceneElement } from '../contracts';
import type { SceneNode } from '../scene';
import type { ElementQuery } from './display-layer';
import type { QCanvas } from './q-canvas';

// ---- loading

export interface PlaceOptions {
  query?: ElementQuery;
  width?: number;
  height?: number;
  fitSize?: { width?: number; height?: number };
  /** Shrinks what is larger than the work area, and enlarges nothing. */
  fitToViewPort?: boolean;
  fitViewportRatio?: number;
  offsetX?: number | string;
  offsetY?: number | string;
  alignMode?: string;
  /** Gives the offsets once the elements have their size. */
  findPlace?(canvas: QCanvas, elements: readonly SceneElement[]): Pick<PlaceOptions, 'offsetX' | 'offsetY'>;
  /** What has room in the work area lies within it, wherever the place is. */
  staysInside?: boolean;
  needRecord?: boolean;
}

export interface LoadOptions extends PlaceOptions {
  beforePlace?(found: { lossFonts?: unknown }): Promise<void>;
  displayJSON?: ElementRecord;
  resourceOrigin?: string;
  ignoreUpdateZOrder?: boolean;
}

/** Turns a file into a tree of elements; `result` is null when that failed. */
export type ResourceLoader = (resource: {
  source: unknown;
  parseColor?: boolean;
  [option: string]: unknown;
}) => Promise<{ result: SceneNode | null; lossFonts?: unknown }>;

// ---- outlines

export interface OutlineRequest {
  query?: ElementQuery;
  dataSource?: string[];
  /** Millimetres. */
  offset: number;
  join?: string;
  cap?: string;
  keepInner?: boolean;
  dir?: ('inner' | 'external')[];
  miter_limit?: number;
  pathOrigin?: SceneElement[];
  toSaveResult?: boolean;
}

/** What an outline is made from, in the form that the polygon worker takes. */
export interface OutlineInfo {
  bitmapData?: BitmapOutline & { pathPointsList: PointLike[][] };
  vectorData?: VectorOutline & { openPathPointsList: PointLike[][]; closePathPointsList: PointLike[][] };
}
