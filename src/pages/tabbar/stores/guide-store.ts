import { defineStore } from 'pinia';
import { computed, ref, shallowRef } from 'vue';

/** What of the newcomer's guide the start of the application sets and asks for. */
export const useGuideStore = defineStore('guideStore', () => {
  const showWelcome = ref(false);
  const showGuide = ref(false);
  const showVarObjectBatchProcess = ref(false);
  /** The application was started with a file or a link: nobody is welcomed. */
  const ignoreWelcome = ref(false);
  /** Whether the user takes back projects of a crash, as soon as that is known. */
  const loadersCache = shallowRef<Promise<boolean> | null>(null);
  const hasFullScreenUI = computed(() => showWelcome.value || showGuide.value || showVarObjectBatchProcess.value);
  return { showWelcome, showGuide, showVarObjectBatchProcess, ignoreWelcome, loadersCache, hasFullScreenUI };
});
