import { cloneDeep } from 'lodash-es';
import { defineStore } from 'pinia';
import { computed, ref, shallowRef } from 'vue';
import { gtmSelectMaterialFromRiduVod } from '@/platform/analytics/editor-events';
import { logger } from '@/platform/logger';
import { DEFAULT_MATERIAL, getCurrentDeviceParamsMaterial } from '@/platform/materials';
import type { Material } from '@/protocol/materials';
import { useMessageStore } from '@/platform/message-store';
import {
  getMaterialDetail,
  getRecommendMaterial,
  getUpdateKvxMaterialPara,
} from '@/platform/services/materials-service';
import { transformMaterialData } from '@/platform/transform-material-data';
import { postMessageToMain } from '@/platform/view-messages';
import { COMMON_VIEW_EVENT } from '@/protocol/view-events';
import { deviceValues } from '@/project/device-values';
import { useMaterialOperation } from '@/project/history/material-operation';
import { neighbours } from '@/project/neighbours';
import { useEmbedPageStore } from '@/project/stores/embed-page-store';
import { useProjectStore } from '@/project/stores/project-store';
import { useMaterialStorage } from '@/project/project-mirror';
import { moveToFront, putInFront, WHOLE_RECORD } from './merge-materials';
import { withoutForeignPictures } from './pictures-from-files';
import { recognition } from './recognition/recognition';
import { recognitionState } from './recognition/recognition-state';

const SEVERAL_LASERS = 'KM710';

type Id = number | string;

/** Sent on the way: a failure only leaves a line in the log. */
const unawaited = (message: Promise<unknown>) =>
  void message.catch((error: unknown) => logger.error('=> materials', error));

/** The materials that the current machine can process, and the one that lies on it. The tab bar keeps the whole list. */
export const useMaterialStore = defineStore('materialStore', () => {
  /** The last used first. */
  const localMaterial = shallowRef<Material[]>([]);
  const laserSource = ref('blue');
  const recommendMaterialList = shallowRef<Material[]>([]);
  /** In any project that is open. */
  const usingMaterialIdList = shallowRef<Id[]>([]);
  /** True after the first load, false after every later one. */
  const isFirstGetMaterialListFromCommon = ref<boolean>();
  /** The model that the list is for. */
  const loadedFor = ref('');
  /** From which group of cards the chosen one is, in the library's dialog and when it was last confirmed. */
  const selectedType = ref<string>();
  const confirmSelectedType = ref<string>();
  const isLibraryShown = ref(false);
  const setDeviceFormValues = shallowRef<(key: string, value: unknown) => void>();
  const state = recognitionState();

  // ---- for the current machine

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

  // ---- the list

  async function updateLocalMaterial(): Promise<Material[] | false | undefined> {
    const deviceId = productID.value;
    if (!deviceId) return undefined;
    try {
      const text = await postMessageToMain(COMMON_VIEW_EVENT.GetMaterialListByDeviceId, { deviceId });
      // Another machine has become current meanwhile, and asks for its own.
      if (deviceId !== productID.value) return localMaterial.value;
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
    const materialListJsonStr = JSON.stringify(taken);
    unawaited(postMessageToMain(COMMON_VIEW_EVENT.AddMaterialList, { materialListJsonStr, isFromFile }));
  }

  function hideMaterial(materialIds: Id[]): void {
    localMaterial.value = localMaterial.value.filter(({ id }) => !materialIds.includes(id!));
    unawaited(postMessageToMain(COMMON_VIEW_EVENT.AddHiddenMaterialIds, { materialIds }));
  }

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

  /** A material that the user has chosen on a web page joins the list. */
  async function webCommandSelectMaterial({
    payload,
  }: {
    payload?: { deviceProductId?: string; materialId?: Id };
  }): Promise<void> {
    const messages = useMessageStore();
    const refuse = (msg: string) => gtmSelectMaterialFromRiduVod({ result: 'fail', msg });
    if (!payload?.materialId || productID.value !== payload.deviceProductId) {
      messages.pushMessage({ type: 'error', contentI18nKey: 'v2_3.failed_add_material' });
      refuse('机型不匹配');
      return;
    }
    const record = await getUpdateKvxMaterialPara(String(payload.materialId), WHOLE_RECORD);
    if (!record) {
      messages.pushMessage({ type: 'error', contentI18nKey: 'announcement.network_error' });
      refuse('获取材料详情失败');
      return;
    }
    importProjectMaterial([record]);
    useEmbedPageStore().closeEmbedPage();
    messages.pushMessage({ type: 'success', contentI18nKey: 'v2_3.processing_module_processing' });
    gtmSelectMaterialFromRiduVod({ result: 'success' });
  }

  return {
    localMaterial,
    laserSource,
    recommendMaterialList,
    usingMaterialIdList,
    isFirstGetMaterialListFromCommon,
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
    updateLocalMaterial,
    sortLocalMaterial,
    importProjectMaterial,
    hideMaterial,
    getUsingMaterialIds,
    updateUsingMaterialToCommon,
    refreshMaterial,
    setMaterialData,
    updateMaterial,
    selectRecommendMaterial,
    getRecommendMaterialList,
    webCommandSelectMaterial,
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
    setDeviceFormValuesFn(handler: (key: string, value: unknown) => void): void {
      setDeviceFormValues.value = handler;
    },
  };
});
