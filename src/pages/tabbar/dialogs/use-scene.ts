import { type Ref, watch } from 'vue';
import { commonViewManager, type CommonViewScenes } from '@/platform/common-view-manager';

/** Gives a dialog of the tab bar the whole window while it shows. What it gives back runs when the dialog has faded away. */
export function useScene(key: CommonViewScenes, isShown: Readonly<Ref<boolean>>): () => void {
  const cover = (visible: boolean) => commonViewManager.toggleCommonViewByScene({ key, visible });
  watch(isShown, visible => visible && cover(true), { immediate: true });
  return () => isShown.value || cover(false);
}
