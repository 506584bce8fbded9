import { useEventListener } from '@vueuse/core';
import type { Ref } from 'vue';

/**
 * One step for one press: the second press of a double click, or a key that is held, does nothing in the step that has
 * come meanwhile, nor to what lies behind the wizard once that has closed.
 */
export function useOnePress(step: Readonly<Ref<unknown>>): void {
  let pressedIn: unknown;
  const follow = (event: Event, isRepeated: boolean) => {
    if (!isRepeated) pressedIn = step.value;
    else if (pressedIn !== step.value) {
      event.stopPropagation();
      event.preventDefault();
    }
  };
  useEventListener(window, 'click', event => follow(event, event.detail > 1), { capture: true });
  useEventListener(window, 'keydown', event => follow(event, event.repeat), { capture: true });
}
