import type { ElementRecord } from '@/canvas/model/record';

const LONGEST_INLINE = 15000;
const RESOURCE_FILE = /^[\w-]+\/[\w-]+\.akvx$/;

/** What of an element may be too large for its record. */
export const RESOURCE_FIELDS = ['base64', 'dPath'] as const;

export const isResourceOversize = (value: unknown): value is string =>
  typeof value === 'string' && value.length > LONGEST_INLINE;

export const isRemoteResource = (value: unknown): value is string =>
  typeof value === 'string' && /^https?:/i.test(value);

/** Its picture or path still lies in the storage, which has refused it. */
export const lacksContent = (record: ElementRecord | null): boolean =>
  RESOURCE_FIELDS.some(field => isRemoteResource(record?.[field]));

/** A file of ours; path data such as "M0.5 0L10 10" is none. */
export const isCustomerFile = (value: unknown): value is string =>
  typeof value === 'string' && value.length < 300 && RESOURCE_FILE.test(value);

/** The name of a file in the project's folder. */
export function isLocalResource(value: unknown): value is string {
  if (typeof value !== 'string' || value.length > 300 || /^(?:http|data:)/i.test(value)) return false;
  return value.includes('.') && !value.includes('\n');
}

/** Stands before the ids of table cells in the names of their resources. */
export const BATCH_PREFIX = 'bt_';

export interface BatchCell {
  resourceId?: string;
  sourceData?: { base64?: unknown; svg?: unknown };
  [field: string]: unknown;
}

/** The cells of all tables of a batch design that have a picture or drawing, with the name of what they hold. */
export function* batchCellsOf(batchData: any): Generator<{ cell: BatchCell; field: 'base64' | 'svg' }> {
  for (const source of Object.values(batchData?.importData ?? {}) as ({ data?: BatchCell[] } | null)[])
    for (const cell of source?.data ?? [])
      if (cell?.sourceData) yield { cell, field: cell.sourceData.base64 ? 'base64' : 'svg' };
}
