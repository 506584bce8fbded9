import { ref, shallowRef, type Ref } from 'vue';
import { logger } from '@/platform/logger';
import { postMessageToMain } from '@/platform/view-messages';
import type { Material } from '@/protocol/materials';
import { COMMON_VIEW_EVENT } from '@/protocol/view-events';
import { moveToFront, putInFront } from './merge-materials';
import { withoutForeignPictures } from './pictures-from-files';

/** Sent on the way: a failure only leaves a line in the log. */
export const unawaited = (message: Promise<unknown>) =>
  void message.catch((error: unknown) => logger.error('=> materials', error));

/** What the tab bar's list has for the current machine. Each change is made here and told to the tab bar. */
export function localMaterials(productID: Readonly<Ref<string>>) {
  /** The last used first. */
  const localMaterial = shallowRef<Material[]>([]);
  /** True after the first load, false after every later one. */
  const isFirstGetMaterialListFromCommon = ref<boolean>();
  /** The model that the list is for. */
  const loadedFor = ref('');

  /** How often materials have joined the list from here. */
  let joined = 0;

  async function updateLocalMaterial(): Promise<Material[] | false | undefined> {
    const [deviceId, before] = [productID.value, joined];
    if (!deviceId) return undefined;
    try {
      const text = await postMessageToMain(COMMON_VIEW_EVENT.GetMaterialListByDeviceId, { deviceId });
      // Another machine has become current meanwhile, and asks for its own.
      if (deviceId !== productID.value) return localMaterial.value;
      // The answer lacks what has joined since, and would take it from the canvas that has got it.
      if (joined !== before) return await updateLocalMaterial();
      loadedFor.value = deviceId;
      localMaterial.value = (JSON.parse(text || '[]') as Material[] | null) ?? [];
      isFirstGetMaterialListFromCommon.value = isFirstGetMaterialListFromCommon.value === undefined;
      return localMaterial.value;
    } catch (error) {
      logger.error('=> updateLocalMaterial', error);
      return false;
    }
  }

  function sortLocalMaterial(materialId: unknown): void {
    if (localMaterial.value[0]?.id === materialId) return;
    localMaterial.value = moveToFront(localMaterial.value, materialId);
    unawaited(postMessageToMain(COMMON_VIEW_EVENT.SetMaterialToFirst, { materialId: materialId as number }));
  }

  /** For materials that come from outside the list: with a project, from the service, by recognition. */
  function importProjectMaterial(list: Material[], isFromFile = false): void {
    if (!list?.length) return;
    const given = isFromFile ? withoutForeignPictures(list, localMaterial.value) : list;
    const { materials, taken } = putInFront(localMaterial.value, given, isFromFile);
    localMaterial.value = materials;
    if (taken.length === 0) return;
    joined++;
    const materialListJsonStr = JSON.stringify(taken);
    unawaited(postMessageToMain(COMMON_VIEW_EVENT.AddMaterialList, { materialListJsonStr, isFromFile }));
  }

  function hideMaterial(materialIds: (number | string)[]): void {
    localMaterial.value = localMaterial.value.filter(({ id }) => !materialIds.includes(id!));
    unawaited(postMessageToMain(COMMON_VIEW_EVENT.AddHiddenMaterialIds, { materialIds }));
  }

  return {
    loadedFor,
    list: {
      localMaterial,
      isFirstGetMaterialListFromCommon,
      updateLocalMaterial,
      sortLocalMaterial,
      importProjectMaterial,
      hideMaterial,
    },
  };
}
