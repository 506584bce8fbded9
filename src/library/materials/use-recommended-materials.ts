/*
 * Loads the recommended materials into the store and tells the page how that went. The list itself
 * stays in the store, and only the loading state lives here.
 */
import { ref } from 'vue';
import { logger } from '@/platform/logger';
import { hasOnlineServices } from '@/platform/services/service-settings';
import { useMaterialStore } from './material-store';

/** Asks the maker's service which materials it recommends for the machine. */
export function useRecommendedMaterials() {
  const store = useMaterialStore();
  const state = ref<'known' | 'loading' | 'unreachable'>('known');

  async function load(): Promise<void> {
    // Without online services the state stays as it is, so the page shows neither loading nor an
    // error.
    if (!hasOnlineServices()) return;
    state.value = 'loading';
    try {
      await store.getRecommendMaterialList();
      state.value = 'known';
    } catch (error) {
      logger.error('=> recommended materials', error);
      // A failed reload doesn't hide what was loaded before. Only an empty list counts as
      // unreachable.
      state.value = store.recommendMaterialList.length > 0 ? 'known' : 'unreachable';
    }
  }
  return { state, load };
}
