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
  /** Leaving the field unchanged still reports its value. */
  allowSameValueCallHandler?: boolean;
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

  /** Hands the edited value over: as an update, as what the user has settled on, or both. */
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

  /** Of the value before the user's first entry. What changes it from outside isn't theirs to be reported. */
  let before: { value: number | null } | undefined;

  /** The user has entered a value, and may enter another one. */
  function enter(value: number | null): void {
    before ??= { value: edit.value };
    edit.value = value;
    commit({ change: false });
  }

  /** The user has left the field: what they have entered last counts. */
  function settle(): void {
    if (before && edit.value !== before.value) commit({ update: false });
    else if (props.allowSameValueCallHandler) commit({ change: false });
    before = undefined;
  }

  /** The user has chosen a value, which counts at once. */
  function choose(value: number): void {
    edit.value = value;
    commit();
  }

  /** What the owner didn't take over goes from the field. */
  function showValue(): void {
    if (!isMulti.value && shown.value !== edit.value) edit.value = shown.value;
  }

  /** What has been scaled or comes from a file may lie beyond the limits. */
  function isBeyondLimits(): boolean {
    return edit.value !== null && (edit.value < min.value || edit.value > max.value);
  }

  return { edit, isMulti, max, min, enter, settle, choose, showValue, isBeyondLimits };
}
