import { QCanvasManager } from '@/project/canvases/registry';
import { transformEnhanceUrlToFile } from '../pictures/result-picture';

export const AI_FILTER_MODIFY_NAME = 'aiFilter';
/** The picture without a filter. */
export const DEFAULT_AI_FILTER_VALUE = 'original';

/** What a bitmap says of its AI filter. It is stored with the project, pictures by their addresses. */
export interface AiFilterData {
  name: typeof AI_FILTER_MODIFY_NAME;
  /** Another one after each change: what can be switched to hangs on it, and undo brings it back. */
  historyKey: string;
  params: {
    filterName: string;
    /** Of the filtered picture; empty without a filter. */
    url: string;
    /** Of the picture before any filter, from which each filter starts. */
    freezeUrl: string;
  };
}

export const isAiFilterData = (data: unknown): data is AiFilterData => {
  const { name, params } = (data ?? {}) as Partial<AiFilterData>;
  return name === AI_FILTER_MODIFY_NAME && typeof params === 'object' && params !== null;
};

export function readFilterData(id: string, canvasId?: string): AiFilterData | undefined {
  const canvas = canvasId === undefined ? QCanvasManager.canvas : QCanvasManager.getCanvas(canvasId);
  const data: unknown = canvas?.getMultiDisplayJSON([id])[0]?.modifyData;
  return isAiFilterData(data) ? data : undefined;
}

/** Filters that a bitmap can be switched to without a new task, by its history key: copies find them, too. */
const results = new Map<string, Map<string, string>>();
/** Data addresses of pictures that have been seen, by their addresses in the storage. */
const pictures = new Map<string, string>();

/** The addresses of what was made for a bitmap, by filter. After a start that is the filter it carries. */
export function filterResultsOf(data: AiFilterData | undefined): ReadonlyMap<string, string> {
  if (!data) return new Map();
  const { filterName, url } = data.params;
  return results.get(data.historyKey) ?? new Map(url ? [[filterName, url]] : []);
}

export function setFilterResults(data: AiFilterData, previous: AiFilterData | undefined): void {
  const { filterName, url } = data.params;
  results.set(data.historyKey, new Map([...filterResultsOf(previous), ...(url ? [[filterName, url] as const] : [])]));
}

export const rememberPicture = (url: string, base64: string): void => void pictures.set(url, base64);

/** Rejects when the picture can't be had. */
export async function preloadPicture(url: string): Promise<string> {
  const base64 = pictures.get(url) ?? (await transformEnhanceUrlToFile(url));
  rememberPicture(url, base64);
  return base64;
}
