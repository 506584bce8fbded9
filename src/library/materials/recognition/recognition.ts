/*
 * Runs one recognition for each picture: it asks which ways are allowed, starts reading codes and
 * judging the look side by side, and lets the codes decide first. The outcome is either applied at
 * once or written to the shared state, from which the page shows it. One AbortController stands
 * for the current run, and a newer picture, a step of the user or the time limit aborts it. Since
 * an abort doesn't stop code that is already waiting, the steps check the signal after their waits
 * before they go on.
 */
import { delay } from '@/platform/async';
import { logger } from '@/platform/logger';
import { getSupportModeList } from '@/platform/materials';
import type { Material } from '@/protocol/materials';
import { useMessageStore } from '@/platform/message-store';
import { getMaterialsByIds } from '@/platform/services/materials-service';
import { useNetwork } from '@/platform/use-network';
import { postMessageToMain } from '@/platform/view-messages';
import { COMMON_VIEW_EVENT } from '@/protocol/view-events';
import { deviceValues } from '@/project/device-values';
import { useOperationStore } from '@/project/history/operation-store';
import { areJobScreensShown } from '@/project/job-screens';
import { HistoryEventEmitterType } from '@/project/history/names';
import { readAllowedWays, type AllowedWays } from './allowed-ways';
import { applyMaterial } from './apply-material';
import type { RecognitionState } from './recognition-state';
import { findMaterial, type Materials } from './find-material';

const MATERIAL_IDENTITY_LOADING_KEY = 'material_identity_loading_key';

/**
 * The limit in the race of identityMaterial. Once it has passed, the run counts as failed, and the
 * cleanup aborts what is still under way.
 */
const LONGEST_RUN = 120_000;
/** Finds out from a picture of the machine's bed which material lies there. */
export function recognition(state: RecognitionState, materials: Materials) {
  const { recognitionMaterialStatus: status } = state;
  let autoAbortController: AbortController | undefined;

  const closeNotice = () =>
    useMessageStore().destroyMessage({ key: MATERIAL_IDENTITY_LOADING_KEY, immediateClose: true });

  // The abort comes first and happens in any status, because a run may still be waiting for
  // permission while the status is idle. The notice and the status are touched only when a
  // recognition was being shown.
  function cancelRecognitionMaterial(): void {
    autoAbortController?.abort();
    autoAbortController = undefined;
    if (status.value !== 'auto') return;
    closeNotice();
    status.value = 'idle';
  }

  /** What the service has said last, should it not answer now. */
  let allowed: AllowedWays = { isQRRecognitionEnabled: false, isCRRecognitionEnabled: false };
  const { getMaterialByQrCode, getMaterialByImg, findByKeys } = findMaterial(state, materials);
  const { applyMaterialAdjustProcessingMode, applyAtOnce } = applyMaterial(state, materials);

  /** True when the codes have led to something, and the look of the material doesn't matter any more. */
  async function followKeys(keys: string[], current: unknown, signal: AbortSignal): Promise<boolean> {
    // Keys are strings while ids can be numbers, so both are compared as numbers: '7' matches 7.
    const isCurrent = (id: unknown) => Number(id) === Number(current);
    // A single code that names the present material settles the matter without a lookup.
    if (keys.length === 1 && isCurrent(keys[0])) return true;
    const found = await findByKeys(keys, signal);
    // True makes the caller stop, which is also what an aborted run needs.
    if (signal.aborted) return true;
    // Materials without a mode for this machine don't count. If three are found and one is usable,
    // that one is treated as a single find.
    const usable = found.filter(record => getSupportModeList(record, materials.productID.value).length > 0);
    const [first] = usable;
    if (!first) return false;
    // The check from above once more, now on the records: several keys can shrink to one usable
    // material, and it may be the present one.
    if (usable.length === 1 && isCurrent(first.id)) return true;
    const isAutomatic = await postMessageToMain(COMMON_VIEW_EVENT.GetAutoApplyRecognition);
    // The user may have acted while the main view was being asked, and then nothing may be applied
    // or shown.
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
    // With no ids nothing is requested. The list is already empty then, because identityMaterial
    // resets it before the run.
    if (ids.length === 0) return;
    try {
      state.imgRecommendMaterialDetailList.value = await getMaterialsByIds(ids);
    } catch (error) {
      // A failed request is only logged, so the recognition ends normally and without
      // recommendations.
      logger.error('=> materials by their look', error);
    }
  }

  async function run(path: string, signal: AbortSignal): Promise<void> {
    if (!useNetwork().isOnline.value) {
      // The main view remembers whether the network error was noticed, so the second message is
      // sent only when the first one is answered with no.
      if (!(await postMessageToMain(COMMON_VIEW_EVENT.GetNetworkErrorAlreadyNotice)))
        await postMessageToMain(COMMON_VIEW_EVENT.NetworkErrorAlreadyNoticed);
      return;
    }
    // Both ways start before either is awaited, so the look costs no extra time when the codes
    // lead nowhere. A failed reading is logged here and doesn't reject the run.
    const codes = allowed.isQRRecognitionEnabled
      ? getMaterialByQrCode(path).catch((error: unknown) => logger.error('=> QR codes', error))
      : undefined;
    const look = allowed.isCRRecognitionEnabled
      ? getMaterialByImg(path, materials.productID.value, signal)
      : Promise.resolve(undefined);
    // Heard of where it is waited for.
    look.catch(() => {});
    const keys = await codes;
    if (signal.aborted) return;
    // The material that is set before anything is applied, with 0 for none. Later steps compare
    // against this value and not against a newer one.
    const current = (deviceValues.material as unknown) ?? 0;
    if (keys?.length && (await followKeys(keys, current, signal))) return;
    // The look is used only when no material was set. Someone who already has one gets no
    // recommendations from it.
    if (signal.aborted || current !== 0) return;
    const found = await look;
    if (!signal.aborted) await getImgRecommendMaterialDetailList(found);
  }

  /** Once for each picture that a machine's camera has taken. */
  async function identityMaterial(path: string): Promise<void> {
    // Ends the run of the previous picture before the new controller takes its place, since
    // afterwards nothing could reach the old one.
    cancelRecognitionMaterial();
    const controller = new AbortController();
    const { signal } = controller;
    autoAbortController = controller;
    // What the user does now counts more, also while the service hasn't said yet what it allows.
    const history = useOperationStore();
    // One function object serves both calls, so the unsubscribing below removes exactly this
    // listener.
    const giveWay = () => cancelRecognitionMaterial();
    history.subscribeEvent(HistoryEventEmitterType.BEFORE_EXEC, giveWay);
    try {
      // Without an answer the last known permission stays in force. At the very first picture both
      // ways are off, so nothing happens then.
      allowed = (await readAllowedWays(materials.productID.value)) ?? allowed;
      if (signal.aborted || !(allowed.isQRRecognitionEnabled || allowed.isCRRecognitionEnabled)) return;
      if (areJobScreensShown()) return;
      // Choices and recommendations that belong to the previous picture go before the page shows
      // the new run.
      materials.selectedType.value = undefined;
      materials.confirmSelectedType.value = undefined;
      state.resetImgRecommendMaterialList();
      status.value = 'auto';
      // Three things can end the wait. An abort resolves to true like a finished run, so
      // cancelling isn't logged as a timeout, and only the delay yields false.
      const isInTime = await Promise.race([
        run(path, signal).then(() => true),
        new Promise<true>(resolve => signal.addEventListener('abort', () => resolve(true))),
        delay(LONGEST_RUN).then(() => false),
      ]);
      if (!isInTime) throw new Error('timeout');
    } catch (error) {
      logger.error('自动识别材料失败', error);
    } finally {
      // Reached on the early returns too, so listeners don't pile up from picture to picture.
      history.unsubscribeEvent(HistoryEventEmitterType.BEFORE_EXEC, giveWay);
      // Unless a newer one runs already.
      if (autoAbortController === controller) cancelRecognitionMaterial();
    }
  }

  return { identityMaterial, cancelRecognitionMaterial, applyMaterialAdjustProcessingMode };
}
