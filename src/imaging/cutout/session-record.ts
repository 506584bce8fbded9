import { blobToDataURL } from '@/canvas/model/data-addresses';
import { fetchBlob } from '@/platform/files/fetch-blob';
import { logger } from '@/platform/logger';
import { getLocalUToken } from '@/platform/services/environment';
import { AiMattingCache } from '@/project/ai-matting-cache';
import { findOwnPictures, uploadOnce } from './cutout-tasks';

export type CutoutTab = 'autoCutout' | 'manualCutout';

/** What it takes to go on with a cut-out; pictures are addresses. */
export interface CutoutSessionRecord {
  tab: CutoutTab;
  /** The whole picture. */
  oBase64: string;
  /** Its own ink, whole as well. */
  ink?: unknown;
  maskBase64?: string;
  aiMaskBase64?: string;
  /** What the AI takes away is taken away in `maskBase64`, too. */
  isAutoSet?: boolean;
  taskId?: string;
  /** The AI's work has been paid. */
  isRequest?: boolean;
  /** Where the pictures lie in the user's storage. */
  urls?: Partial<Record<'oUrl' | 'inkUrl' | 'autoMaskBaseUrl' | 'aiMaskBaseUrl' | 'manualMaskBaseUrl', string>>;
}

const NAME = 'aiMatting';
const aiMattingCache = new AiMattingCache<CutoutSessionRecord>();

/** Of a picture that is whole. */
export const newRecord = ({ base64, extraChannels }: Record<string, unknown>): CutoutSessionRecord => ({
  tab: 'autoCutout',
  oBase64: base64 as string,
  ink: extraChannels,
});

/** What a project's file tells of a cut-out. */
async function readStored({
  modifyData,
  extraChannels,
}: Record<string, any>): Promise<CutoutSessionRecord | undefined> {
  const { oUrl, inkUrl, manualMaskBaseUrl: manual, autoMaskBaseUrl: auto, aiMaskBaseUrl: ai } = modifyData;
  if (!oUrl || !getLocalUToken()) return undefined;
  const isOwn = await findOwnPictures();
  const maskBase64 = [manual, auto].find(isOwn);
  if (!isOwn(oUrl) || !maskBase64) return undefined;
  const aiMaskBaseUrl = isOwn(ai) ? ai : undefined;
  return {
    tab: maskBase64 === manual ? 'manualCutout' : 'autoCutout',
    oBase64: oUrl,
    ink: isOwn(inkUrl) ? JSON.parse(await (await fetchBlob(inkUrl)).text()) : extraChannels,
    maskBase64,
    aiMaskBase64: aiMaskBaseUrl,
    isAutoSet: Boolean(aiMaskBaseUrl),
    isRequest: true,
    urls: { oUrl, inkUrl, aiMaskBaseUrl },
  };
}

/** How a bitmap was cut out last. What is added to the record is there again when the tool opens anew. */
export async function getCache(displayId: string, element: Record<string, unknown>) {
  const find = (key: string) => aiMattingCache.newGetCacheByHistoryKey(displayId, key)?.params;
  const keep = (historyKey: string, record: CutoutSessionRecord) => {
    setCache(displayId, historyKey, record);
    return { historyKey, record };
  };
  const modifyData = (element.modifyData ?? {}) as Record<string, unknown>;
  if (modifyData.name === NAME) {
    const key = String(modifyData.id);
    const record =
      find(key) ?? (await readStored(element).catch(error => void logger.warn('=> cutout: storage', error)));
    if (record) return keep(key, record);
  }
  // Without a cut-out, the picture may have become another one since.
  const known = find('');
  if (known?.oBase64 === element.base64) return keep('', known!);
  return keep('', newRecord(element));
}

function setCache(displayId: string, historyKey: string, params: CutoutSessionRecord, baseKey?: string): void {
  aiMattingCache.newSetCache(displayId, { name: NAME, historyKey, params }, historyKey, baseKey);
}

/** Remembers a cut-out that came from another one, and gives what the bitmap is to carry of it. */
export function addCache(displayId: string, record: CutoutSessionRecord, baseKey: string) {
  const historyKey = crypto.randomUUID();
  setCache(displayId, historyKey, record, baseKey);
  return { ...record.urls, name: NAME, historyKey, id: historyKey };
}

/** Lets a cut-out be gone on with elsewhere. What can't be uploaded is left out. */
export async function keepInStorage({ tab, urls, oBase64, ink, maskBase64, aiMaskBase64 }: CutoutSessionRecord) {
  const inkFile = ink ? await blobToDataURL(new Blob([JSON.stringify(ink)], { type: 'application/json' })) : undefined;
  const [source, inks, mask, aiMask] = await Promise.all([
    uploadOnce(urls?.oUrl, oBase64),
    uploadOnce(urls?.inkUrl, inkFile, 'json'),
    uploadOnce(undefined, maskBase64),
    uploadOnce(urls?.aiMaskBaseUrl, aiMaskBase64),
  ]);
  const ownMask = tab === 'manualCutout' ? { manualMaskBaseUrl: mask.url } : { autoMaskBaseUrl: mask.url };
  return { oUrl: source.url, ...(inks.url && { inkUrl: inks.url }), aiMaskBaseUrl: aiMask.url, ...ownMask };
}
