import type { RectangleLike } from '@/geometry/rectangle';
import type { ElementRecord, SceneElement } from '../contracts';
import type { SceneNode } from '../scene';
import type { ElementQuery } from './display-layer';
import type { QCanvas } from './q-canvas';

/**
 * Operations that lie above the canvas: loading files, masks and image tools, outlines. They are mixed into `QCanvas`
 * where they are built; the canvas itself calls a few of them, and does without where they are missing.
 */
export interface ImageTools extends ColourSeparation, BitmapMasks, ImageProcessing, OutlineMaking {}

// ---- loading

export interface PlaceOptions {
  query?: ElementQuery;
  width?: number;
  height?: number;
  fitSize?: { width?: number; height?: number };
  fitToViewPort?: boolean;
  fitViewportRatio?: number;
  offsetX?: number | string;
  offsetY?: number | string;
  alignMode?: string;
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

interface ColourSeparation {
  separateQSprite?(id: string, mode: string, layers: { colors: string[]; names: string[] }, options?: unknown): unknown;
}

// ---- masks

export interface BitmapMaskEditing {
  type: 'create' | 'update';
  bitmap: SceneElement;
  mask: SceneElement;
  /** Nothing else can be selected meanwhile. */
  selectionTargets: SceneElement[];
  [member: string]: unknown;
}

interface BitmapMasks {
  bitmapMaskEditing?: BitmapMaskEditing | null;
  initEventForMask?(): void;
  /** The kind of edit that runs, else "can-build", "can-modify" or "". */
  getBitmapMaskState?(): string;
  buildMask?(vector: SceneElement, bitmap: SceneElement): SceneElement;
  releaseMask?(bitmap: SceneElement, needRecord?: boolean, keepTags?: boolean): SceneElement[];
  startMaskEditMode?(
    bitmap: SceneElement,
    mask: SceneElement,
    type: 'create' | 'update',
    options?: { willRecord?: boolean; helperRecord?: unknown },
  ): void;
  endMaskEditMode?(needRecord?: boolean, autoSelected?: boolean): void;
  endEditMaskAction?(): void;
  selectedBuildAndStartEditMaskAction?(): void;
  selectedStartEditMaskAction?(): void;
  selectedReleaseMaskAction?(): void;
  onSelectedDoubleClick?(bitmap: SceneElement): void;
}

// ---- pixel tools and tracing, on the tool canvas

interface ImageProcessing {
  processImageNew?(
    toolCanvas: QCanvas,
    isBackground?: boolean,
    center?: boolean,
    mountMode?: 'stage' | 'viewport',
  ): Promise<void>;
  updateImageProcessTool?(tool: string, options?: Record<string, unknown>): void;
  updateImageProcessRadio?(ratio: string): void;
  updateCropperSize?(width?: number, height?: number): void;
  updateCropperlockRadio?(lock: boolean): void;
  saveImageProcessNew?(toolCanvas: QCanvas, needRecord?: boolean, autoSelected?: boolean): unknown;
  closeImageProcess?(display?: SceneElement, options?: { resetViewportPos?: boolean }): void;
  closeImageProcessNew?(toolCanvas: QCanvas): unknown;
  confirmImageProcessTool?(): void;
  cancelImageProcessTool?(): void;
  confirmSelectImageArea?(): [[number, number], [number, number]] | undefined;
  cancelSelectImageArea?(): void;
  prepareSelectedForToolCanvas?(
    toolCanvas: QCanvas,
  ): Promise<{ bitmapJSON: ElementRecord; displaysBounds: RectangleLike }>;
  setImageTracingMode?(center?: boolean): void;
  getTracingDisplayImageData?(): ImageData;
  addPathToContainer?(path: string, layerColor: string, color: string): unknown;
  clearTracingPath?(): void;
  confirmImageTracing?(): SceneElement[];
  saveImageTracing?(): { id: string; originColor: string }[];
  closeImageTracing?(kept?: SceneElement[]): void;
}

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
  bitmapData?: {
    bitmapShot: { width: number; canvas: { width: number } };
    pathPointsList: unknown[];
    extendPoints?: unknown;
  };
  vectorData?: { openPathPointsList: unknown[]; closePathPointsList: unknown[]; shapeExtendPoints?: unknown };
}

interface OutlineMaking {
  generateOutline?(request: OutlineRequest): Promise<{ outlinePath: string[]; hasBitmap: boolean; hasVector: boolean }>;
  getOutlinePath?(request: OutlineRequest): Promise<{ outlinePath: string[] }>;
  drawOutline?(paths: string | string[]): void;
  confirmOutline?(): void;
  clearOutline?(options?: { destroy?: boolean; retainSaveMap?: boolean }): void;
  getSelectedOutlineEleInfo?(offset: number): Promise<OutlineInfo | null>;
  getAllOutlineEleInfo?(offset: number): Promise<OutlineInfo | null>;
  getSpecifiedOutlineEleInfo?(offset: number, ids: string[]): Promise<OutlineInfo | null>;
}
