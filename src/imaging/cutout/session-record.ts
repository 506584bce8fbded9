import { isTrustedPicture } from '@/canvas/model/bitmap';
import { AiMattingCache } from '@/project/ai-matting-cache';
import { uploadImage } from './cutout-tasks';

export type CutoutTab = 'autoCutout' | 'manualCutout';

/** What it takes to go on with a cut-out; pictures are addresses. */
export interface CutoutSessionRecord {
  tab: CutoutTab;
  /** The whole picture. */
  oBase64: string;
  maskBase64?: string;
  aiMaskBase64?: string;
  /** What the AI takes away is taken away in `maskBase64`, too. */
  isAutoSet?: boolean;
  taskId?: string;
  /** The AI's work has been paid. */
  isRequest?: boolean;
  /** Where the pictures lie in the user's storage. */
  urls?: Partial<Record<'oUrl' | 'autoMaskBaseUrl' | 'aiMaskBaseUrl' | 'manualMaskBaseUrl', string>>;
}

const NAME = 'aiMatting';
const aiMattingCache = new AiMattingCache<CutoutSessionRecord>();

const isTrusted = (address: unknown): address is string =>
  typeof address === 'string' && address !== '' && isTrustedPicture(address);

/** What a project's file tells of a cut-out. */
function readStored(data: Record<string, unknown>): CutoutSessionRecord | undefined {
  if (data.name !== NAME || !isTrusted(data.oUrl)) return undefined;
  const { oUrl, manualMaskBaseUrl: manual, autoMaskBaseUrl: auto, aiMaskBaseUrl: ai } = data;
  const maskBase64 = [manual, auto].find(isTrusted);
  if (!maskBase64) return undefined;
  return {
    tab: maskBase64 === manual ? 'manualCutout' : 'autoCutout',
    ...{ oBase64: oUrl, maskBase64, aiMaskBase64: isTrusted(ai) ? ai : undefined },
    ...{ isAutoSet: isTrusted(ai), isRequest: true, urls: { oUrl } },
  };
}

/** How a bitmap was cut out last. What is added to the record is there again when the tool opens anew. */
export function getCache(displayId: string, element: Record<string, unknown>) {
  const modifyData = (element.modifyData ?? {}) as Record<string, unknown>;
  const historyKey = modifyData.name === NAME ? String(modifyData.id) : '';
  const known = aiMattingCache.newGetCacheByHistoryKey(displayId, historyKey)?.params;
  // Without a cut-out, the picture may have become another one since.
  if (known && (historyKey || known.oBase64 === element.base64)) return { historyKey, record: known };
  const record = readStored(modifyData) ?? { tab: 'autoCutout', oBase64: element.base64 as string };
  setCache(displayId, historyKey, record);
  return { historyKey, record };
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

const uploadOnce = async (url: string | undefined, address: string | undefined): ReturnType<typeof uploadImage> =>
  url || !address ? { url } : uploadImage(address);

/** Lets a cut-out be gone on with elsewhere. What can't be uploaded is left out. */
export async function keepInStorage({ tab, urls, oBase64, maskBase64, aiMaskBase64 }: CutoutSessionRecord) {
  const [source, mask, aiMask] = await Promise.all([
    uploadOnce(urls?.oUrl, oBase64),
    uploadOnce(undefined, maskBase64),
    uploadOnce(urls?.aiMaskBaseUrl, aiMaskBase64),
  ]);
  const ownMask = tab === 'manualCutout' ? { manualMaskBaseUrl: mask.url } : { autoMaskBaseUrl: mask.url };
  return { oUrl: source.url, aiMaskBaseUrl: aiMask.url, ...ownMask };
}
