import type { BitmapResource } from '@/canvas/formats/load-bitmap';
import type { SvgResource } from '@/canvas/formats/svg-import/load-svg';

/** What was read from one file, under the name of the canvas's loader that takes it. */
export interface EditorResource {
  name: string;
  data: BitmapResource | SvgResource | null;
}
