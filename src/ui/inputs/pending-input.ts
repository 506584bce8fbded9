import { debounce, type DebouncedFunc } from 'lodash-es';

const waiting = new Set<DebouncedFunc<() => unknown>>();

/** A control's `debounce`: whoever can't wait for its value calls `applyPendingInput`. */
export function debounceInput(run: () => unknown, time: number): DebouncedFunc<() => unknown> {
  const debounced = debounce(() => {
    waiting.delete(debounced);
    return run();
  }, time);
  const cancel = () => {
    waiting.delete(debounced);
    debounced.cancel();
  };
  const later = () => {
    waiting.add(debounced);
    return debounced();
  };
  return Object.assign(later, { cancel, flush: () => debounced.flush() });
}

/** Takes over what was just entered: a quick undo would else take back the step before it, and the value come after. */
export function applyPendingInput(): void {
  // One control may hand its value to another that waits as well.
  for (const one of waiting) one.flush();
}
