import { nextTick, watch, type Ref } from 'vue';

/**
 * Whoever comes into a field finds all of its text selected, so that what they type takes its place. Dragging over the text
 * selects a part of it.
 */
export function useWholeSelection(box: Readonly<Ref<HTMLElement | null>>, isDisabled: () => boolean | undefined) {
  const input = () => box.value?.querySelector('input') ?? null;
  /** Who comes back from another program goes on writing where the cursor was. */
  const hasFocus = () => document.hasFocus() && input() !== null && document.activeElement === input();

  let nextFrame = 0;
  const select = () => {
    if (hasFocus()) input()?.select();
  };
  /** Again with the next frame: until then the text may be drawn anew, and the cursor placed. */
  function selectAll(): void {
    select();
    cancelAnimationFrame(nextFrame);
    nextFrame = requestAnimationFrame(select);
  }
  /** What has been typed must not be selected, or the next key would replace it. */
  const keepTyped = () => cancelAnimationFrame(nextFrame);

  let isPressedInto = false;
  function beginPress(): void {
    isPressedInto = !hasFocus();
    // What is still selected from last time would lose that after the release, and typing would add to it.
    if (isPressedInto) input()?.setSelectionRange(0, 0);
  }
  function endPress(): void {
    const text = input();
    if (isPressedInto && text && text.selectionStart === text.selectionEnd) selectAll();
    isPressedInto = false;
  }

  watch(isDisabled, disabled => {
    if (!disabled) return;
    const selection = document.getSelection();
    if (selection?.anchorNode && box.value?.contains(selection.anchorNode)) {
      void nextTick(() => selection.removeAllRanges());
    }
  });

  return { input, hasFocus, selectAll, keepTyped, beginPress, endPress };
}
