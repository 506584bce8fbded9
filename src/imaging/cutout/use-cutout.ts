import { reactive, ref, shallowRef, watch } from 'vue';
import { encodePicture } from '@/canvas/model/bitmap/picture-tasks';
import { loadPicture } from '@/canvas/model/bitmap/image-loading';
import { isTrustedPicture } from '@/canvas/model/bitmap';
import { imageToSurface } from '@/canvas/model/surface';
import { checkLogin } from '@/platform/check-login';
import { logger } from '@/platform/logger';
import { useMessageStore } from '@/platform/message-store';
import { getLocalUToken } from '@/platform/services/environment';
import { useNetwork } from '@/platform/use-network';
import { useBitmapCloudStore, useBitmapStore, useEditorStore } from '@/project';
import { AiMattingCache } from '@/project/ai-matting-cache';
import type { TextKey } from '@/texts';
import { CutoutPicture } from './cutout-picture';
import {
  applyCutout,
  checkAutoCutoutStatus,
  createAutoCutoutTask,
  downloadMask,
  reportMask,
  uploadImage,
} from './cutout-tasks';

export const CutoutTab = { AUTO: 'autoCutout', MANUAL: 'manualCutout' } as const;
export type CutoutTab = (typeof CutoutTab)[keyof typeof CutoutTab];

/** What it takes to go on with a cut-out; pictures are addresses. */
interface CutoutParams {
  tab: CutoutTab;
  oBase64: string;
  maskBase64: string;
  aiMaskBase64?: string;
  taskId?: string;
  /** The AI's work has been paid. */
  isRequest?: boolean;
  /** The mask isn't the AI's any more. */
  isEdited?: boolean;
  /** Where the pictures lie in the user's storage. */
  urls?: Partial<Record<'oUrl' | 'autoMaskBaseUrl' | 'aiMaskBaseUrl' | 'manualMaskBaseUrl', string>>;
}

/** The service takes no more pixels. */
const MOST_PIXELS = 4100 ** 2;
const NAME = 'aiMatting';
const cache = new AiMattingCache<CutoutParams>();

const isTrusted = (address: unknown): address is string =>
  typeof address === 'string' && address !== '' && isTrustedPicture(address);

/** What a project's file tells of a cut-out. */
function readStored(data: Record<string, unknown>): CutoutParams | undefined {
  if (data.name !== NAME || !isTrusted(data.oUrl)) return undefined;
  const { oUrl, manualMaskBaseUrl: manual, autoMaskBaseUrl: auto, aiMaskBaseUrl: ai } = data;
  const mask = [manual, auto].find(isTrusted);
  if (!mask) return undefined;
  const tab = mask === manual ? CutoutTab.MANUAL : CutoutTab.AUTO;
  const aiMaskBase64 = isTrusted(ai) ? ai : undefined;
  return { tab, oBase64: oUrl, maskBase64: mask, aiMaskBase64, isRequest: true, isEdited: true, urls: { oUrl } };
}

const uploadOnce = async (
  url: string | undefined,
  address: string | undefined,
): Promise<{ url?: string; error?: unknown }> => (url || !address ? { url } : uploadImage(address));

/** Lets a cut-out be gone on with elsewhere. What can't be uploaded is left out. */
async function keepInStorage({ tab, urls, oBase64, maskBase64, aiMaskBase64 }: CutoutParams) {
  const [source, mask, aiMask] = await Promise.all([
    uploadOnce(urls?.oUrl, oBase64),
    uploadImage(maskBase64),
    uploadOnce(urls?.aiMaskBaseUrl, aiMaskBase64),
  ]);
  const ownMask = tab === CutoutTab.MANUAL ? { manualMaskBaseUrl: mask.url } : { autoMaskBaseUrl: mask.url };
  return { oUrl: source.url, aiMaskBaseUrl: aiMask.url, ...ownMask };
}

/** One cut-out of the chosen bitmap, by AI and by hand. Both work on the same mask. */
export function useCutout({ warnOffline }: { warnOffline(): void }) {
  const store = useBitmapStore();
  const { isOnline } = useNetwork();
  const cut = shallowRef<CutoutPicture>();
  const steps = ref({ canUndo: false, canRedo: false });
  const state = reactive({
    tab: CutoutTab.AUTO as CutoutTab,
    ai: 'none' as 'none' | 'waiting' | 'ready' | 'no login' | 'no network' | 'error',
    /** The service has begun; it can't be called off any more. */
    isProcessing: false,
    isSaving: false,
    /** Something was changed by hand before the dialog was opened. */
    isEdited: false,
  });
  let params: CutoutParams;
  let historyKey = '';
  let aiMask: CanvasImageSource | undefined;
  let poll: ReturnType<typeof checkAutoCutoutStatus> | undefined;
  /** Rises with each opening, so that late answers to an earlier one count no more. */
  let session = 0;

  const tell = (
    contentI18nKey: TextKey,
    type: 'error' | 'warning' = 'error',
    contentI18nArgs?: Record<string, string>,
  ) => useMessageStore().pushMessage({ type, contentI18nKey, contentI18nArgs });

  // ---- opening

  async function open(): Promise<void> {
    const own = ++session;
    const { id, surface } = store.picture!;
    const [record] = useEditorStore().canvas!.getMultiDisplayJSON([id], { texture: true });
    const modifyData = (record?.modifyData ?? {}) as Record<string, unknown>;
    historyKey = modifyData.name === NAME ? String(modifyData.id) : '';
    const known = cache.newGetCacheByHistoryKey(id, historyKey)?.params ?? readStored(modifyData);
    const load = async (address: string | undefined) =>
      address ? loadPicture(address).catch(error => void logger.warn('=> cutout: stored picture', error)) : undefined;
    const [source, mask, storedAiMask] = await Promise.all([
      load(known?.oBase64),
      load(known?.maskBase64),
      load(known?.aiMaskBase64),
    ]);
    if (own !== session || !store.imageCutoutModalVisible) return;

    steps.value = { canUndo: false, canRedo: false };
    const opened = new CutoutPicture(source ? imageToSurface(source) : surface, changed => (steps.value = changed));
    // A mask belongs to the picture that it was made for.
    if (source && mask) opened.applyMask(mask);
    aiMask = source ? storedAiMask : undefined;
    params = source ? known! : { tab: CutoutTab.AUTO, oBase64: record!.base64 as string, maskBase64: '' };
    Object.assign(state, { tab: params.tab, ai: aiMask ? 'ready' : 'none', isProcessing: false, isSaving: false });
    state.isEdited = Boolean(aiMask && params.isEdited);
    cut.value = opened;
    if (state.tab === CutoutTab.AUTO && !aiMask) void cutByAi();
  }

  function close(): void {
    session++;
    void poll?.cancel();
    poll = aiMask = cut.value = undefined;
    store.closeCutOutEdit();
  }

  // ---- the AI's mask

  async function cutByAi(): Promise<void> {
    const [own, picture] = [session, cut.value];
    if (!picture || state.ai === 'waiting') return;
    if (!isOnline.value) {
      tell('editor.v1_0.please_connect_internet_2');
      state.ai = 'no network';
      return;
    }
    if (!getLocalUToken()) {
      state.ai = 'no login';
      return;
    }
    const { width, height } = picture.source;
    if (width * height > MOST_PIXELS) {
      tell('editor.v1_0.maximum_supported_size', 'warning');
      state.tab = CutoutTab.MANUAL;
      return;
    }
    state.ai = 'waiting';
    try {
      const { taskId, mask } = await askForMask(own);
      if (own !== session) return;
      picture.applyMask(mask);
      aiMask = mask;
      params = { ...params, taskId, isRequest: false };
      state.ai = 'ready';
    } catch (error) {
      if (own !== session) return;
      logger.warn('=> cutout', error);
      state.ai = isOnline.value ? 'error' : 'no network';
      const { message } = error as Error;
      if (message === 'editor.v1_0.enhance_maxnum_images') tell(message, 'error', { maxnum: '5' });
      else if (!isOnline.value) tell('editor.v1_0.please_connect_internet_2');
    } finally {
      if (own === session) state.isProcessing = false;
    }
  }

  async function askForMask(own: number): Promise<{ taskId: string; mask: ImageBitmap }> {
    const { url, error } = await uploadOnce(params.urls?.oUrl, params.oBase64);
    if (!url) throw error ?? new Error('The picture could not be uploaded');
    params.urls = { ...params.urls, oUrl: url };
    const taskId = await createAutoCutoutTask(url);
    const maskUrl = await new Promise<string>((resolve, reject) => {
      const task = checkAutoCutoutStatus({
        taskId,
        callback(status, found) {
          if (status === 'done' && found) resolve(found);
          else if (status === 'queued' || status === 'processing') state.isProcessing = status === 'processing';
          else reject(new Error(status));
        },
      });
      // Closed while the picture was on its way.
      if (own !== session) void task.cancel();
      else {
        poll = task;
        void task.start();
      }
    });
    return { taskId, mask: await downloadMask(maskUrl) };
  }

  async function logIn(): Promise<void> {
    const own = session;
    try {
      await checkLogin();
    } catch {
      return;
    }
    if (own === session) await cutByAi();
  }

  function changeTab(tab: CutoutTab): void {
    state.tab = tab;
    if (tab === CutoutTab.AUTO && state.ai === 'none') void cutByAi();
  }

  watch(isOnline, online => {
    if (online && cut.value && state.tab === CutoutTab.AUTO && state.ai === 'no network') void cutByAi();
  });
  watch(
    () => store.imageCutoutModalVisible,
    isVisible => void (isVisible && open()),
    { immediate: true },
  );

  // ---- the result

  /** The first click locks: what is confirmed costs credits. */
  async function confirm(): Promise<void> {
    const [picture, target] = [cut.value, store.picture];
    if (!picture || !target || state.isSaving) return;
    const usesAi = Boolean(aiMask && params.taskId);
    if (usesAi && !params.isRequest && !isOnline.value) {
      warnOffline();
      return;
    }
    if (!steps.value.canUndo && !(usesAi && !params.isRequest)) {
      close();
      return;
    }
    state.isSaving = true;
    try {
      if (usesAi && !params.isRequest) {
        await applyCutout(params.taskId!);
        params.isRequest = true;
      }
      await save(picture, target.id, usesAi);
      close();
    } catch (error) {
      logger.warn('=> cutout: saving', error);
      warnOffline();
    } finally {
      state.isSaving = false;
    }
  }

  async function save(picture: CutoutPicture, id: string, usesAi: boolean): Promise<void> {
    const isEdited = steps.value.canUndo || state.isEdited;
    const [base64, maskBase64, aiMaskBase64] = await Promise.all([
      picture.result(),
      encodePicture(picture.maskPicture()),
      aiMask && encodePicture(imageToSurface(aiMask)),
    ]);
    const key = crypto.randomUUID();
    const made: CutoutParams = { ...params, tab: state.tab, maskBase64, aiMaskBase64, isEdited };
    // Also one that was begun elsewhere.
    if (made.isRequest) made.urls = await keepInStorage(made);
    cache.newSetCache(id, { name: NAME, historyKey: key, params: made }, key, historyKey);
    const canvas = useEditorStore().canvas!;
    // The storage still has the picture before the cut.
    canvas.updateDisplayObjectsAttributes(
      { base64, currentUrl: '', modifyData: { ...made.urls, name: NAME, historyKey: key, id: key } },
      { displayObjectsQuery: [id] },
    );
    if (made.isRequest && getLocalUToken()) void useBitmapCloudStore().uploadManual(id);
    if (usesAi) void reportMask(made.taskId!, made.urls?.autoMaskBaseUrl, isEdited);
  }

  const reset = () => cut.value?.reset(aiMask);

  return { cut, steps, state, close, confirm, cutByAi, logIn, changeTab, reset };
}
