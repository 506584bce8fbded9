import { EditDragglePanelType, useEditDragglePanelStore } from './stores/edit-panel-store';
import { ExtraApp, useExtraAppStore } from './stores/extra-app-store';

const APPS_WITHOUT_ACTION: readonly ExtraApp[] = [ExtraApp.None, ExtraApp.MeasureTool];
const PANELS_WITH_ACTION: readonly EditDragglePanelType[] = [
  EditDragglePanelType.Outline,
  EditDragglePanelType.PathSimplify,
  EditDragglePanelType.ScreenImageProcessing,
];

/** The look of the main button beside the drawing: what floats over it may have a green one of its own, which comes first. */
export function mainButtonType(): 'primary' | 'default' {
  const panel = useEditDragglePanelStore();
  const hasAction =
    !APPS_WITHOUT_ACTION.includes(useExtraAppStore().activePanel) ||
    (panel.editDragglePanelVisible && PANELS_WITH_ACTION.includes(panel.activePanel));
  return hasAction ? 'default' : 'primary';
}
