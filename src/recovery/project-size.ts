import type { AssetEntry } from './copy-records';

/** Bytes of the value as the service gets it. */
export function calculateProjectSize(value: unknown): number {
  return new TextEncoder().encode(JSON.stringify(value)).length;
}

/** Bytes of what the records of all canvases name in the storage. */
export function calculateAssetsSize(list: readonly { displays?: readonly AssetEntry[] }[]): number {
  return list.flatMap(({ displays = [] }) => displays).reduce((sum, { size }) => sum + (Number(size) || 0), 0);
}
