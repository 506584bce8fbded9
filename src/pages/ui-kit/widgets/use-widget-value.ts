/*
 * Keeps a widget's local value in step with its prop. The prop is rounded before it is stored or
 * compared, and a change passes through the input handler to the tracker first, then to the owner.
 */
import { isEqual } from 'lodash-es';
import { watch } from 'vue';
import { roundTo } from '../inputs/units';
import type { WidgetProps } from './types';
import { useInputHandler } from './use-input-handler';
import type { InputHandler } from './use-input-handler';

export function roundValue(value: any, digits?: number): any {
  if (Array.isArray(value)) return value.map(part => roundValue(part, digits));
  return typeof value === 'number' && digits !== undefined ? roundTo(value, digits) : value;
}

/** The local value of a widget: it follows the `value` prop, and the handler hears of the user's changes. */
export function useWidgetValue(props: WidgetProps): InputHandler<any> {
  const own = useInputHandler<any>(
    roundValue(props.value, props.digits),
    value => {
      props.eventTracker?.(value);
      return props.handler?.(value);
    },
    props.debounceTime ?? 0,
  );
  watch(
    () => roundValue(props.value, props.digits),
    value => {
      // A new array with equal content leaves the local one alone: [1.004] at 2 digits equals [1].
      if (!isEqual(value, own.valueRef.value)) own.valueRef.value = value;
    },
    { deep: true },
  );
  return own;
}
