import { computed, ref } from 'vue';

/**
 * Where a frame stands among the pages it has shown. A foreign frame doesn't tell, so this is
 * worked out from the length of the history that all frames of the window share.
 */
export function useFrameHistory(shared: Pick<History, 'length' | 'back' | 'forward'> = history) {
  const position = ref(0);
  const last = ref(0);
  let known = shared.length;
  let move = 0;

  const reset = () => {
    position.value = last.value = move = 0;
    known = shared.length;
  };

  /** Called whenever the frame shows another page. */
  const update = () => {
    const grown = shared.length - known;
    known = shared.length;
    if (move !== 0) position.value += move;
    else if (grown > 0) position.value = last.value = position.value + grown;
    else if (position.value < last.value) last.value = ++position.value;
    move = 0;
  };

  const canGoBack = computed(() => position.value > 0);
  const canGoForward = computed(() => position.value < last.value);

  const back = () => {
    if (!canGoBack.value) return;
    move = -1;
    shared.back();
  };
  const forward = () => {
    if (!canGoForward.value) return;
    move = 1;
    shared.forward();
  };
  return { canGoBack, canGoForward, back, forward, update, reset };
}
