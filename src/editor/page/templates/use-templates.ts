/*
 * Loads categories and template tiles and keeps them in step with the chosen categories. `loadAll`
 * and `toggle` both run through `request`, which numbers the calls and handles the loading and
 * failure flags. Answers are not cancelled but ignored once a newer call has begun.
 */
import { computed, ref, shallowRef } from 'vue';
import { sensorsTrack } from '@/platform/analytics/usage-client';
import { logger } from '@/platform/logger';
import { getTemplateCategoryList, getTemplateListByCategory } from '@/platform/services/community';
import { useNetwork } from '@/platform/use-network';

export interface TemplateCategory {
  id: number;
  name: string;
  selected: boolean;
}
export interface TemplateTile {
  id: number;
  name: string;
  /** The address of its picture. */
  file: string;
}

/** The templates of the maker's library, narrowed to chosen categories. Of several requests the last one counts. */
export function useTemplates() {
  const { isOnline } = useNetwork();
  const categories = shallowRef<TemplateCategory[]>([]);
  const templates = shallowRef<TemplateTile[]>([]);
  const isLoading = ref(false);
  const hasFailed = ref(false);
  const selected = computed(() => categories.value.filter(category => category.selected));
  let last = 0;

  // If request 1 ends after request 2 has started, `last` is 2, so 1 changes neither flag and the
  // loading state stays until 2 is done. Errors are logged in either case and don't reach the
  // caller.
  async function request(load: (isCurrent: () => boolean) => Promise<void>): Promise<void> {
    const number = ++last;
    const isCurrent = () => number === last;
    isLoading.value = true;
    hasFailed.value = false;
    try {
      await load(isCurrent);
    } catch (error) {
      logger.error('=> templates', error);
      if (isCurrent()) hasFailed.value = true;
    } finally {
      if (isCurrent()) isLoading.value = false;
    }
  }

  async function loadTiles(isCurrent: () => boolean): Promise<void> {
    const { list } = await getTemplateListByCategory({
      templateCategoryIds: selected.value.map(({ id }) => id),
      categoryNames: selected.value.map(({ name }) => name),
    });
    // Checked after the wait, since a newer request may have started meanwhile.
    if (isCurrent()) templates.value = list.map(({ id, name, cover }) => ({ id, name, file: cover }));
  }

  async function loadAll(): Promise<void> {
    if (!isOnline.value) return;
    await request(async isCurrent => {
      const { list } = await getTemplateCategoryList();
      // A late list would otherwise replace the categories and clear what was chosen in them.
      if (!isCurrent()) return;
      categories.value = list.map(({ id, name }) => ({ id, name, selected: false }));
      await loadTiles(isCurrent);
    });
  }

  async function toggle({ id, name }: TemplateCategory): Promise<void> {
    // A new list with a new object is needed: a shallow ref doesn't notice changes inside its
    // value.
    categories.value = categories.value.map(one => (one.id === id ? { ...one, selected: !one.selected } : one));
    // Runs after the switch, so only choosing a category is tracked, not dropping it.
    if (selected.value.some(one => one.id === id)) sensorsTrack('buttonClick', { elementId: name });
    await request(loadTiles);
  }

  return { categories, templates, selected, isLoading, hasFailed, isOnline, loadAll, toggle };
}
