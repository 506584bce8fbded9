import { DEFAULT_RULER_CONFIG } from '@/canvas/defaults';
import { getHitAreaEnabled } from '@/platform/settings';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';

// ---- the handle that bends texts

export const DEFAULT_TEXT_CURVE_HANDLE_SIZE = 14;
export const TEXT_CURVE_HANDLE_NAME = 'textCurve';

/** What rulers and panels cover, and half the handle. */
export function getAutoAdjustViewPadding(): { top: number; left: number; right: number; bottom: number } {
  const half = DEFAULT_TEXT_CURVE_HANDLE_SIZE / 2;
  const ruler = DEFAULT_RULER_CONFIG.size + half;
  return { top: ruler, left: ruler, right: 160 + half, bottom: 25 + half };
}

// ---- imports

export const DEFAULT_IMPORT_DISPLAY_X = 'center';
export const DEFAULT_IMPORT_DISPLAY_Y = 30;
export const DEFAULT_HIT_AREA_ENABLED = getHitAreaEnabled();

// ---- groups of element types

export const BasicShapeTypes: readonly string[] = [
  DISPLAY_TYPE.LINE,
  DISPLAY_TYPE.RECT,
  DISPLAY_TYPE.CIRCLE,
  DISPLAY_TYPE.POLYGON,
];
export const VectorTypes: readonly string[] = [...BasicShapeTypes, DISPLAY_TYPE.PATH, DISPLAY_TYPE.PEN];
export const VectorLikeTypes: readonly string[] = [...VectorTypes, DISPLAY_TYPE.TEXT];

export const PROJECT_STATUS = {
  DEFAULT: 'default',
  SAVED: 'saved',
  CANCEL: 'cancel',
  EDITED: 'edited',
  SAVING: 'saving',
  OPEN_ERROR: 'openError',
} as const;
export type PROJECT_STATUS = (typeof PROJECT_STATUS)[keyof typeof PROJECT_STATUS];

export enum BACKGROUND_CONTEXT {
  SHOW = 0,
  HIDE = 1,
}

export const SkiaJoinType = {
  Bevel: 'bevel',
  Round: 'round',
  Miter: 'miter',
} as const;
export type SkiaJoinType = (typeof SkiaJoinType)[keyof typeof SkiaJoinType];

export const outlineGenerateType = {
  inner: 'inner',
  external: 'external',
} as const;
export type outlineGenerateType = (typeof outlineGenerateType)[keyof typeof outlineGenerateType];
