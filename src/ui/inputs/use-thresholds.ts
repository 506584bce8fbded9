import { computed } from 'vue';

export interface Threshold {
  range: [number, number];
  color: string;
}

interface ThresholdProps {
  min?: number;
  max?: number;
  enableThresholdRange?: boolean;
  thresholdConfig?: Threshold[];
  thresholdMarks?: { markValue: number; iconColor: string }[];
}

/** Ranges of a slider that warn by colour, and marks over its rail; all places are per cent of its width. */
export function useThresholds(props: () => ThresholdProps, value: () => number | number[] | null | undefined) {
  const place = (at: number) => {
    const { min = 0, max = 100 } = props();
    return ((at - min) / (max - min)) * 100;
  };
  const current = computed(() => {
    const now = value();
    return (Array.isArray(now) ? Math.max(...now) : now) || 0;
  });
  const ranges = computed(() => {
    const { enableThresholdRange, thresholdConfig = [] } = props();
    return enableThresholdRange ? thresholdConfig : [];
  });

  const color = computed(
    () => ranges.value.find(({ range: [low, high] }) => low <= current.value && current.value <= high)?.color,
  );
  const bars = computed(() =>
    ranges.value.map(({ range: [low, high], color: fill }) => ({
      color: fill,
      start: place(low),
      width: Math.max(0, Math.min(place(current.value) - place(low), place(high) - place(low))),
    })),
  );
  const marks = computed(() =>
    (props().thresholdMarks ?? []).map(mark => ({ color: mark.iconColor, start: place(mark.markValue) })),
  );
  return { color, bars, marks };
}
