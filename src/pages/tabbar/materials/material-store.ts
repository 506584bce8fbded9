import { cloneDeep, isEqual } from 'lodash-es';
import { defineStore } from 'pinia';
import { ref, shallowRef } from 'vue';
import { moveToFront, putInFront } from '@/library/materials/merge-materials';
import { logger } from '@/platform/logger';
import { formateUpdatedMaterials, getSupportModeList } from '@/platform/materials';
import { USER_MATERIAL_CHANNEL, type Material } from '@/protocol/materials';
import { getLocalUToken } from '@/platform/services/environment';
import { getMaterialDetail, getUserCustomMaterials, updateKvxMaterials } from '@/platform/services/materials-service';
import { hasOnlineServices } from '@/platform/services/service-settings';
import { postMessageToAllView } from '@/platform/view-messages';
import { ALL_VIEW_EVENT } from '@/protocol/view-events';
import { useKeptMaterials } from './kept-materials';

type Id = string | number;
/** By canvas or any other place that uses a material. */
type UsedMaterials = Record<string, Id>;

const PAGE_SIZE = 50;

/** The materials of the whole application. Projects ask for those of their machine, and tell what they use. */
export const useMaterialStore = defineStore('materialStore', () => {
  const { localMaterial, hiddenMaterialIds, loaded, save, setHidden } = useKeptMaterials();
  const usingMaterialIdMap = shallowRef<Record<string, UsedMaterials>>({});
  const networkErrorAlreadyNotice = ref(false);
  const userCustomMaterialsCache = shallowRef<{ id?: Id; updatedAt: unknown }[] | null>(null);
  const autoApplyRecognition = ref(false);

  const notifyAllProjectUpdateMaterial = () => postMessageToAllView({ action: ALL_VIEW_EVENT.UpdateLocalMaterial });

  // ---- the material service

  async function getUpdateMaterial(list: { id: Id; updatedAt: number }[]) {
    try {
      return await updateKvxMaterials(list);
    } catch (error) {
      logger.error('=> getUpdateMaterial', error);
      return false;
    }
  }

  async function updateCommonLocalMaterial(): Promise<void> {
    await loaded();
    await save();
    if (hasOnlineServices()) {
      const known = localMaterial.value
        .filter(({ channel }) => channel !== USER_MATERIAL_CHANNEL)
        .map(({ id, updatedAt }) => ({ id: id!, updatedAt: Number(updatedAt ?? 0) }));
      const changes = await getUpdateMaterial(known);
      if (changes) localMaterial.value = formateUpdatedMaterials(localMaterial.value, changes);
      await updateUserCustomMaterial(false);
      await save();
    }
    await notifyAllProjectUpdateMaterial();
  }

  /** All pages: what a page leaves out would count as deleted. Nothing while nobody is signed in. */
  async function readUserMaterials(): Promise<Material[] | undefined> {
    const all = new Map<Id | undefined, Material>();
    for (let current = 1; ; current++) {
      const page = (await getUserCustomMaterials({ current, pageSize: PAGE_SIZE }))?.list;
      if (!Array.isArray(page)) return undefined;
      const before = all.size;
      for (const material of page) all.set(material.id, material);
      if (page.length < PAGE_SIZE || all.size === before) return [...all.values()];
    }
  }

  async function updateUserCustomMaterial(notify = true): Promise<void> {
    const token = getLocalUToken();
    await loaded();
    if (localMaterial.value.length === 0 || !hasOnlineServices()) return;
    const answer = await readUserMaterials().catch((error: unknown) => logger.error('=> user materials', error));
    // Whoever has signed in meanwhile asks for their own.
    if (!answer || token !== getLocalUToken()) return;
    const seen = answer.map(({ id, updatedAt }) => ({ id, updatedAt }));
    if (isEqual(userCustomMaterialsCache.value, seen)) return;
    userCustomMaterialsCache.value = seen;

    const own = new Map(answer.map(material => [material.id, material]));
    const used = new Set(getUsingMaterialIds());
    const known: Material[] = [];
    for (const material of localMaterial.value) {
      const newer = own.get(material.id);
      own.delete(material.id);
      if (newer) known.push({ ...material, ...newer });
      else if (material.channel !== USER_MATERIAL_CHANNEL || used.has(material.id!)) known.push(material);
    }
    localMaterial.value = [...own.values(), ...known];
    await save();
    if (notify) await notifyAllProjectUpdateMaterial();
  }

  // ---- what projects ask and tell

  async function getMaterialListStringByDeviceId(deviceId: string): Promise<string> {
    await loaded();
    const hidden = new Set(hiddenMaterialIds.value);
    return JSON.stringify(
      localMaterial.value.filter(
        material => !hidden.has(material.id!) && getSupportModeList(material, deviceId).length > 0,
      ),
    );
  }

  async function getLocalMaterialDetail(id: Id): Promise<Material | null> {
    await loaded();
    return cloneDeep(localMaterial.value.find(material => String(material.id) === String(id)) ?? null);
  }

  async function setMaterialToFirst(id: Id): Promise<void> {
    await loaded();
    if (localMaterial.value[0]?.id === id) return;
    localMaterial.value = moveToFront(localMaterial.value, id);
    await save();
  }

  async function addMaterialList(text: string, isFromFile = false): Promise<void> {
    let given: unknown;
    try {
      given = JSON.parse(text);
    } catch (error) {
      logger.error('=> addMaterialList', error);
    }
    if (!Array.isArray(given) || given.length === 0) return;
    await loaded();
    const records = given as Material[];
    localMaterial.value = putInFront(localMaterial.value, [...records].reverse(), isFromFile).materials;
    const ids = new Set(records.map(({ id }) => id));
    if (hiddenMaterialIds.value.some(id => ids.has(id))) setHidden(hiddenMaterialIds.value.filter(id => !ids.has(id)));
    await save();
    await notifyAllProjectUpdateMaterial();
  }

  async function updateHiddenMaterialIds(ids: Id[]): Promise<void> {
    if (!ids?.length) return;
    await loaded();
    setHidden([...new Set([...ids, ...hiddenMaterialIds.value])]);
    await notifyAllProjectUpdateMaterial();
  }

  function getUsingMaterialIds(): Id[] {
    return Object.values(usingMaterialIdMap.value).flatMap(used => Object.values(used));
  }

  function removeUsingMaterialIds(tabId: string): void {
    if (!Object.hasOwn(usingMaterialIdMap.value, tabId)) return;
    const { [tabId]: _, ...others } = usingMaterialIdMap.value;
    usingMaterialIdMap.value = others;
    void postMessageToAllView({ action: ALL_VIEW_EVENT.UpdateUsingMaterial });
  }

  function updateUsingMaterialIds(used: Record<string, UsedMaterials>): void {
    usingMaterialIdMap.value = { ...usingMaterialIdMap.value, ...used };
  }

  async function readMaterialDetail({ id, channel }: { id: Id; channel?: string }): Promise<Material | false> {
    try {
      return await getMaterialDetail(id, channel);
    } catch (error) {
      logger.error('=> getMaterialDetail', error);
      return false;
    }
  }

  function updateNetworkErrorAlreadyNotice(isNoticed: boolean): void {
    networkErrorAlreadyNotice.value = isNoticed;
  }

  function setAutoApplyRecognition(isWanted: boolean): void {
    autoApplyRecognition.value = isWanted;
  }

  return {
    localMaterial,
    hiddenMaterialIds,
    usingMaterialIdMap,
    userCustomMaterialsCache,
    networkErrorAlreadyNotice,
    autoApplyRecognition,
    updateCommonLocalMaterial,
    getUpdateMaterial,
    updateUserCustomMaterial,
    notifyAllProjectUpdateMaterial,
    getMaterialListStringByDeviceId,
    getLocalMaterialDetail,
    setMaterialToFirst,
    addMaterialList,
    updateHiddenMaterialIds,
    getUsingMaterialIds,
    removeUsingMaterialIds,
    updateUsingMaterialIds,
    getMaterialDetail: readMaterialDetail,
    updateNetworkErrorAlreadyNotice,
    setAutoApplyRecognition,
  };
});
