import { computed, onBeforeUnmount, onMounted, ref, watch } from 'vue';
import { useValidity } from './use-validation';

/** Milliseconds. */
const SHOWN_FOR = 5000;
const FADE_TIME = 500;

/** What the form's rules find wrong with an item. It shows until the item is used, or for a while. */
export function useItemError(item: { name?: string }) {
  const state = ref<'none' | 'shown' | 'fading'>('none');
  const message = ref('');
  let timer: ReturnType<typeof setTimeout> | undefined;

  function show(text = ''): void {
    message.value = text;
    if (state.value === 'shown') return;
    clearTimeout(timer);
    state.value = 'shown';
    timer = setTimeout(clear, SHOWN_FOR);
  }

  function clear(): void {
    if (state.value !== 'shown') return;
    clearTimeout(timer);
    state.value = 'fading';
    timer = setTimeout(() => (state.value = 'none'), FADE_TIME);
  }
  onBeforeUnmount(() => clearTimeout(timer));

  const listenFor = useValidity((isValid, text) => (isValid ? clear() : show(text)));
  onMounted(() => listenFor(item.name));
  watch(
    () => item.name,
    name => listenFor(name),
  );

  return {
    message,
    hasError: computed(() => state.value === 'shown'),
    /** Also while it fades. */
    isMessageShown: computed(() => state.value !== 'none'),
    clear,
  };
}
