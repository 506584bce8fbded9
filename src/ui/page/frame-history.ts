import { computed, ref } from 'vue';

/**
 * Where a frame stands among the pages it has shown. A foreign frame doesn't tell, so this is worked out from the length of
 * the history that all frames of the window share.
 */
export function useFrameHistory(shared: Pick<History, 'length' | 'back' | 'forward'> = history) {
  const current = ref(0);
  const last = ref(0);
  let knownLength = shared.length;
  /** To the page that was asked for here and hasn't come yet. */
  let step: -1 | 0 | 1 = 0;

  const reset = () => {
    current.value = last.value = step = 0;
    knownLength = shared.length;
  };

  /** Called whenever the frame shows another page. */
  const update = () => {
    const added = shared.length - knownLength;
    knownLength = shared.length;
    if (step !== 0) current.value += step;
    else if (added > 0) last.value = current.value += added;
    // A link takes the place of all pages that lay ahead.
    else if (current.value < last.value) last.value = current.value += 1;
    step = 0;
  };

  const canGoBack = computed(() => current.value > 0);
  const canGoForward = computed(() => current.value < last.value);

  const back = () => {
    if (!canGoBack.value) return;
    step = -1;
    shared.back();
  };
  const forward = () => {
    if (!canGoForward.value) return;
    step = 1;
    shared.forward();
  };
  return { canGoBack, canGoForward, back, forward, update, reset };
}
