import { isEqual } from 'lodash-es';
import { watch, type Ref } from 'vue';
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

/** Gives the function that notes who has the focus; it goes back there when the widget no longer runs. */
function useFocusReturn(running: Ref<boolean>): () => void {
  let focused: Element | null = null;
  watch(
    running,
    isRunning => {
      const isLost = !isRunning && document.activeElement === document.body;
      if (isLost && focused instanceof HTMLElement && focused.matches(KEEPS_FOCUS)) focused.focus();
    },
    { flush: 'post' },
  );
  return () => (focused = document.activeElement);
}

/**
 * The local value of a widget: it follows the `value` prop, and the handler hears of the user's changes. While the
 * handler runs, the prop may still tell of an earlier one; when it fails, the widget shows again what holds.
 */
export function useWidgetValue(props: WidgetProps): InputHandler<any> {
  const given = () => roundValue(props.value, props.digits);
  const local = useInputHandler<any>(given(), report, props.debounceTime ?? 0);
  const noteFocus = useFocusReturn(local.running);

  function follow(): void {
    if (!isEqual(given(), local.valueRef.value)) local.valueRef.value = given();
  }
  function fail(error: unknown): never {
    follow();
    throw error;
  }
  function report(value: unknown): unknown {
    noteFocus();
    try {
      props.eventTracker?.(value);
      const result = props.handler?.(value);
      return result instanceof Promise ? result.catch(fail) : result;
    } catch (error) {
      return fail(error);
    }
  }

  let isBehind = false;
  watch(
    given,
    () => {
      if (local.running.value) isBehind = true;
      else follow();
    },
    { deep: true },
  );
  watch(
    local.running,
    isRunning => {
      if (isRunning) return;
      if (isBehind) follow();
      isBehind = false;
    },
    { flush: 'post' },
  );
  return local;
}
