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

/** A number counts once its field is left. Some buttons leave the keyboard where it is, and keys and messages always do. */
function leaveNumber(next?: EventTarget | null): void {
  const field = globalThis.document?.activeElement;
  const box = field?.matches('input') ? field.closest('.x-input-number') : null;
  if (box && !(next instanceof Node && box.contains(next))) (field as HTMLInputElement).blur();
}

/**
 * Takes over what was just entered. Whatever follows at once would else act on the state before it, and the value come
 * after: to what is selected by then. A press on the field's own buttons, `next`, doesn't leave it.
 */
export function applyPendingInput(next?: EventTarget | null): void {
  leaveNumber(next);
  // One control may hand its value to another that waits as well.
  for (const one of waiting) one.flush();
}

// The canvas chooses another element on the press itself, before the browser tells the field that it is left.
globalThis.window?.addEventListener('pointerdown', ({ target }) => applyPendingInput(target), { capture: true });
