/*
 * Loads the catalogue and finds the product to show, keeping the choice of product, side and size
 * in refs that are handed out together as `state`. A model group is not shown itself: one of its
 * items is picked by side and size.
 */
import { ref, shallowRef } from 'vue';
import {
  fetchRemoteSceneImageDataURL,
  fetchScenes,
  type CatalogueEntry,
  type CatalogueItem,
  type MockupCategory,
  type ModelGroup,
} from './mockup-catalogue';

interface View {
  side?: string;
  size?: string;
}

/** The products there are, and which of them is shown, in which size and from which side. */
export function useProducts() {
  const scenes = shallowRef<MockupCategory[]>([]);
  const activeKey = ref('');
  const modelGroupActiveSizeMap = ref<Record<string, string>>({});
  const modelGroupActiveSide = ref('');
  const activeItem = shallowRef<CatalogueItem | null>(null);
  const activeGroup = shallowRef<ModelGroup | null>(null);

  async function getScenes(): Promise<void> {
    // Counts as the first call for as long as no product has been chosen.
    scenes.value = await fetchScenes({ isFirst: !activeKey.value });
  }

  /** The one that was shown last. Its pictures are drawn beside the page while that prepares the design. */
  async function findProduct(): Promise<CatalogueEntry | undefined> {
    await getScenes();
    const entries = scenes.value.flatMap(({ items }) => items);
    // An empty or unknown key leads to the first entry; an empty catalogue gives undefined.
    const entry = entries.find(({ id }) => id === activeKey.value) ?? entries[0];
    const view = entry && viewOf(entry);
    // Not awaited, and a failure is ignored: this only fetches ahead.
    if (view) fetchRemoteSceneImageDataURL(view).catch(() => {});
    return entry;
  }

  const viewOf = (entry: CatalogueEntry): CatalogueItem | undefined =>
    entry.type === 'modelGroup' ? (calcModelGroupActiveItem(entry) ?? entry.items[0]) : entry;

  function calcModelGroupActiveItem(group: ModelGroup, choice?: View): CatalogueItem | undefined {
    // A given choice replaces the remembered one as a whole: `{ size: 'M' }` looks for side '' and
    // not for the remembered side. The size is remembered for each group, the side for all groups
    // together.
    const { side = '', size = '' } = choice ?? {
      side: modelGroupActiveSide.value || group.sideOptions?.[0]?.value,
      size: modelGroupActiveSizeMap.value[group.id] ?? group.defaultSize,
    };
    return group.items.find(item => (item.side || '') === side && item.size === size);
  }

  const state = { scenes, activeKey, modelGroupActiveSizeMap, modelGroupActiveSide, activeItem, activeGroup };
  return { state, getScenes, findProduct, viewOf, calcModelGroupActiveItem };
}
