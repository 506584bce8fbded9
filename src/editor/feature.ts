import type { Feature } from '@/project/feature';
import { FillStyle, LineStyle } from './page/paint';

/** Panels of the editor itself that float over the drawing. */
export const editor: Feature = {
  editPanels: { FillStyle, LineStyle },
};
