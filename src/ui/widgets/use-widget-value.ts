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

/** These get the focus back that they lose by being disabled for a moment. */
const KEEPS_FOCUS = 'input[type="radio"], .n-checkbox, .n-switch';

/**
 * The local value of a widget: it follows the `value` prop, and the handler hears of the user's changes. While the
 * handler runs, the prop may still tell of an earlier one; when it fails, the widget shows again what holds.
 */
export function useWidgetValue(props: WidgetProps): InputHandler<any> {
  const given = () => roundValue(props.value, props.digits);
  const follow = () => {
    if (!isEqual(given(), own.valueRef.value)) own.valueRef.value = given();
  };
  const fail = (error: unknown) => {
    follow();
    throw error;
  };

  const own = useInputHandler<any>(
    given(),
    value => {
      focused = document.activeElement;
      try {
        props.eventTracker?.(value);
        const result = props.handler?.(value);
        return result instanceof Promise ? result.catch(fail) : result;
      } catch (error) {
        return fail(error);
      }
    },
    props.debounceTime ?? 0,
  );

  let isBehind = false;
  let focused: Element | null = null;
  watch(
    given,
    () => {
      if (own.running.value) isBehind = true;
      else follow();
    },
    { deep: true },
  );
  watch(
    own.running,
    running => {
      if (running) return;
      if (isBehind) follow();
      isBehind = false;
      if (document.activeElement === document.body && focused?.matches(KEEPS_FOCUS)) (focused as HTMLElement).focus();
    },
    { flush: 'post' },
  );
  return own;
}
