import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import type { ElementRecord } from '../model/record';

/** Older versions know only the other filters: these two are stored beside them. */
const LATER_FILTERS = ['halftone', 'colorSeparation'];

export class CanvasJsonConverter {
  static #instance: CanvasJsonConverter | undefined;
  static getInstance(): CanvasJsonConverter {
    return (this.#instance ??= new CanvasJsonConverter());
  }

  convertCanvasJSON(records: readonly ElementRecord[]): ElementRecord[] {
    return records.map(record => (record.type === DISPLAY_TYPE.BITMAP ? this.adaptBitmapData(record) : record));
  }

  adaptBitmapData(record: ElementRecord): ElementRecord {
    const filters: string[] = record.filterList ?? [];
    return {
      ...record,
      filterList: filters.filter(filter => !LATER_FILTERS.includes(filter)),
      filterList_V2: filters.filter(filter => LATER_FILTERS.includes(filter)),
    };
  }
}

/** One list of filters again. Some files name the later ones in both. */
export function joinFilterLists(record: ElementRecord): ElementRecord {
  const { filterList = [], filterList_V2, ...rest } = record;
  return { ...rest, filterList: [...new Set([...filterList, ...(filterList_V2 ?? [])])] };
}

/** A picture as its element reads it; all others as they are. */
export function readBitmapFilters(record: ElementRecord): ElementRecord {
  return record.type === DISPLAY_TYPE.BITMAP && record.filterList_V2 ? joinFilterLists(record) : record;
}
