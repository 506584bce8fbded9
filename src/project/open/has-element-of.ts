import type { CanvasRecord } from '@/canvas/formats/stored-canvas';
import { withMasks } from '@/canvas/model/record';

export const hasElementOf = (canvases: readonly CanvasRecord[], types: readonly string[]): boolean =>
  canvases.some(({ displays = [] }) => withMasks(displays).some(({ type }) => types.includes(type ?? '')));
