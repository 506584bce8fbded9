import { shallowRef } from 'vue';
import { materialUtil } from '@/library/materials/material-file';
import { bringUpToDate } from '@/library/materials/merge-materials';
import type { Material } from '@/protocol/materials';

/** In milliseconds. A disk that was full may have room by then. */
const NEXT_TRY = 10_000;

/** The materials that this computer keeps in a file, with those that come with the application. */
export function useKeptMaterials() {
  /** The last used first. */
  const localMaterial = shallowRef<Material[]>([]);
  const hiddenMaterialIds = shallowRef<(string | number)[]>([]);

  // ---- reading

  /** What lies in the file is among the materials: until then, writing would throw it away. */
  let isRead = false;
  async function load(): Promise<void> {
    const [stored, { builtInMaterials }, { filmPresets }] = await Promise.all([
      materialUtil.readMaterialData(),
      import('@/library/materials/built-in-materials'),
      import('@/library/materials/film-presets'),
    ]);
    hiddenMaterialIds.value = materialUtil.getLocalHiddenMaterials();
    isRead = stored !== undefined;
    localMaterial.value = bringUpToDate(stored ?? [], [...localMaterial.value, ...builtInMaterials, ...filmPresets]);
  }
  let loading: Promise<void> | undefined;
  /** Whoever asks or adds waits for it, and tries again when the file couldn't be read. */
  const loaded = () =>
    (loading ??= load().finally(() => {
      if (!isRead) loading = undefined;
    }));

  // ---- writing

  let writing = Promise.resolve();
  let nextTry: ReturnType<typeof setTimeout> | undefined;
  async function write(): Promise<void> {
    clearTimeout(nextTry);
    if (isRead && !(await materialUtil.writeMaterialData(localMaterial.value)))
      nextTry = setTimeout(() => void save(), NEXT_TRY);
  }
  /** One writing after the other, each of the list as it is then. */
  function save(): Promise<void> {
    return (writing = writing.then(write));
  }

  function setHidden(ids: (string | number)[]): void {
    hiddenMaterialIds.value = ids;
    materialUtil.setLocalHiddenMaterials(ids);
  }

  return { localMaterial, hiddenMaterialIds, loaded, save, setHidden };
}
