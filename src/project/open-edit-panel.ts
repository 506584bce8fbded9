import { features } from './feature';
import { useEditDragglePanelStore, type EditDragglePanelType } from './stores/edit-panel-store';

/** The strip whose buttons open panels marks itself with this attribute. */
const STRIP = '[data-panel-buttons]';
const GAP = 4;
const FROM_END = 130;

/** Whether any area has brought what the panel shows. */
export const hasEditPanel = (kind: EditDragglePanelType): boolean => kind !== '' && Boolean(features.editPanels[kind]);

/** Opens a panel over the drawing: below its button when that is in sight, else at the right end of the strip. */
export function openEditPanel(kind: EditDragglePanelType, buttonId: string): void {
  const store = useEditDragglePanelStore();
  const button = document.getElementById(buttonId)?.getBoundingClientRect();
  const strip = document.querySelector(STRIP)?.getBoundingClientRect();
  store.updateCurrentPanel(kind);
  store.updateActiveBtnPos(
    button?.width
      ? { x: button.left + button.width / 2, y: button.bottom + GAP }
      : { x: (strip?.right ?? 0) - FROM_END, y: strip?.bottom ?? 0 },
  );
}

/** The strip's button at this place, also below the mask of an open panel; none for the one that has opened it. */
export const findPanelButton = ({ clientX, clientY }: MouseEvent): HTMLElement | undefined =>
  document
    .elementsFromPoint(clientX, clientY)
    .map(element => element.closest<HTMLElement>(`${STRIP} button:not(.is-active)`))
    .find(button => button !== null) ?? undefined;
