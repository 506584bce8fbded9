import { features } from './feature';
import { useEditDragglePanelStore, type EditDragglePanelType } from './stores/edit-panel-store';

const GAP = 4;
const FROM_END = 130;

/** Whether any area has brought what the panel shows. */
export const hasEditPanel = (kind: EditDragglePanelType): boolean => kind !== '' && Boolean(features.editPanels[kind]);

/** Opens a panel over the drawing: below its button when that is in sight, else at the right end of the strip. */
export function openEditPanel(kind: EditDragglePanelType, buttonId: string): void {
  const store = useEditDragglePanelStore();
  const button = document.getElementById(buttonId)?.getBoundingClientRect();
  const strip = document.querySelector('.design-panel')?.getBoundingClientRect();
  store.updateCurrentPanel(kind);
  store.updateActiveBtnPos(
    button?.width
      ? { x: button.left + button.width / 2, y: button.bottom + GAP }
      : { x: (strip?.right ?? 0) - FROM_END, y: strip?.bottom ?? 0 },
  );
}
