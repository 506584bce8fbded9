import { ref, useTemplateRef, watch } from 'vue';
import { delay } from '@/platform/async';
import { logger } from '@/platform/logger';
import { postMessageToMain } from '@/platform/view-messages';
import { HOME_TAB_KEY, MAIN_PROCESS_EVENT, PROJECT_VIEW_EVENT } from '@/protocol/view-events';
import { useTabsStore } from '../tabs/tabs-store';

/** For which the hint comes or goes, in milliseconds. */
const MOVE_TIME = 200;
/** Around the hint, in pixels. */
const SHADOW = 16;
const ASK_AGAIN = 2000;

/** Tells once where a job has gone that was minimised. */
export function useMinimisedHint(isShown: { value: boolean }) {
  const header = useTabsStore();

  const showsHint = ref(false);
  const hint = useTemplateRef<HTMLElement>('hint');

  /** Around it the page can be used: a press there reaches what it is meant for, and the hint goes. */
  async function showHint(): Promise<void> {
    showsHint.value = true;
    await delay(MOVE_TIME);
    const popover = hint.value?.closest<HTMLElement>('.n-popover');
    if (!popover || !showsHint.value) return;
    // On a busy computer it still grows, from its upper right corner.
    const { right, top } = popover.getBoundingClientRect();
    const { offsetWidth, offsetHeight } = popover;
    // Asked before the hint can be seen, so that it goes with the first press of whoever has seen it.
    const projectId = header.currentTabId;
    const pressed = projectId !== HOME_TAB_KEY && untilPressed(projectId);
    await postMessageToMain(MAIN_PROCESS_EVENT.ShowTip, {
      x: right - offsetWidth - SHADOW,
      y: top,
      width: offsetWidth + 2 * SHADOW,
      height: offsetHeight + SHADOW,
    });
    if (!pressed) return;
    await pressed;
    await hideHint();
  }
  async function untilPressed(projectId: string): Promise<void> {
    const isPressed = () =>
      postMessageToMain(PROJECT_VIEW_EVENT.AwaitPress, { projectId }, ASK_AGAIN).then(
        () => true,
        () => false,
      );
    // A project that has just been opened may not hear the question yet.
    while (showsHint.value && !(await isPressed()));
  }
  async function hideHint(): Promise<void> {
    if (!showsHint.value) return;
    showsHint.value = false;
    await delay(MOVE_TIME);
    await postMessageToMain(MAIN_PROCESS_EVENT.ShowTip);
  }
  watch(
    () => header.firstMinimize,
    isFirst => isFirst && showHint().catch(logger.warn),
  );
  // Who opens the list has found it. Another tab may show a job, whose buttons lie there.
  watch([isShown, () => header.currentTabId], () => void hideHint());

  return { showsHint, hideHint };
}
