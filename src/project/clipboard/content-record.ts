import type { GroupMap } from '@/canvas/contracts';
import { checkElementRecords } from '@/canvas/model/check-record';
import { isPlainRecord } from '@/canvas/model/deep-copy';
import type { ElementRecord } from '@/canvas/model/record';
import { parseObject } from '@/platform/files/map-json';
import type { ElementParameters } from '@/protocol/element-parameters';
import type { CopiedParameters } from '../processing-data-source';

/** What a copy or a cut puts on the clipboard. */
export interface ContentRecord {
  clipType: 'copy' | 'cut';
  contentID: string;
  canvasId: string;
  data: ElementRecord[];
  /** How a copy was triggered. */
  type?: string;
  groupTags: string[];
  pasteGroupMap: GroupMap;
  subOpMode: string | null;
  effectData: unknown;
  processing?: CopiedParameters;
  /** Another view has copied it, maybe from a project that began as the same file and has the same ids. */
  isFromElsewhere?: boolean;
  /** It is just being pasted: what is added now is this. */
  isArriving?: boolean;
  [key: string]: unknown;
}

/** An address elsewhere, or a drawing: a few lines of one can keep the page busy for ever. */
const NO_PICTURE = /^\s*(?:(?:[a-z][a-z\d+.-]*:)?\/\/|data:image\/svg)/i;
const PICTURE_MEMBERS = ['base64', 'currentUrl', 'url', 'src', 'originBase64'];

/** Any page can write our paragraph: a pasted picture must bring its pixels and never makes us fetch an address. */
function dropRemotePictures(record: ElementRecord): boolean {
  for (const key of PICTURE_MEMBERS) {
    const value = record[key];
    if (typeof value !== 'string' || !NO_PICTURE.test(value)) continue;
    if (key === 'base64') return false;
    delete record[key];
  }
  if (record.mask && !dropRemotePictures(record.mask)) record.mask = null;
  return true;
}

/** Of elements that have some. The numbers are checked with the element's own defaults beside them. */
function readProcessing(processing: unknown): CopiedParameters | undefined {
  if (!isPlainRecord(processing) || !isPlainRecord(processing.displays)) return undefined;
  const isSound = (record: unknown) =>
    isPlainRecord(record) &&
    typeof record.processingType === 'string' &&
    isPlainRecord(record.data) &&
    Object.values(record.data).every(part => isPlainRecord(part) && isPlainRecord(part.parameter));
  const displays = Object.entries(processing.displays).filter(([, record]) => isSound(record));
  return {
    machine: String(processing.machine),
    material: processing.material,
    mode: processing.mode,
    displays: Object.fromEntries(displays) as Record<string, ElementParameters>,
  };
}

/** Nothing for text that isn't a sound record of ours. */
export function readContentRecord(text: string): ContentRecord | undefined {
  let content: Partial<ContentRecord> | null;
  try {
    content = parseObject<Partial<ContentRecord> | null>(text);
  } catch {
    return undefined;
  }
  if (!content || typeof content !== 'object' || typeof content.canvasId !== 'string' || !content.canvasId)
    return undefined;
  if (!Array.isArray(content.data)) return undefined;
  const data = checkElementRecords(content.data).records.filter(dropRemotePictures);
  const { groupTags, pasteGroupMap, subOpMode, effectData, contentID } = content;
  return {
    ...content,
    clipType: content.clipType === 'cut' ? 'cut' : 'copy',
    contentID: typeof contentID === 'string' ? contentID : '',
    canvasId: content.canvasId,
    data,
    groupTags: Array.isArray(groupTags) ? groupTags.filter(tag => typeof tag === 'string') : [],
    pasteGroupMap: pasteGroupMap && typeof pasteGroupMap === 'object' ? pasteGroupMap : {},
    subOpMode: typeof subOpMode === 'string' ? subOpMode : null,
    effectData: effectData ?? null,
    processing: readProcessing(content.processing),
  };
}
