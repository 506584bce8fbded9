import { onBeforeUnmount, getCurrentInstance, ref, shallowRef } from 'vue';
import type { Ref, ShallowRef } from 'vue';
import { debounceInput } from '../inputs/pending-input';

export interface InputHandler<T> {
  /** The local value, which the caller sets. */
  valueRef: ShallowRef<T>;
  /** True while the handler's promise is pending. */
  running: Ref<boolean>;
  /** Calls the handler at once, with `value` if one is passed. */
  update: (value?: T) => Promise<void>;
  /** Calls the handler with the local value after the debounce time. */
  debouncedFn: () => void;
}

/**
 * The value of a field while the user works on it, and the ways to tell the handler of it: at once, or when it has rested
 * for `debounceTime` milliseconds.
 */
export function useInputHandler<T>(
  initialValue: T,
  handler: ((value: T) => unknown) | undefined,
  debounceTime = 0,
): InputHandler<T> {
  const valueRef = shallowRef(initialValue) as ShallowRef<T>;
  const running = ref(false);
  let pending = 0;

  async function call(): Promise<void> {
    if (typeof handler !== 'function') return;
    try {
      const result = handler(valueRef.value);
      if (!(result instanceof Promise)) return;
      running.value = ++pending > 0;
      await result.finally(() => (running.value = --pending > 0));
    } catch (error) {
      console.error(error);
    }
  }

  const debounced = debounceInput(call, debounceTime);
  if (getCurrentInstance()) onBeforeUnmount(() => debounced.flush());

  return {
    valueRef,
    running,
    update(...given) {
      debounced.cancel();
      // "Undefined" can be the new value: what counts is whether one was passed.
      if (given.length) valueRef.value = given[0] as T;
      return call();
    },
    debouncedFn: () => void debounced(),
  };
}
