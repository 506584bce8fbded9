import { nextTick } from 'vue';
import { gtmQrMaterialResultApply } from '@/platform/analytics/editor-events';
import { delay } from '@/platform/async';
import { logger } from '@/platform/logger';
import { getSupportModeList } from '@/platform/materials';
import type { Material } from '@/protocol/materials';
import { useMessageStore } from '@/platform/message-store';
import { getKvxFrontConfig, getMaterialsByIds } from '@/platform/services/materials-service';
import { useNetwork } from '@/platform/use-network';
import { postMessageToMain } from '@/platform/view-messages';
import { COMMON_VIEW_EVENT } from '@/protocol/view-events';
import { deviceValues } from '@/project/device-values';
import { useOperationStore } from '@/project/history/operation-store';
import { areJobScreensShown } from '@/project/job-screens';
import { neighbours } from '@/project/neighbours';
import { HistoryEventEmitterType } from '@/project/history/names';
import type { RecognitionState } from './recognition-state';
import { findMaterial, type Materials } from './find-material';

const MATERIAL_CR_KEY = 'material-cr';
const MATERIAL_CR_UN_SUPPORT_DEVICE_KEY = 'material-cr-unsupport-device';
const MATERIAL_QR_KEY = 'material-qr';
const MATERIAL_QR_UN_SUPPORT_DEVICE_KEY = 'material-qr-unsupport-device';
const MATERIAL_IDENTITY_LOADING_KEY = 'material_identity_loading_key';

const LONGEST_RUN = 120_000;
const EFFECT_TIME = 5000;

/** The front configuration's values by key. */
type FrontConfig = Record<string, any>;

/** Finds out from a picture of the machine's bed which material lies there. */
export function recognition(state: RecognitionState, materials: Materials) {
  const { recognitionMaterialStatus: status } = state;
  let autoAbortController: AbortController | undefined;

  const closeNotice = () =>
    useMessageStore().destroyMessage({ key: MATERIAL_IDENTITY_LOADING_KEY, immediateClose: true });

  function cancelRecognitionMaterial(): void {
    autoAbortController?.abort();
    autoAbortController = undefined;
    if (status.value !== 'auto') return;
    closeNotice();
    status.value = 'idle';
  }

  // ---- what the maker's service allows

  let isQRRecognitionEnabled = false;
  let isCRRecognitionEnabled = false;

  async function readFrontConfig(): Promise<void> {
    const keys = [
      MATERIAL_CR_KEY,
      MATERIAL_CR_UN_SUPPORT_DEVICE_KEY,
      MATERIAL_QR_KEY,
      MATERIAL_QR_UN_SUPPORT_DEVICE_KEY,
    ];
    try {
      const config = ((await getKvxFrontConfig({ key: keys.join(',') })) ?? {}) as FrontConfig;
      logger.info('frontConfig', config);
      const isOn = (key: string, excluded: string) =>
        Boolean(config[key]?.open) && !((config[excluded] ?? []) as string[]).includes(materials.productID.value);
      isQRRecognitionEnabled = isOn(MATERIAL_QR_KEY, MATERIAL_QR_UN_SUPPORT_DEVICE_KEY);
      isCRRecognitionEnabled = isOn(MATERIAL_CR_KEY, MATERIAL_CR_UN_SUPPORT_DEVICE_KEY);
    } catch (error) {
      logger.error('获取前端配置失败', error);
    }
  }

  const { getMaterialByQrCode, getMaterialByImg, findByKeys } = findMaterial(state, materials);

  // ---- applying what was found

  /** Gives the mode that it has switched to, true when none was needed, false when the machine has none for it. */
  async function applyMaterialAdjustProcessingMode(record: Material): Promise<string | boolean> {
    const supported = getSupportModeList(record, materials.productID.value);
    const isFit = supported.includes(String(deviceValues.mode));
    const offered = neighbours.device.ext?.processingModes ?? [];
    const mode = isFit ? undefined : supported.find(name => offered.some(({ value }) => value === name));
    if (!isFit && !mode) {
      useMessageStore().pushMessage({ type: 'error', contentI18nKey: 'v2_4.materials_try_recognizing' });
      return false;
    }
    if (mode) {
      materials.setDeviceFormValues.value?.('mode', { value: mode });
      // The canvas takes its present material along to the new mode first.
      await nextTick();
      await nextTick();
    }
    materials.importProjectMaterial([record]);
    materials.updateMaterial(record.id);
    gtmQrMaterialResultApply(1);
    return mode ?? true;
  }

  /** Takes back what was just done, as long as nothing else has been done since. */
  function undoOfLast(steps: number): () => Promise<void> {
    const history = useOperationStore();
    const applied = () => history.operationStack.slice(0, history.stackPointer);
    const own = applied().slice(-steps);
    return async () => {
      for (const step of own.reverse()) {
        if (applied().at(-1) !== step) return;
        await history.undo();
      }
    };
  }

  async function applyAtOnce(record: Material): Promise<void> {
    const stepsBefore = useOperationStore().stackPointer;
    const result = await applyMaterialAdjustProcessingMode(record);
    if (!result) return;
    const hasSwitched = typeof result === 'string';
    const undo = undoOfLast(useOperationStore().stackPointer - stepsBefore);
    useMessageStore().pushMessage({
      type: 'success',
      options: { keepAliveOnHover: true },
      render: {
        textI18nKey: hasSwitched ? 'v2_7.settings_recommended_material' : 'v2_7.settings_recommended_material_2',
        link: { labelI18nKey: 'v2_4.undo', onClick: undo },
      },
    });
    state.isShowSwitchMaterialEffect.value = true;
    state.isShowSwitchModeEffect.value = hasSwitched;
    setTimeout(() => {
      state.isShowSwitchMaterialEffect.value = false;
      state.isShowSwitchModeEffect.value = false;
    }, EFFECT_TIME);
  }

  /** True when the codes have led to something, and the look of the material doesn't matter any more. */
  async function followKeys(keys: string[], current: unknown, signal: AbortSignal): Promise<boolean> {
    const isCurrent = (id: unknown) => Number(id) === Number(current);
    if (keys.length === 1 && isCurrent(keys[0])) return true;
    const found = await findByKeys(keys, signal);
    if (signal.aborted) return true;
    const usable = found.filter(record => getSupportModeList(record, materials.productID.value).length > 0);
    const [first] = usable;
    if (!first) return false;
    if (usable.length === 1 && isCurrent(first.id)) return true;
    const isAutomatic = await postMessageToMain(COMMON_VIEW_EVENT.GetAutoApplyRecognition);
    if (signal.aborted) return true;
    if (usable.length === 1 && isAutomatic) {
      await applyAtOnce(first);
      return false;
    }
    closeNotice();
    state.qrRecommendMaterialDetailList.value = usable;
    state.showQrRecommendMaterialModal(true);
    return false;
  }

  async function getImgRecommendMaterialDetailList(imgRecommendMaterialList: Material[] = []): Promise<void> {
    const ids = imgRecommendMaterialList.map(({ id }) => id!);
    if (ids.length === 0) return;
    try {
      state.imgRecommendMaterialDetailList.value = await getMaterialsByIds(ids);
    } catch (error) {
      logger.error('=> materials by their look', error);
    }
  }

  async function run(path: string, signal: AbortSignal): Promise<void> {
    if (!useNetwork().isOnline.value) {
      if (!(await postMessageToMain(COMMON_VIEW_EVENT.GetNetworkErrorAlreadyNotice)))
        await postMessageToMain(COMMON_VIEW_EVENT.NetworkErrorAlreadyNoticed);
      return;
    }
    const codes = isQRRecognitionEnabled
      ? getMaterialByQrCode(path).catch((error: unknown) => logger.error('=> QR codes', error))
      : undefined;
    const look = isCRRecognitionEnabled
      ? getMaterialByImg(path, materials.productID.value, signal)
      : Promise.resolve(undefined);
    // Heard of where it is waited for.
    look.catch(() => {});
    const keys = await codes;
    if (signal.aborted) return;
    const current = (deviceValues.material as unknown) ?? 0;
    if (keys?.length && (await followKeys(keys, current, signal))) return;
    if (signal.aborted || current !== 0) return;
    const found = await look;
    if (!signal.aborted) await getImgRecommendMaterialDetailList(found);
  }

  /** Once for each picture that a machine's camera has taken. */
  async function identityMaterial(path: string): Promise<void> {
    cancelRecognitionMaterial();
    const controller = new AbortController();
    const { signal } = controller;
    autoAbortController = controller;
    // What the user does now counts more, also while the service hasn't said yet what it allows.
    const history = useOperationStore();
    const giveWay = () => cancelRecognitionMaterial();
    history.subscribeEvent(HistoryEventEmitterType.BEFORE_EXEC, giveWay);
    try {
      await readFrontConfig();
      if (signal.aborted || !(isQRRecognitionEnabled || isCRRecognitionEnabled)) return;
      if (areJobScreensShown()) return;
      materials.selectedType.value = undefined;
      materials.confirmSelectedType.value = undefined;
      state.resetImgRecommendMaterialList();
      status.value = 'auto';
      const isInTime = await Promise.race([
        run(path, signal).then(() => true),
        new Promise<true>(resolve => signal.addEventListener('abort', () => resolve(true))),
        delay(LONGEST_RUN).then(() => false),
      ]);
      if (!isInTime) throw new Error('timeout');
    } catch (error) {
      logger.error('自动识别材料失败', error);
    } finally {
      history.unsubscribeEvent(HistoryEventEmitterType.BEFORE_EXEC, giveWay);
      // Unless a newer one runs already.
      if (autoAbortController === controller) cancelRecognitionMaterial();
    }
  }

  return { identityMaterial, cancelRecognitionMaterial, applyMaterialAdjustProcessingMode };
}
