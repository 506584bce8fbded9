import { clamp, isEqual } from 'lodash-es';
import { computed, ref, watch } from 'vue';
import { roundTo, toDisplay, toStored } from './units';

export interface NumberEditProps {
  value?: number | string | (number | string | null | undefined)[] | null;
  scale?: number;
  fractionDigits?: number;
  min?: number;
  max?: number;
  multiState?: boolean;
  allowNull?: boolean;
}

export interface CommitReport {
  /** The value while it is edited. */
  update(stored: number | null): void;
  /** The value that the user has settled on. */
  change(stored: number | null): void;
  /** A value taken over without a change event. */
  preview(stored: number): void;
}

const isBlank = (value: unknown) => value === null || value === undefined || value === '';

/** The value of a number field in display units, and how it goes back into stored ones. */
export function useNumberEdit(props: NumberEditProps, report: CommitReport) {
  const shownList = computed(() =>
    (Array.isArray(props.value) ? props.value : [props.value]).map(value =>
      isBlank(value) || !Number.isFinite(Number(value)) ? null : toDisplay(Number(value), props),
    ),
  );
  const isMulti = computed(() => Boolean(props.multiState) || shownList.value.some(v => v !== shownList.value[0]));
  const shown = computed(() => (isMulti.value ? null : (shownList.value[0] ?? null)));
  const max = computed(() => (isBlank(props.max) ? Infinity : toDisplay(Number(props.max), props)));
  const min = computed(() => (isBlank(props.min) ? -Infinity : toDisplay(Number(props.min), props)));

  const edit = ref<number | null>(shown.value);
  watch(
    () => [props.value, props.scale, props.fractionDigits, props.multiState],
    (now, before) => {
      if (!isEqual(now, before)) edit.value = shown.value;
    },
    { deep: true },
  );

  function commit({ change = true, update = true } = {}): void {
    const entered = edit.value;
    if (props.allowNull && isBlank(entered)) {
      if (update) report.update(null);
      if (change) report.change(null);
      return;
    }
    if (typeof entered !== 'number' || Number.isNaN(entered)) {
      edit.value = shown.value;
      return;
    }
    // The limits that are shown are rounded, and may lie beyond the true ones.
    const lowest = isBlank(props.min) ? -Infinity : Number(props.min);
    const highest = isBlank(props.max) ? Infinity : Number(props.max);
    const stored = clamp(toStored(roundTo(entered, props.fractionDigits), props), lowest, highest);
    if (update) report.update(stored);
    if (change) report.change(stored);
    else report.preview(stored);
    edit.value = toDisplay(stored, props);
  }

  return { edit, shown, isMulti, max, min, commit };
}
