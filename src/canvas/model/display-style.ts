import { isEqual } from 'lodash-es';
import { PaintType } from '../enums';
import { deepCopy, mergeDeep } from './deep-copy';
import type { DisplayStyle, GradientRecord, GradientStop, PaintRecord, StrokeRecord } from './record';

/** Strokes are given in points and drawn in millimetres. */
export const POINT_TO_MM = 25.4 / 72;

const STYLE_KEYS = ['fill', 'stroke', 'refId', '_setStyleMode'] as const;

export function clonePickDisplayStyle(
  style: DisplayStyle | null | undefined,
  keys: readonly (keyof DisplayStyle)[] = STYLE_KEYS,
): DisplayStyle {
  const picked: Record<string, unknown> = {};
  for (const key of keys) if (style && key in style) picked[key] = deepCopy(style[key]);
  return picked;
}

/** A gradient without stops has nothing to show: the paint falls back on its colour. */
export function normalizePaint<T extends PaintRecord>(paint: T): T {
  if (paint.paintType === PaintType.GRADIENT && !paint.gradient?.stops?.length) paint.paintType = PaintType.COLOR;
  paint.color ??= 0;
  paint.alpha ??= 1;
  return paint;
}

const isSoundStop = (stop: GradientStop | null | undefined) =>
  !!stop && [stop.color, stop.alpha, stop.offset].every(Number.isFinite);

/** A new paint: the one that it comes from may still be looked at elsewhere. */
function mergePaint<T extends PaintRecord>(current: T | undefined, update: T): T {
  const paint = { ...current, ...update };
  if (update.gradient) {
    const { stops } = update.gradient;
    const gradient = mergeDeep(deepCopy(current?.gradient ?? {}) as GradientRecord, update.gradient);
    paint.gradient = Array.isArray(stops) ? { ...gradient, stops: stops.filter(isSoundStop).map(deepCopy) } : gradient;
  }
  return normalizePaint(paint);
}

/** The style after an update; the current one itself when the update says nothing about it. */
export function mergeDisplayStyle(current: DisplayStyle | undefined, style: DisplayStyle): DisplayStyle | undefined {
  if (!style.fill && !style.stroke && !style.refId) return current;
  const replaces = style._setStyleMode === 'replace';
  const merged: DisplayStyle = replaces ? {} : { ...current };
  if (style.fill) merged.fill = mergePaint(merged.fill, style.fill);
  if (style.stroke) merged.stroke = mergePaint(merged.stroke, style.stroke);
  if ('refId' in style) merged.refId = style.refId;
  if ('_setStyleMode' in style) merged._setStyleMode = style._setStyleMode;
  // A style that was changed is no longer the preset it came from.
  if (current?.refId && !style.refId) {
    if (isEqual({ ...merged, refId: current.refId }, current)) merged.refId = current.refId;
    else delete merged.refId;
  }
  return merged;
}

export function isPaintVisible(paint: PaintRecord | null | undefined): boolean {
  if (!paint?.visible) return false;
  const stops = paint.paintType === PaintType.GRADIENT ? paint.gradient?.stops : undefined;
  return stops ? stops.some(stop => stop.alpha > 0) : (paint.alpha ?? 1) > 0;
}

export function isGradientPaint(paint: PaintRecord | null | undefined): boolean {
  return paint?.paintType === PaintType.GRADIENT;
}

/** Whether a visible gradient with stops has to be painted as a texture. */
export function showsGradient(paint: PaintRecord | null | undefined): boolean {
  return isGradientPaint(paint) && !!paint!.visible && !!paint!.gradient?.stops?.length;
}

const STROKE_FORM = ['visible', 'width', 'cap', 'join', 'miterLimit', 'alignment', 'alpha', 'paintType'] as const;

/** Whether new stroke values ask for another shape of the stroke; a colour never does. */
export function changesStrokeForm(current: StrokeRecord | undefined, update: StrokeRecord): boolean {
  return STROKE_FORM.some(key => {
    if (!(key in update)) return false;
    if (key === 'alpha') return current?.alpha === 0 && (update.alpha ?? 1) > 0;
    return update[key] !== current?.[key];
  });
}
