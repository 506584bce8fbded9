import type { CanvasRecord } from '@/canvas/formats/stored-canvas';

export const hasElementOf = (canvases: readonly CanvasRecord[], types: readonly string[]): boolean =>
  canvases.some(({ displays = [] }) => displays.some(({ type }) => types.includes(type ?? '')));
