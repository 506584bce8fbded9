/*
 * Holds the style values of the selection and a list of recently used colours that outlasts the
 * session in the browser's storage. The style starts from neutral defaults, and the colours are
 * changed through prependRecentColor, which keeps them short and free of duplicates.
 */
import { useStorage } from '@vueuse/core';
import { defineStore } from 'pinia';
import { computed, ref } from 'vue';
import type { PaintType } from '@/canvas/enums';
import type { GradientRecord } from '@/canvas/model/record';
import { isSameColor, type ColorData } from '../colours';
import { neighbours } from '../neighbours';

export interface StyleValue<Value> {
  value: Value;
  multiple: boolean;
  disabled: boolean;
  alpha?: number;
}

const styleValue = <Value>(value: Value): StyleValue<Value> => ({ value, multiple: false, disabled: false });
const colorValue = () => ({ ...styleValue('#000'), alpha: 1 });

/**
 * A function, so that each call gives new objects and no two styles share their values.
 */
const defaultStyle = () => ({
  fillColor: colorValue(),
  lineColor: colorValue(),
  lineWidth: styleValue<number | null>(null),
  fillVisible: styleValue(true),
  strokeVisible: styleValue(true),
  strokeAlignment: styleValue<number | null>(null),
  strokeJoin: styleValue(''),
  strokeMiterLimit: styleValue<number | null>(null),
  fillGradient: styleValue<GradientRecord | null>(null),
  strokeGradient: styleValue<GradientRecord | null>(null),
  fillPaintType: styleValue<PaintType | null>(null),
  strokePaintType: styleValue<PaintType | null>(null),
});

/** Fill and stroke of the selection, and the colours used last. */
export const useObjectStyleStore = defineStore('objectStyleStore', () => {
  const selectedStyle = ref(defaultStyle());
  // With writeDefaults off, the empty list isn't stored just by being read.
  const recentColors = useStorage<ColorData[]>('RecentColors', [], undefined, { writeDefaults: false });
  return {
    selectedStyle,
    recentColors,
    showLayerUI: computed(() => !neighbours.device.isTjDevice),
    // The newest comes first, and a known colour moves up instead of appearing twice: b added to
    // a, b, c gives b, a, c. Beyond max the oldest drops out; a colour without a value is ignored.
    prependRecentColor(color: ColorData, max = 16): void {
      if (!color.value) return;
      recentColors.value = [color, ...recentColors.value.filter(known => !isSameColor(known, color))].slice(0, max);
    },
  };
});
