import { useEventListener } from '@vueuse/core';
import type { Ref } from 'vue';
import { hasOpenMenu } from '@/ui';

const isField = (target: EventTarget | null) => target instanceof HTMLInputElement;

/** Escape closes a panel that hangs from a button, and that was all the key was for: the selection stays. */
export function closeByEscape(isOpen: Ref<boolean>): void {
  let isSpent = false;
  const onKey = (event: KeyboardEvent) => {
    if (event.key !== 'Escape') return;
    if (event.type === 'keydown') {
      isSpent = isOpen.value && !event.isComposing && !isField(event.target) && !hasOpenMenu();
      if (isSpent) isOpen.value = false;
    }
    if (isSpent) event.stopPropagation();
  };
  useEventListener(globalThis, ['keydown', 'keyup'], onKey, { capture: true });
}
