import { useEventListener } from '@vueuse/core';
import { nextTick, watch, type Ref } from 'vue';
import type { useWholeSelection } from './use-whole-selection';

/** "given": nobody has typed since the field got the focus; "typed": no value has come from it yet; "read": one has. */
type Text = 'given' | 'typed' | 'read';

/** Keeps what is being typed into a number field while its value follows from another one and changes. */
export function useTypedText(
  box: Readonly<Ref<HTMLElement | null>>,
  value: Readonly<Ref<number | null>>,
  { input, hasFocus, selectAll, keepTyped }: ReturnType<typeof useWholeSelection>,
) {
  let text: Text = 'given';
  /** The library is about to hear that the field is left, or of Enter. */
  let isLeaving = false;
  useEventListener(
    box,
    ['blur', 'keydown'],
    (event: FocusEvent | KeyboardEvent) => {
      const isEnd = event.type === 'blur' || (event as KeyboardEvent).key === 'Enter';
      isLeaving = isEnd && event.target === input();
    },
    { capture: true },
  );

  // Who goes on to the next field by Tab finds all of it selected. The value that follows from the last field's comes a
  // moment later: what is typed then must still replace it, and what has been typed already stays.
  watch(value, () => {
    const field = input();
    if (!field || !hasFocus()) return;
    const { value: written, selectionStart, selectionEnd } = field;
    if (text === 'typed') void nextTick(() => writeAgain(written, selectionStart, selectionEnd));
    else if (written && selectionStart === 0 && selectionEnd === written.length) void nextTick(selectAll);
  });

  function writeAgain(written: string, start: number | null, end: number | null): void {
    const field = input();
    if (!field || field.value === written) return;
    field.value = written;
    field.dispatchEvent(new Event('input', { bubbles: true }));
    field.setSelectionRange(start, end);
  }

  return {
    noteFocus(): void {
      text = 'given';
    },
    noteTyping(): void {
      text = 'typed';
      keepTyped();
    },
    noteValue(): void {
      if (text === 'typed') text = 'read';
    },
    noteBlur(): void {
      text = 'given';
      isLeaving = false;
    },
    /** Somebody goes through the field without a word of their own. */
    isPassedThrough: () => isLeaving && text === 'given',
  };
}
