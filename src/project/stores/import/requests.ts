import type { PlaceOptions } from '@/canvas/q-canvas/resource-loading';
import type { EditorResource } from '@/io/import/editor-resource';

export type ImportRequest = PlaceOptions;

export interface OpenImageOptions extends Pick<
  PlaceOptions,
  'offsetX' | 'offsetY' | 'findPlace' | 'width' | 'height' | 'fitToViewPort'
> {
  file: File | string;
  /** Whether a drawing's colours become layers; true when absent. */
  parseColor?: boolean;
  fitSize?: { width?: number; height?: number };
  source?: string;
  resourceOrigin?: string;
  traceInfo?: unknown;
  /** The middle of the view is the place, not the offsets; true when absent. */
  isAlignToViewCenter?: boolean;
  /** What was read already. */
  fileToResMap?: ReadonlyMap<File | string, EditorResource>;
  skipMaterialLoading?: boolean;
  checkImageQuality?: boolean;
}
