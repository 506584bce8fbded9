/** A number without a unit means pixels. */
export function toLength(size: number | string): string;
export function toLength(size?: number | string): string | undefined;
export function toLength(size?: number | string): string | undefined {
  if (size === undefined || size === '') return undefined;
  return Number.isFinite(Number(size)) ? `${Number(size)}px` : String(size);
}
