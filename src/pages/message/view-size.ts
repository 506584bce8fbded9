import { isEqual } from 'lodash-es';
import { watch } from 'vue';
import type { Bounds } from '@/protocol/shell-page';
import { MAIN_PROCESS_EVENT } from '@/protocol/view-events';
import { postMessageToAllView, postMessageToMain } from '@/platform/view-messages';

export interface Shown {
  listVisible: boolean;
  modalLength: number;
  notifyLength: number;
}

const STRIP_WIDTH = 420;

/** Of the strip at the window's right edge in which so many cards hang. */
export const stripHeight = (cards: number): number => (cards > 0 ? 138 * cards + 60 + 10 * (cards - 1) : 0);

/** The view covers no more of the window than it has to. */
export function toViewSize({ listVisible, modalLength, notifyLength }: Shown): {
  type: 'min' | 'max' | 'size';
  size?: Partial<Bounds>;
} {
  if (listVisible || modalLength > 0) return { type: 'max' };
  return notifyLength > 0
    ? { type: 'size', size: { width: STRIP_WIDTH, height: stripHeight(notifyLength) } }
    : { type: 'min' };
}

function resizeView(shown: Shown): void {
  const size = toViewSize(shown);
  void postMessageToMain(MAIN_PROCESS_EVENT.ToggleMessageView, size);
  void postMessageToAllView({ action: 'toggleMessageView', show: size.type !== 'min' });
}

/** In milliseconds: a view stays as large as it was until what leaves it has gone. */
const [CARD_LEAVES, LIST_LEAVES] = [500, 220];
function leaveTime(shown: Shown, before: Shown | undefined): number {
  if (!before) return 0;
  if (shown.notifyLength < before.notifyLength) return CARD_LEAVES;
  return before.listVisible && !shown.listVisible ? LIST_LEAVES : 0;
}

/** Keeps the view as large as what it shows. */
export function followSize(shown: () => Shown): void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  watch(
    shown,
    (now, before) => {
      if (isEqual(now, before)) return;
      clearTimeout(timer);
      const delay = leaveTime(now, before);
      if (delay > 0) timer = setTimeout(resizeView, delay, now);
      else resizeView(now);
    },
    { immediate: true },
  );
}

export const hideView = () => postMessageToMain(MAIN_PROCESS_EVENT.ToggleMessageView, { type: 'min' });
