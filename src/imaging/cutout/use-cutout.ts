/*
 * Runs a cut-out session from the moment the dialog becomes visible until it is confirmed or
 * cancelled. `open` reads what was kept for the bitmap, builds a canvas for each tab from the same
 * original and mask, then shows a stored AI mask or, on the AI tab, asks for a new one. The tab in
 * front decides which canvas `handleConfirm` saves. Opening, the AI request and the login check
 * the signal of `session` after waiting, so that answers for an ended session are dropped.
 * `original` and `record` have no value until `open` has got past its waits.
 */
import { computed, reactive, shallowRef, watch } from 'vue';
import { loadPicture } from '@/canvas/model/bitmap/image-loading';
import { imageToSurface } from '@/canvas/model/surface';
import { checkLogin } from '@/platform/check-login';
import { fetchBlob } from '@/platform/files/fetch-blob';
import { logger } from '@/platform/logger';
import { useMessageStore } from '@/platform/message-store';
import { getLocalUToken } from '@/platform/services/environment';
import { applyImageDeduct } from '@/platform/services/image-tasks';
import { hasOnlineServices } from '@/platform/services/service-settings';
import { useNetwork } from '@/platform/use-network';
import { useBitmapCloudStore } from '@/project/stores/bitmap-cloud-store';
import { useBitmapStore } from '@/project/stores/bitmap-store';
import { useEditorStore } from '@/project/stores/editor-store';
import type { TextKey } from '@/texts';
import { AutoCutoutCanvas } from './auto-cutout-canvas';
import { compressImage, readMask, type BaseCanvas } from './base-canvas';
import { updateImageInfo } from './cutout-tasks';
import { keepTools, leaveTools, tools } from './cutout-tools';
import { findSubject } from './find-subject';
import { ManualCanvas } from './manual-canvas';
import {
  addCache,
  getCache,
  keepInStorage,
  newRecord,
  type CutoutSessionRecord,
  type CutoutTab,
} from './session-record';

/** The service takes no more pixels than a square of this side has. */
const maxImageSize = 4100;
/** Milliseconds after which the dialog opens without its pictures. */
const LONGEST_WAIT = 1000;

/** A cut-out of the chosen bitmap: on one tab by AI, on the other by hand. The one in front gives the result. */
export function useCutout({ warnOffline }: { warnOffline(): void }) {
  const store = useBitmapStore();
  const { isOnline } = useNetwork();
  const isAIOffered = hasOnlineServices();
  // Shallow refs follow only the replacement of a canvas, not changes inside it; that is why its
  // history and reset state reach `state` through callbacks.
  const autoCanvas = shallowRef<AutoCutoutCanvas>();
  const manualCanvas = shallowRef<ManualCanvas>();
  const state = reactive({
    /** The storage takes long to bring an earlier cut-out. */
    isLate: false,
    currentTopTab: 'autoCutout' as CutoutTab,
    /** The AI's mask is awaited. */
    loading: false,
    errorType: '' as '' | 'no login' | 'no network' | 'error',
    hasSetMask: false,
    /** The service has begun; it can't be called off any more. */
    cancelDisabled: false,
    confirmLoading: false,
    isResetDisabled: true,
    autoHistory: { canUndo: false, canRedo: false },
    manualHistory: { canUndo: false, canRedo: false },
  });
  const isAuto = computed(() => state.currentTopTab === 'autoCutout');
  const canvas = computed((): BaseCanvas | undefined => (isAuto.value ? autoCanvas.value : manualCanvas.value));

  let original: HTMLCanvasElement;
  let record: CutoutSessionRecord;
  let historyKey = '';
  /** Each opening has its own, so that late answers to an earlier one count no more. */
  let session = new AbortController();

  const tell = (
    contentI18nKey: TextKey,
    type: 'error' | 'warning' = 'error',
    contentI18nArgs?: Record<string, string>,
  ) => useMessageStore().pushMessage({ type, contentI18nKey, contentI18nArgs });

  // ---- opening

  /** The storage's pictures belong to another origin, whose pixels only the host can read. */
  async function load(address: string | undefined): Promise<HTMLImageElement | undefined> {
    if (!address) return undefined;
    // A failed load counts as no picture, so that it doesn't reject the `Promise.all` in `open`.
    try {
      return await loadPicture(address.startsWith('http') ? await fetchBlob(address) : address);
    } catch (error) {
      logger.warn('=> cutout: stored picture', error);
      return undefined;
    }
  }

  async function open(): Promise<void> {
    // The abort comes before the replacement, so that whatever still waits under the earlier
    // signal leaves `state` alone.
    session.abort();
    session = new AbortController();
    const { signal } = session;
    state.isLate = false;
    // The timer isn't cleared: when it fires it does nothing if the session has ended or a canvas
    // is already there.
    setTimeout(() => !signal.aborted && showWaiting(), LONGEST_WAIT);
    const { id, surface } = store.picture!;
    const [element] = useEditorStore().canvas!.getMultiDisplayJSON([id], { texture: true });
    const known = await getCache(id, element);
    // With a history key the source is the stored picture from before the cut; without one it is
    // the bitmap's present surface.
    const [source, mask, aiMask] = await Promise.all([
      known.historyKey ? load(known.record.oBase64) : surface,
      load(known.record.maskBase64),
      load(known.record.aiMaskBase64),
    ]);
    // The session's variables are written only below this check, so a late opening can't overwrite
    // those of a newer one.
    if (signal.aborted || !store.imageCutoutModalVisible) return;

    historyKey = known.historyKey;
    // A mask belongs to the picture that it was made for.
    record = source ? known.record : newRecord(element);
    original = source && source !== surface ? imageToSurface(source) : surface;
    // Also undoes what `showWaiting` set; a `loading` left true would make `handleCutout` return
    // at once.
    Object.assign(state, {
      currentTopTab: isAIOffered ? record.tab : 'manualCutout',
      errorType: '',
      hasSetMask: false,
      isResetDisabled: true,
      loading: false,
      cancelDisabled: false,
      confirmLoading: false,
    });
    Object.assign(tools, { currentSel: undefined, currentManualTool: 'magicWand' });
    buildCanvases(source && mask);
    // The stored AI mask counts as the work in hand only if a result mask was loaded too and the
    // record is marked `isAutoSet`.
    if (source && aiMask) setAIMask(aiMask, Boolean(mask && record.isAutoSet));
    else if (isAuto.value) void handleCutout();
  }

  /** So that whoever doesn't want to wait can cancel. */
  function showWaiting(): void {
    // A canvas is there when opening was quick enough, or when `toLogin` opens again over a
    // cut-out still shown.
    if (canvas.value) return;
    const currentTopTab = isAIOffered ? 'autoCutout' : 'manualCutout';
    Object.assign(state, { isLate: true, currentTopTab, hasSetMask: false, loading: true, cancelDisabled: false });
  }

  /** Both begin with what stays so far. */
  function buildCanvases(mask: CanvasImageSource | undefined): void {
    const img = compressImage(original);
    const auto = new AutoCutoutCanvas({
      originalImg: original,
      img,
      // The callback reads `auto`, so it must not be called before the constructor has returned.
      watchHistoryChange(history) {
        state.autoHistory = history;
        state.isResetDisabled = !auto.isEdited;
      },
    });
    const manual = new ManualCanvas({
      originalImg: original,
      img,
      watchHistoryChange: history => (state.manualHistory = history),
    });
    state.autoHistory = state.manualHistory = { canUndo: false, canRedo: false };
    const data = mask && readMask(mask, img);
    auto.init(data);
    manual.init(data);
    // Set last, so that nobody who follows these refs meets a canvas before its `init` was called.
    [autoCanvas.value, manualCanvas.value] = [auto, manual];
  }

  // Needs the canvases to be built. `hasSetMask` then keeps a change of tab from asking the
  // service again.
  function setAIMask(mask: CanvasImageSource, isInWork: boolean): void {
    const auto = autoCanvas.value!;
    auto.setAIMask(readMask(mask, auto.previewCanvas), isInWork);
    state.isResetDisabled = !auto.isEdited;
    state.hasSetMask = true;
  }

  // Ends the session for cancel and confirm alike. With both canvases dropped, the next opening
  // can show its waiting state.
  function close(): void {
    session.abort();
    autoCanvas.value = manualCanvas.value = undefined;
    store.closeCutOutEdit();
  }

  function handleCancel(): void {
    leaveTools();
    close();
  }

  // ---- the AI's mask

  async function handleCutout(): Promise<void> {
    const { signal } = session;
    // `loading` doubles as the lock that allows one request at a time.
    if (!autoCanvas.value || state.loading) return;
    state.errorType = '';
    if (!isOnline.value) {
      tell('editor.v1_0.please_connect_internet_2');
      state.errorType = 'no network';
      return;
    }
    if (!getLocalUToken()) {
      state.errorType = 'no login';
      return;
    }
    // The area counts, not the sides: 4100 squared is 16,810,000, so 8000 by 2000 passes, while
    // 4200 by 4100 (17,220,000) sends the user to the manual tab.
    if (original.width * original.height > maxImageSize ** 2) {
      tell('editor.v1_0.maximum_supported_size', 'warning');
      state.currentTopTab = 'manualCutout';
      return;
    }
    state.loading = true;
    try {
      const mask = await findSubject(record, { signal, tellBegun: hasBegun => (state.cancelDisabled = hasBegun) });
      if (!signal.aborted) setAIMask(mask, false);
    } catch (error) {
      if (signal.aborted) return;
      logger.warn('=> cutout', error);
      // The network may have gone during the request. 'no network' lets the watcher on `isOnline`
      // try again by itself; 'error' doesn't.
      state.errorType = isOnline.value ? 'error' : 'no network';
      const { message } = error as Error;
      // The message of this one error is itself a text key, so it can be shown as it is.
      if (message === 'editor.v1_0.enhance_maxnum_images') tell(message, 'error', { maxnum: '5' });
      else if (!isOnline.value) tell('editor.v1_0.please_connect_internet_2');
    } finally {
      // After an abort these flags may already belong to the next session.
      if (!signal.aborted) state.loading = state.cancelDisabled = false;
    }
  }

  async function toLogin(): Promise<void> {
    const { signal } = session;
    try {
      await checkLogin();
    } catch {
      return;
    }
    // `open` builds both canvases anew and would lose changes made by hand; where there are some,
    // only the AI's mask is requested.
    if (signal.aborted) return;
    // A cut-out that lies in the user's storage can be gone on with only now.
    await (manualCanvas.value?.isChanged ? handleCutout() : open());
  }

  function handleTopTabChange(tab: CutoutTab): void {
    state.currentTopTab = tab;
    // An error that stands stops this, or each change of tab would repeat a failed request.
    if (isAuto.value && !state.hasSetMask && !state.errorType) void handleCutout();
  }

  watch(isOnline, online => {
    if (online && state.errorType === 'no network') void handleCutout();
  });
  watch(
    () => store.imageCutoutModalVisible,
    isVisible => void (isVisible && open()),
    { immediate: true },
  );

  // ---- the result

  /** The first click locks: what is confirmed may cost credits. */
  async function handleConfirm(): Promise<void> {
    // Held before the waits, so that the canvas read and the bitmap written stay those of the
    // click.
    const [work, target] = [canvas.value, store.picture];
    if (!work || !target || state.confirmLoading) return;
    keepTools();
    // Nothing to save. An untouched AI mask still counts as a new result until the record is
    // marked `isAutoSet`.
    if (!work.isChanged && (!isAuto.value || record.isAutoSet)) {
      close();
      return;
    }
    if (isAuto.value && !isOnline.value) {
      warnOffline();
      return;
    }
    state.confirmLoading = true;
    try {
      // The mark is set on the session's record as soon as the call succeeds, so a second click
      // after a failed save doesn't deduct again.
      if (isAuto.value && !record.isRequest) {
        await applyImageDeduct({ task_id: record.taskId! }, getLocalUToken());
        record.isRequest = true;
      }
      await save(work, target.id);
      close();
    } catch (error) {
      logger.warn('=> cutout: saving', error);
      warnOffline();
    } finally {
      state.confirmLoading = false;
    }
  }

  async function save(work: BaseCanvas, id: string): Promise<void> {
    const [base64, maskBase64] = await Promise.all([work.getResult(), work.getResultMask()]);
    // A copy, so that a save that fails leaves `record` as it was.
    const made: CutoutSessionRecord = { ...record, tab: state.currentTopTab, maskBase64 };
    made.isAutoSet ||= isAuto.value;
    // Also one that was begun elsewhere.
    if (made.isRequest) made.urls = await keepInStorage(made);
    // Compared with undefined, so that an ink of 0 would count as one.
    const extraChannels = made.ink === undefined ? undefined : await work.getResultInk(made.ink);
    // The storage still has the picture before the cut.
    useEditorStore().canvas!.updateDisplayObjectsAttributes(
      { base64, currentUrl: '', modifyData: addCache(id, made, historyKey), ...(extraChannels && { extraChannels }) },
      { displayObjectsQuery: [id] },
    );
    // Neither this upload nor the update below is awaited, so the dialog closes without them.
    if (getLocalUToken()) void useBitmapCloudStore().uploadManual(id);
    if (isAuto.value && made.taskId)
      void updateImageInfo(made.taskId, made.urls?.autoMaskBaseUrl, !state.isResetDisabled);
  }

  return {
    autoCanvas,
    manualCanvas,
    canvas,
    isAuto,
    state,
    tools,
    isAIOffered,
    handleTopTabChange,
    handleCutout,
    toLogin,
    handleCancel,
    handleConfirm,
  };
}
