/*
 * Holds an editable copy of the selection's fill or stroke and turns what is done to it into
 * partial changes. The copy is taken once from the object style store; later changes of the
 * selection don't flow into it. The handlers build a delta and give it to `send`, which merges it
 * into the copy and hands it to `updateStyle`; `updateVisible` alone touches just the copy.
 * `draggingThumbIndex` names the stop that colour, drag and removal act on, so handlers that
 * change the number or order of stops must move it along with the list.
 */
import { cloneDeep, mergeWith } from 'lodash-es';
import { computed, ref } from 'vue';
import { GradientType, PaintType } from '@/canvas/enums';
import type { GradientRecord, GradientStop, StrokeRecord } from '@/canvas/model/record';
import { gtmGradientSwitch, gtmGradientTypeChange } from '@/platform/analytics/editor-events';
import { createDefaultGradientStops, resolveColorAttrs, toColorHexNum, toColorHexStr } from '@/project/colours';
import { useObjectStyleStore } from '@/project/stores/object-style-store';
import { isValidStop, nearestStop, reverseStops, stopAt } from './gradient-stops';

export type PaintKind = 'fill' | 'stroke';
export interface StyleOptions {
  /** Shows the change without a step in the history. */
  isPreview?: boolean;
  extraAttrs?: StrokeRecord;
}
/** What isn't named stays, also within a gradient. */
export type PaintChange = Omit<StrokeRecord, 'gradient'> & { gradient?: Partial<GradientRecord> };
export type UpdateStyle = (delta: PaintChange, options?: StyleOptions) => void;
export interface ColourChange {
  color?: string;
  alpha?: number;
  visible?: boolean;
}

export interface PaintStyle {
  visible: boolean;
  paintType: PaintType;
  color: number | string;
  alpha: number;
  gradient: GradientRecord & { type: GradientType; angle: number };
}

/** What the selection has in common. A gradient with fewer than two stops opens as a plain colour. */
function createStyle(kind: PaintKind): PaintStyle {
  // Reads the store once and returns plain values, so the result is a snapshot and not a live
  // view.
  const { selectedStyle: style } = useObjectStyleStore();
  const isFill = kind === 'fill';
  const colour = isFill ? style.fillColor : style.lineColor;
  const paintType = (isFill ? style.fillPaintType : style.strokePaintType).value;
  // Cloned because the handlers merge changes into this gradient, and without a copy they would
  // write into the store's own object.
  const known = cloneDeep((isFill ? style.fillGradient : style.strokeGradient).value);
  // Checked just for a gradient paint: with one valid stop it counts as broken, and both type and
  // stops fall back to defaults. Under a plain colour the stored gradient is kept whatever its
  // stops.
  const isBroken = paintType === PaintType.GRADIENT && (known?.stops ?? []).filter(isValidStop).length < 2;
  const gradient = isBroken ? null : known;
  return {
    visible: (isFill ? style.fillVisible : style.strokeVisible).value ?? true,
    paintType: (isBroken ? null : paintType) ?? PaintType.COLOR,
    color: colour.value ?? 0,
    alpha: colour.alpha ?? 1,
    gradient: {
      ...gradient,
      type: gradient?.type ?? GradientType.LINEAR,
      angle: gradient?.angle ?? 0,
      stops: gradient?.stops ?? createDefaultGradientStops(),
    },
  };
}

/** One paint that is being edited. It starts from the selection's and then goes its own way. */
export function useFillStrokeStyle(kind: PaintKind, updateStyle: UpdateStyle) {
  const style = ref(createStyle(kind));
  // Decides how a colour change is read, as a plain colour or as that of a stop. Kept beside the
  // style's own `paintType`, so a change of type must set both.
  const fillType = ref<PaintType>(style.value.paintType);
  const draggingThumbIndex = ref(0);
  const stops = computed(() => style.value.gradient.stops);
  if (fillType.value === PaintType.GRADIENT) gtmGradientSwitch('gradient');

  const color = computed(() => {
    if (fillType.value === PaintType.COLOR)
      return { value: toColorHexStr(style.value.color), alpha: style.value.alpha };
    // The index may point past the list, for instance when it is empty; then there is no colour,
    // and the alpha is 1.
    const stop = stops.value[draggingThumbIndex.value];
    return { value: stop ? toColorHexStr(stop.color) : '', alpha: stop?.alpha ?? 1 };
  });

  // The copy is made before merging, because the merge puts the delta's own lists into the local
  // style and the receiver would otherwise share them. Objects merge by key, so `{ gradient: {
  // angle: 45 } }` keeps type and stops. Lists merged by position would go wrong: taking one of
  // three stops away would leave the old third in place.
  function send(delta: PaintChange, options?: StyleOptions): void {
    const copy = cloneDeep(delta);
    // Lists take the place of those before.
    mergeWith(style.value, delta, (_old, next) => (Array.isArray(next) ? next : undefined));
    updateStyle(copy, options);
  }
  const sendStops = (list: GradientStop[], options?: StyleOptions) =>
    send({ visible: true, gradient: { stops: list } }, options);

  function handleFillColorChange(data: ColourChange, options?: StyleOptions): void {
    // True just when `visible` is the sole key. This case comes first so that hiding a paint sends
    // neither a colour nor a paint type.
    const onlyVisible = Object.keys(data).join() === 'visible';
    if (onlyVisible) send({ visible: data.visible }, options);
    else if (fillType.value === PaintType.COLOR) send(resolveColorAttrs(data), options);
    else if (data.visible !== undefined) send({ paintType: PaintType.GRADIENT, visible: data.visible }, options);
    else {
      // Copies the chosen stop with its new colour and puts it into a new list at the same place;
      // its offset stays, and its alpha too unless one is given.
      const stop = stops.value[draggingThumbIndex.value];
      const changed = { ...stop, color: toColorHexNum(data.color), alpha: data.alpha ?? stop.alpha };
      send({ gradient: { stops: stops.value.with(draggingThumbIndex.value, changed) } }, options);
    }
  }

  function handleFillTypeChange(type: PaintType): void {
    if (type === fillType.value) return;
    if (type === PaintType.GRADIENT) gtmGradientSwitch('gradient');
    // Set before the change is sent, so that whoever reacts to `updateStyle` already finds the new
    // type here.
    fillType.value = type;
    // The whole gradient goes along when switching to one, since the selection may have none yet.
    // Switching to a plain colour leaves the gradient out, so the local one survives and comes
    // back with the next switch.
    const { angle = 0, type: gradientType } = style.value.gradient;
    const gradient = { type: gradientType, stops: [...stops.value], angle };
    send({ visible: true, paintType: type, ...(type === PaintType.GRADIENT && { gradient }) });
  }

  return {
    fillType,
    draggingThumbIndex,
    stops,
    color,
    handleFillColorChange,
    handleFillTypeChange,
    visible: computed(() => style.value.visible),
    gradientType: computed(() => style.value.gradient.type),
    updateVisible(visible: boolean): void {
      style.value.visible = visible;
    },
    handleColorScaleInsert(offset: number): void {
      // Without a stop for this offset nothing changes. Otherwise the new stop becomes the chosen
      // one, at the index where it is then inserted.
      const made = stopAt(stops.value, offset);
      if (!made) return;
      draggingThumbIndex.value = made.index;
      sendStops(stops.value.toSpliced(made.index, 0, made.stop));
    },
    handleColorScaleDrag(offset: number): void {
      // Only the offset changes, and the stop keeps its place in the list even when it is dragged
      // past another, so the index stays right during the drag.
      const dragged = stops.value[draggingThumbIndex.value];
      sendStops(stops.value.with(draggingThumbIndex.value, { ...dragged, offset }), { isPreview: true });
    },
    // Sends the stops as the last preview left them, now without the preview flag, so that the
    // whole drag ends in one lasting change.
    handleColorScaleDragEnd: (): void => sendStops([...stops.value]),
    handleColorScaleRemove(): void {
      // Two stops have to remain, because a gradient with fewer would open as a plain colour next
      // time.
      if (stops.value.length < 3) return;
      // The offset is read before the stop goes; the choice then passes to the nearest one, as an
      // index into the shortened list.
      const { offset } = stops.value[draggingThumbIndex.value];
      const list = stops.value.toSpliced(draggingThumbIndex.value, 1);
      draggingThumbIndex.value = nearestStop(list, offset);
      sendStops(list);
    },
    handleGradientReverse(): void {
      // Mirrors the index so that the same stop stays chosen: of three stops, index 0 becomes 2
      // and index 1 stays.
      draggingThumbIndex.value = stops.value.length - 1 - draggingThumbIndex.value;
      sendStops(reverseStops(stops.value));
    },
    handleGradientRotate(): void {
      // Turns by an eighth and wraps at the full circle: 315 + 45 gives 360, which becomes 0.
      send({ visible: true, gradient: { angle: ((style.value.gradient.angle ?? 0) + 45) % 360 } });
    },
    handleGradientTypeChange(type: GradientType): void {
      if (type === GradientType.RADIAL) gtmGradientTypeChange(type);
      send({ visible: true, gradient: { type } });
    },
  };
}
