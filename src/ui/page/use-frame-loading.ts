import { onScopeDispose, ref } from 'vue';

const LONGEST_LOADING = 60_000;
/** A page that never came, or doesn't know the message, doesn't load itself anew. */
const LONGEST_SILENCE = 4000;

/** Whether a frame loads a page. Nobody waits for one for ever. */
export function useFrameLoading() {
  const isLoading = ref(false);
  let timers: ReturnType<typeof setTimeout>[] = [];

  function end(): void {
    for (const timer of timers) clearTimeout(timer);
    isLoading.value = false;
  }

  /** `onSilence` runs when the page that was asked to load itself anew doesn't. */
  function begin(onSilence?: () => void): void {
    end();
    isLoading.value = true;
    timers = [setTimeout(end, LONGEST_LOADING)];
    if (onSilence) timers.push(setTimeout(onSilence, LONGEST_SILENCE));
  }

  onScopeDispose(end);
  return { isLoading, begin, end };
}
