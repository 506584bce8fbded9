import { onScopeDispose, ref, watch, type Ref } from 'vue';
import { HistoryEventEmitterType } from '@/project/history/names';
import { useOperationStore } from '@/project/history/operation-store';
import { useEditorStore } from '@/project/stores/editor-store';
import { useEditDragglePanelStore } from '@/project/stores/edit-panel-store';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';

/**
 * Panels keep the values that they were opened with, and change them: after undo they begin anew with those that hold.
 * Gives the number of that beginning.
 */
export function usePanelRenewal(close: () => void): Readonly<Ref<number>> {
  const store = useEditDragglePanelStore();
  const editor = useEditorStore();
  const history = useOperationStore();
  const beginning = ref(0);
  const isOutdated = ref(false);

  const outdate = () => (isOutdated.value = true);
  for (const event of [HistoryEventEmitterType.UNDO, HistoryEventEmitterType.REDO]) {
    history.subscribeEvent(event, outdate);
    onScopeDispose(() => history.unsubscribeEvent(event, outdate));
  }

  /** Undo selects what its step was about. A panel for pictures has nothing to say of anything else. */
  let isForPictures = false;
  const arePictures = () => editor.selected.countByType.only([DISPLAY_TYPE.BITMAP]);
  watch(
    () => store.editDragglePanelVisible,
    isOpen => (isForPictures = isOpen && arePictures()),
  );
  watch(
    () => editor.selected,
    ({ num }) => {
      if (!isOutdated.value) return;
      isOutdated.value = false;
      if (!store.editDragglePanelVisible) return;
      if (!num || (isForPictures && !arePictures())) return close();
      document.activeElement?.closest<HTMLElement>('.n-modal')?.focus();
      beginning.value++;
    },
    { flush: 'post' },
  );
  return beginning;
}
