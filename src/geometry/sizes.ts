/*
 * Computes sizes and offsets for fitting, limiting and aligning boxes. The sizing functions build
 * on fitSizeTo: clampSize calls it for a limit that is broken, fitSizeWithLimits fits first and
 * clamps after, and getFitSize picks the arguments by name. The aligning functions stand apart and
 * only subtract lengths. Arguments are left unchanged.
 */
import type { PointLike } from './point';

export interface Size {
  width: number;
  height: number;
}

export interface FitTarget {
  width?: number | null;
  height?: number | null;
  /** "contain" by default; any other value covers. */
  fitMode?: string;
}

export interface SizeLimits {
  minWidth?: number | null;
  minHeight?: number | null;
  maxWidth?: number | null;
  maxHeight?: number | null;
}

/**
 * NaN and the infinities count as not given, just like null.
 */
function isNumber(value: unknown): value is number {
  return typeof value === 'number' && Number.isFinite(value);
}

/** Scales a size to the target, keeping its proportions. */
export function fitSizeTo(size: Size, { width, height, fitMode = 'contain' }: FitTarget): Size {
  const { width: sw, height: sh } = size;
  // With one side given, the other follows the proportions: 100 × 50 to height 10 gives 20 × 10. A
  // source side of zero has none to follow, so the size stays as it is.
  if (!isNumber(width)) {
    if (!isNumber(height)) return { width: sw, height: sh };
    return sh ? { width: (sw / sh) * height, height } : { width: sw, height: 0 };
  }
  if (!isNumber(height)) return sw ? { width, height: (sh / sw) * width } : { width: 0, height: sh };
  // A side without length sets no limit when the other one has one.
  const byWidth = sw ? width / sw : undefined;
  const byHeight = sh ? height / sh : undefined;
  // For 100 × 50 and a target of 20 × 20 the factors are 0.2 and 0.4: contain takes the smaller
  // and gives 20 × 10, cover the larger and gives 40 × 20.
  const factor =
    fitMode === 'contain' ? Math.min(byWidth ?? Infinity, byHeight ?? Infinity) : Math.max(byWidth ?? 0, byHeight ?? 0);
  // Infinity remains when a size without any length is to be contained.
  return Number.isFinite(factor) ? { width: sw * factor, height: sh * factor } : { width: sw, height: sh };
}

/**
 * The maximum is applied last and wins where the proportions can't meet both: 100 × 10 with
 * minHeight 20 and maxWidth 150 grows to 200 × 20, then shrinks to 150 × 15.
 */
export function clampSize(size: Size, limits: SizeLimits): Size {
  let { minWidth, minHeight, maxWidth, maxHeight } = limits;
  if (isNumber(minWidth) && isNumber(maxWidth) && minWidth > maxWidth) [minWidth, maxWidth] = [maxWidth, minWidth];
  if (isNumber(minHeight) && isNumber(maxHeight) && minHeight > maxHeight) {
    [minHeight, maxHeight] = [maxHeight, minHeight];
  }
  let result: Size = { width: size.width, height: size.height };
  // One short side is enough to scale both; covering the minimums takes the larger factor, so
  // neither side stays short.
  if ((isNumber(minWidth) && result.width < minWidth) || (isNumber(minHeight) && result.height < minHeight)) {
    result = fitSizeTo(result, { width: minWidth, height: minHeight, fitMode: 'cover' });
  }
  if ((isNumber(maxWidth) && result.width > maxWidth) || (isNumber(maxHeight) && result.height > maxHeight)) {
    result = fitSizeTo(result, { width: maxWidth, height: maxHeight });
  }
  return result;
}

export function fitSizeWithLimits(size: Size, options: FitTarget & SizeLimits): Size {
  const fitted =
    isNumber(options.width) || isNumber(options.height)
      ? fitSizeTo(size, options)
      : { width: size.width, height: size.height };
  const { minWidth, minHeight, maxWidth, maxHeight } = options;
  return [minWidth, minHeight, maxWidth, maxHeight].some(isNumber) ? clampSize(fitted, options) : fitted;
}

/**
 * The contain factor, rounded up to a whole number: 100 × 100 for 250 × 250 gives 3. Both sides of
 * the size must be above zero, or the division yields NaN.
 */
export function integerFitScale(size: Size, target: Size): number {
  const fitted = fitSizeTo(size, { width: target.width, height: target.height });
  // A measured size is a little off: what fits exactly must not take the next factor.
  return Math.ceil(Math.min(fitted.width / size.width, fitted.height / size.height) - 1e-6);
}

export interface FitSizeOptions {
  sourceSize: Size;
  targetSize: Size;
  fitType: 'fill' | 'fit' | 'fitWidth' | 'fitHeight' | (string & {});
}

export function getFitSize({ sourceSize, targetSize, fitType }: FitSizeOptions): Size {
  const { width, height } = targetSize;
  switch (fitType) {
    case 'fill':
      return { width, height };
    case 'fit':
      return fitSizeWithLimits(sourceSize, { width, height, fitMode: 'contain' });
    // Only the width is passed on, so the height follows the proportions and may exceed the
    // target's.
    case 'fitWidth':
      return fitSizeWithLimits(sourceSize, { width, fitMode: 'cover' });
    case 'fitHeight':
      return fitSizeWithLimits(sourceSize, { height, fitMode: 'cover' });
    default:
      return { width: 0, height: 0 };
  }
}

export interface AlignOffsetOptions {
  sourceSize: Size;
  targetSize: Size;
  align: 'center' | 'top' | 'bottom' | 'left' | 'right' | (string & {});
}

/**
 * Offsets are source minus target, positive where the source is larger: 300 × 200 over 100 × 100
 * centres at 100, 50. The named sides move one axis and leave the other at 0.
 */
export function getAlignOffset({ sourceSize, targetSize, align }: AlignOffsetOptions) {
  const dx = sourceSize.width - targetSize.width;
  const dy = sourceSize.height - targetSize.height;
  switch (align) {
    case 'center':
      return { offsetX: dx / 2, offsetY: dy / 2 };
    case 'bottom':
      return { offsetX: 0, offsetY: dy };
    case 'right':
      return { offsetX: dx, offsetY: 0 };
    default:
      return { offsetX: 0, offsetY: 0 };
  }
}

/**
 * An inner length of 40 in an outer one of 100 starts at 60 for right, 30 for center and 0
 * otherwise; a longer inner one gives a negative offset.
 */
export function alignOffset(mode: string, outer: number, inner: number): number {
  if (mode === 'right') return outer - inner;
  return mode === 'center' ? (outer - inner) / 2 : 0;
}

export interface BoxPlacement extends Size {
  alignMode: 'center' | 'leftTop' | 'rightTop' | 'leftBottom' | 'rightBottom' | (string & {});
  point: PointLike;
}

/** Top-left corner of a box whose named corner (or centre) lies on the point. */
export function placeBoxAtPoint({ width, height, alignMode, point: { x, y } }: BoxPlacement): PointLike {
  switch (alignMode) {
    case 'center':
      return { x: x - width / 2, y: y - height / 2 };
    case 'rightTop':
      return { x: x - width, y };
    case 'leftBottom':
      return { x, y: y - height };
    case 'rightBottom':
      return { x: x - width, y: y - height };
    default:
      return { x, y };
  }
}
