import { cloneDeep } from 'lodash-es';
import { defineStore } from 'pinia';
import { computed, ref, shallowRef } from 'vue';
import { logger } from '@/platform/logger';
import { DEFAULT_MATERIAL, getCurrentDeviceParamsMaterial } from '@/platform/materials';
import type { Material } from '@/protocol/materials';
import { getMaterialDetail, getRecommendMaterial } from '@/platform/services/materials-service';
import { transformMaterialData } from '@/platform/transform-material-data';
import { postMessageToMain } from '@/platform/view-messages';
import { COMMON_VIEW_EVENT } from '@/protocol/view-events';
import { deviceValues } from '@/project/device-values';
import { useMaterialOperation } from '@/project/history/material-operation';
import { neighbours } from '@/project/neighbours';
import { useProjectStore } from '@/project/stores/project-store';
import { useMaterialStorage } from '@/project/project-mirror';
import { localMaterials, unawaited } from './local-materials';
import { recognition } from './recognition/recognition';
import { recognitionState } from './recognition/recognition-state';

const SEVERAL_LASERS = 'KM710';

type Id = number | string;

/** The materials that the current machine can process, and the one that lies on it. The tab bar keeps the whole list. */
export const useMaterialStore = defineStore('materialStore', () => {
  const laserSource = ref('blue');
  const recommendMaterialList = shallowRef<Material[]>([]);
  /** In any project that is open. */
  const usingMaterialIdList = shallowRef<Id[]>([]);
  /** From which group of cards the chosen one is, in the library's dialog and when it was last confirmed. */
  const selectedType = ref<string>();
  const confirmSelectedType = ref<string>();
  const isLibraryShown = ref(false);
  const setDeviceFormValues = shallowRef<(key: string, value: unknown) => Promise<void>>();
  const state = recognitionState();

  // ---- for the current machine

  const ext = () => neighbours.device.ext;
  const productID = computed(() => ext()?.config?.productID ?? '');
  const { loadedFor, list } = localMaterials(productID);
  const { localMaterial, isFirstGetMaterialListFromCommon, sortLocalMaterial, importProjectMaterial } = list;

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
  /** In the machine's own words. Those that it can't process are left out. */
  const inWordsOfMachine = (materials: Material[]): Material[] =>
    transformMaterialData({ ...transformParams.value, materialList: cloneDeep(materials) });
  const currentDeviceParamsMaterial = computed(() =>
    productID.value ? getCurrentDeviceParamsMaterial(localMaterial.value, productID.value) : [],
  );
  /** The first stands for none. */
  const materialList = computed<Material[]>(() => [
    DEFAULT_MATERIAL,
    ...inWordsOfMachine(currentDeviceParamsMaterial.value),
  ]);
  const isListLoaded = computed(() => Boolean(productID.value) && loadedFor.value === productID.value);
  const findLocal = (id: unknown) => localMaterial.value.find(material => material.id === id);
  const isDangerousMaterial = computed(() => Boolean(findLocal(deviceValues.material)?.isDangerous));
  const supportIdentityMaterial = computed(() => Boolean(ext()?.config.supportIdentityMaterial));
  const currentReportData = computed(() =>
    Object.assign(state.reportData.value, {
      materialId: deviceValues.material as unknown,
      materialName: findLocal(deviceValues.material)?.name,
      mode: deviceValues.mode as unknown,
    }),
  );

  // ---- materials in use

  async function getUsingMaterialIds(): Promise<void> {
    usingMaterialIdList.value = ((await postMessageToMain(COMMON_VIEW_EVENT.GetUsingMaterialIds)) ?? []) as Id[];
  }

  function updateUsingMaterialToCommon(): void {
    const canvases = Object.entries(neighbours.device.dataSource?.data ?? {});
    const { projectID } = useProjectStore();
    if (canvases.length === 0 || !projectID) return;
    const used = Object.fromEntries(canvases.map(([id, { data }]) => [id, data.material]));
    unawaited(postMessageToMain(COMMON_VIEW_EVENT.UpdateUsingMaterialIds, { [projectID]: used }));
  }

  // ---- choosing a material

  function handToCanvas(id: unknown, options: { justUpdateProcessingData: boolean }): Material {
    const entry: Material = materialList.value.find(material => material.id === id) ?? DEFAULT_MATERIAL;
    const material = {
      ...cloneDeep(entry),
      ...options,
      isFirstGetMaterialListFromCommon: isFirstGetMaterialListFromCommon.value,
    };
    neighbours.device.dataSource?.setDeviceFormValues?.('material', material, true);
    ext()?.onMaterialChange?.(entry);
    updateUsingMaterialToCommon();
    return entry;
  }

  function refreshMaterial(id: unknown): void {
    handToCanvas(id, { justUpdateProcessingData: true });
  }

  function setMaterialData(wanted: unknown, { warns = true } = {}): void {
    const { id, isDangerous, categoryCode } = handToCanvas(wanted, { justUpdateProcessingData: false });
    if (Number(id) > 0) sortLocalMaterial(id);
    if (isDangerous && warns)
      window.postMessage({ action: 'IsDangerousMaterial', info: { categoryCode } }, location.origin);
  }

  const recordMaterialHistory = (id: unknown) =>
    useMaterialOperation().recordHistory({ id: deviceValues.material ?? 0 }, { id });

  function updateMaterial(id: unknown): void {
    recordMaterialHistory(id);
    setMaterialData(id);
    void useMaterialStorage().handleUpdateMaterialInfo();
  }

  function selectRecommendMaterial(record: Material | null | undefined): void {
    if (!record) return;
    importProjectMaterial([record]);
    updateMaterial(record.id);
  }

  // ---- from the material service

  async function getRecommendMaterialList(): Promise<Material[]> {
    if (!productID.value) return [];
    const { list } = await getRecommendMaterial({ device: productID.value, current: 1, pageSize: -1 });
    return (recommendMaterialList.value = list ?? []);
  }

  return {
    ...list,
    laserSource,
    recommendMaterialList,
    usingMaterialIdList,
    selectedType,
    confirmSelectedType,
    isLibraryShown,
    showLibrary: () => (isLibraryShown.value = true),
    setDeviceFormValues,
    ...state,
    transformParams,
    currentDeviceParamsMaterial,
    materialList,
    isDangerousMaterial,
    supportIdentityMaterial,
    currentReportData,
    inWordsOfMachine,
    isListLoaded,
    getUsingMaterialIds,
    updateUsingMaterialToCommon,
    refreshMaterial,
    setMaterialData,
    updateMaterial,
    selectRecommendMaterial,
    getRecommendMaterialList,
    ...recognition(state, {
      localMaterial,
      productID,
      setDeviceFormValues,
      selectedType,
      confirmSelectedType,
      importProjectMaterial,
      updateMaterial,
    }),
    async getMaterialDetail(id: Id, options: { channel?: string; signal?: AbortSignal } = {}) {
      try {
        return await getMaterialDetail(id, options.channel, options.signal);
      } catch (error) {
        logger.error('=> getMaterialDetail', error);
        return false;
      }
    },
    updateUserCustomMaterial: () => postMessageToMain(COMMON_VIEW_EVENT.UpdateUserCustomMaterial),
    setAutoApplyRecognition: (autoApplyRecognition: boolean) =>
      postMessageToMain(COMMON_VIEW_EVENT.SetAutoApplyRecognition, { autoApplyRecognition }),
    getAutoApplyRecognition: () => postMessageToMain(COMMON_VIEW_EVENT.GetAutoApplyRecognition),
    setLaserSource(source: string): void {
      laserSource.value = source;
    },
    /** The machine's panel hands in how it changes the canvas's values. */
    setDeviceFormValuesFn(handler: (key: string, value: unknown) => Promise<void>): void {
      setDeviceFormValues.value = handler;
    },
  };
});
