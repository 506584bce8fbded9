/*
 * Gives a strip of entries a single tab stop and moves it by keyboard. The stop is the entry last
 * focused, as long as it exists, and otherwise the current one. The markup must set tabindex 0
 * from `stopId`, because moving looks for that attribute, and must report focus through
 * `noteFocus` and `leave`.
 */
import { computed, nextTick, ref, type Ref } from 'vue';
import type { StripEntry } from './nav-header-tab-item.vue';

interface Strip {
  choose(id: string): void;
  close(id: string): void;
  mayClose(entry: StripEntry): boolean;
  currentId(): string;
}

/** The keyboard in the strip: the Tab key stops there once, at the current tab, and arrows lead on from entry to entry. */
export function useStripKeys(
  list: Readonly<Ref<HTMLElement | null>>,
  entries: Readonly<Ref<StripEntry[]>>,
  { choose, close, mayClose, currentId }: Strip,
) {
  /** While the focus is in the strip. */
  const focusedId = ref<string>();
  const stopId = computed(() =>
    entries.value.some(({ id }) => id === focusedId.value) ? focusedId.value : currentId(),
  );

  async function focusEntry(index: number): Promise<void> {
    const count = entries.value.length;
    // Adding the count wraps both ends: of 4 entries, -1 gives (-1 + 4) % 4 = 3 and 4 gives 0.
    focusedId.value = entries.value[(index + count) % count]?.id;
    // Until the DOM is updated, tabindex 0 is still on the old entry.
    await nextTick();
    list.value?.querySelector<HTMLElement>('[tabindex="0"]')?.focus();
  }

  function pressKey(event: KeyboardEvent): void {
    const index = entries.value.findIndex(({ id }) => id === stopId.value);
    const entry = entries.value[index];
    if (!entry) return;
    const actions: Record<string, () => unknown> = {
      ArrowLeft: () => focusEntry(index - 1),
      ArrowRight: () => focusEntry(index + 1),
      Home: () => focusEntry(0),
      End: () => focusEntry(-1),
      Enter: () => choose(entry.id),
      ' ': () => choose(entry.id),
      ...(mayClose(entry) && { Delete: () => close(entry.id) }),
    };
    if (!Object.hasOwn(actions, event.key)) return;
    event.preventDefault();
    actions[event.key]();
  }

  return {
    stopId,
    pressKey,
    noteFocus(id: string): void {
      focusedId.value = id;
    },
    leave({ relatedTarget }: FocusEvent): void {
      // Focus that moves between entries stays noted; a null target counts as outside.
      if (!list.value?.contains(relatedTarget as Node | null)) focusedId.value = undefined;
    },
  };
}
