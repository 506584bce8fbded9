/*
 * Holds the editing mode of the material list: which materials are marked on each tab, and what
 * happens to them on saving or quitting. Marks on the 'commonly' tab hide materials, while marks
 * on the other tab fetch the records and import them into the store. Saving and quitting both end
 * in leave, which clears the marks and tells the caller.
 */
import { computed, ref, type Ref } from 'vue';
import { logger } from '@/platform/logger';
import { useMessageStore } from '@/platform/message-store';
import { getMaterialsByIds } from '@/platform/services/materials-service';
import { t } from '@/texts';
import { useKvxDialog } from '@/ui';
import { useMaterialStore } from './material-store';

/** The materials of the list, and those that the maker recommends. */
export type LibraryTab = 'commonly' | 'recommend';

/** Changes the list of materials: some of it go, some of the recommended ones come. */
export function useListEditing(tab: Readonly<Ref<LibraryTab>>, onLeave: () => void) {
  const store = useMaterialStore();
  const messages = useMessageStore();
  const isEditing = ref(false);
  const isSaving = ref(false);
  const marked = ref<Record<LibraryTab, number[]>>({ commonly: [], recommend: [] });
  // Looks at the marks of the tab that is open now, so it changes along with the tab.
  const hasMarked = computed(() => marked.value[tab.value].length > 0);

  function start(): void {
    isEditing.value = true;
    // A type that was picked but not confirmed is dropped, so editing begins with the confirmed
    // one.
    store.selectedType = store.confirmSelectedType;
  }

  function leave(): void {
    isEditing.value = false;
    marked.value = { commonly: [], recommend: [] };
    onLeave();
  }

  // Without marks editing ends at once. With marks the user is asked first, and only the
  // confirming button leads to leave.
  function quit(): void {
    if (!hasMarked.value) return leave();
    useKvxDialog().warning({
      title: t('common.dialog.tips'),
      content: t('v2_1.changes_sure_want'),
      positiveText: t('component.button.confirm'),
      negativeText: t('component.button.cancel'),
      onPositiveClick: leave,
      onNegativeClick: () => undefined,
      onClose: () => undefined,
    });
  }

  // Failures are logged and shown here and not passed on, so the promise fulfils either way and
  // save carries on.
  async function addToList(ids: number[]): Promise<void> {
    isSaving.value = true;
    try {
      store.importProjectMaterial(await getMaterialsByIds(ids));
      messages.pushMessage({ type: 'success', contentI18nKey: 'v2_1.add_successfully' });
    } catch (error) {
      logger.error('=> add materials', error);
      messages.pushMessage({ type: 'error', contentI18nKey: 'announcement.network_error' });
    } finally {
      // Also runs after a failed request, otherwise the saving state would never end.
      isSaving.value = false;
    }
  }

  async function save(): Promise<void> {
    // The ids are read before the wait, so a change of tab during the request doesn't change what
    // is added.
    const ids = marked.value[tab.value];
    if (tab.value === 'commonly') store.hideMaterial(ids);
    else await addToList(ids);
    leave();
  }

  return { isEditing, isSaving, marked, hasMarked, start, leave, quit, save };
}
