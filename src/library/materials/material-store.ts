import { cloneDeep } from 'lodash-es';
import { defineStore } from 'pinia';
import { computed, ref, shallowRef } from 'vue';
import { logger } from '@/platform/logger';
import { DEFAULT_MATERIAL, getCurrentDeviceParamsMaterial, type Material } from '@/platform/materials';
import { transformMaterialData } from '@/platform/transform-material-data';
import { postMessageToMain } from '@/platform/view-messages';
import { COMMON_VIEW_EVENT } from '@/protocol/view-events';
import { deviceValues, neighbours, useMaterialOperation, useProjectStore } from '@/project';
import { useMaterialStorage } from '@/project/project-mirror';
import { moveToFront, putInFront } from './merge-materials';

const SEVERAL_LASERS = 'KM710';

/** Sent on the way: a failure only leaves a line in the log. */
const unawaited = (message: Promise<unknown>) =>
  void message.catch((error: unknown) => logger.error('=> materials', error));

/** The materials that the current machine can process, and the one that lies on it. The tab bar keeps the whole list. */
export const useMaterialStore = defineStore('materialStore', () => {
  /** The last used first. */
  const localMaterial = shallowRef<Material[]>([]);
  const laserSource = ref('blue');
  /** True after the first load, false after every later one. */
  const isFirstGetMaterialListFromCommon = ref<boolean>();
  const isShowSwitchModeEffect = ref(false);
  const isShowSwitchMaterialEffect = ref(false);

  const ext = () => neighbours.device.ext;
  const productID = computed(() => ext()?.config?.productID ?? '');

  const transformParams = computed(() => {
    const { dataSource, currentPower } = neighbours.device;
    return {
      identifier: productID.value,
      power: productID.value === SEVERAL_LASERS ? [10, 20] : (currentPower ?? ext()?.config.defaultPower ?? 0),
      deviceMode: (deviceValues.mode as string | undefined) ?? '',
      defaultElementValues: dataSource?.getDefaultElementValues?.() ?? {},
      afterExtTransform: (row: any) => ext()?.materialProcessDataParse(row),
    };
  });
  const currentDeviceParamsMaterial = computed(() =>
    productID.value ? getCurrentDeviceParamsMaterial(localMaterial.value, productID.value) : [],
  );
  /** In the machine's own words; the first stands for none. */
  const materialList = computed<Material[]>(() => [
    DEFAULT_MATERIAL,
    ...transformMaterialData({
      ...transformParams.value,
      materialList: cloneDeep(currentDeviceParamsMaterial.value),
    }),
  ]);
  const isDangerousMaterial = computed(() =>
    Boolean(localMaterial.value.find(({ id }) => id === deviceValues.material)?.isDangerous),
  );

  async function updateLocalMaterial(): Promise<Material[] | false | undefined> {
    if (!productID.value) return undefined;
    try {
      const text = await postMessageToMain(COMMON_VIEW_EVENT.GetMaterialListByDeviceId, {
        deviceId: productID.value,
      });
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
  function importProjectMaterial(list: Material[]): void {
    if (!list?.length) return;
    const { materials, taken } = putInFront(localMaterial.value, list);
    localMaterial.value = materials;
    if (taken.length === 0) return;
    unawaited(postMessageToMain(COMMON_VIEW_EVENT.AddMaterialList, { materialListJsonStr: JSON.stringify(taken) }));
  }

  function updateUsingMaterialToCommon(): void {
    const canvases = Object.entries(neighbours.device.dataSource?.data ?? {});
    const { projectID } = useProjectStore();
    if (canvases.length === 0 || !projectID) return;
    const used = Object.fromEntries(canvases.map(([id, { data }]) => [id, data.material]));
    unawaited(postMessageToMain(COMMON_VIEW_EVENT.UpdateUsingMaterialIds, { [projectID]: used }));
  }

  async function setMaterialData(
    id: unknown,
    justUpdateProcessingData = false,
    warns = true,
    then?: () => unknown,
  ): Promise<void> {
    const entry = materialList.value.find(material => material.id === id) ?? DEFAULT_MATERIAL;
    const material = {
      ...cloneDeep(entry),
      justUpdateProcessingData,
      isFirstGetMaterialListFromCommon: isFirstGetMaterialListFromCommon.value,
    };
    neighbours.device.dataSource?.setDeviceFormValues?.('material', material, true);
    ext()?.onMaterialChange?.(entry);
    updateUsingMaterialToCommon();
    if (!justUpdateProcessingData) {
      if (Number(entry.id) > 0) sortLocalMaterial(entry.id);
      if ((entry as Material).isDangerous && warns) {
        const info = { categoryCode: (entry as Material).categoryCode };
        window.postMessage({ action: 'IsDangerousMaterial', info }, location.origin);
      }
    }
    await then?.();
  }

  async function updateMaterial(
    id: unknown,
    justUpdateProcessingData = false,
    warns = true,
    isRecorded = true,
  ): Promise<void> {
    const isChoice = !justUpdateProcessingData && isRecorded;
    if (isChoice)
      useMaterialOperation().recordHistory({ id: deviceValues.material ?? 0, status: false }, { id, status: false });
    await setMaterialData(id, justUpdateProcessingData, warns, () => {
      if (isChoice) void useMaterialStorage().handleUpdateMaterialInfo();
    });
  }

  return {
    ...{ localMaterial, laserSource, isFirstGetMaterialListFromCommon },
    ...{ isShowSwitchModeEffect, isShowSwitchMaterialEffect },
    ...{ transformParams, currentDeviceParamsMaterial, materialList, isDangerousMaterial },
    ...{ updateLocalMaterial, sortLocalMaterial, importProjectMaterial, updateUsingMaterialToCommon },
    ...{ setMaterialData, updateMaterial },
    setSwitchModeEffect(isShown: boolean): void {
      isShowSwitchModeEffect.value = isShown;
    },
  };
});
