import { logCloud, type Row } from './cloud-database';

/** Bytes of the value as the service gets it. */
export function calculateProjectSize(value: unknown): number {
  try {
    return new TextEncoder().encode(JSON.stringify(value)).length;
  } catch (error) {
    logCloud('error', 'Failed to calculate project data size', { error, method: 'calculateProjectSize' });
    return 0;
  }
}

export function calculateAssetsSize(list: unknown): number {
  if (!Array.isArray(list)) return 0;
  const entries = (list as Row[]).flatMap(({ displays }) => Object.values<Row>(displays ?? {}));
  return entries.reduce((sum, { size }) => sum + (Number(size) || 0), 0);
}
