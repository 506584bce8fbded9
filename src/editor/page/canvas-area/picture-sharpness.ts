import { hasEditPanel } from '@/project/open-edit-panel';
import { EditDragglePanelType } from '@/project/stores/edit-panel-store';
import { t, type TextKey } from '@/texts';

const POOR = 150;
const FAIR = 300;

export function colorOfDpi(dpi: number): string | undefined {
  if (dpi < POOR) return '#fa2730';
  return dpi < FAIR ? '#ff7d22' : undefined;
}

/** Nobody is sent to a tool that isn't offered. */
export const canEnhance = (): boolean => hasEditPanel(EditDragglePanelType.Enhance);

/** The text before and after its value. */
export const aroundValue = (key: TextKey): string[] => t(key, { value: '\u0000' }).split('\u0000');
