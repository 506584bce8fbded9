export interface VisibleExtent {
  width: number;
  height: number;
  scale: number;
  pixelPerUnit: number;
}

/** Step of rulers and grid, in units, for what is visible. */
export function chooseGridStep({ width, height, scale, pixelPerUnit }: VisibleExtent): number {
  const extent = Math.min(width, height) / scale / pixelPerUnit;
  if (extent <= 20) return 1;
  if (extent <= 140) return 10;
  if (extent <= 1000) return 100;
  return extent <= 10000 ? 500 : 10000;
}
