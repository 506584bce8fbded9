import { gtmBackgroundVisible } from '@/platform/analytics/editor-events';
import { neighbours } from '@/project/neighbours';
import { useEditorStore } from '@/project/stores/editor-store';
import { defineCommands } from '@/project/command';

const editor = () => useEditorStore();

const canvasEntry = () => editor().canvasList.find(({ id }) => id === editor().currentId);

export const viewCommands = defineCommands({
  zoomIn: {
    labelKey: 'editor.context_menu.zoom_in',
    hotkey: 'ZoomIn',
    run: () => editor().editorIncreaseScaled(true),
  },
  zoomOut: {
    labelKey: 'editor.context_menu.zoom_out',
    hotkey: 'ZoomOut',
    run: () => editor().editorIncreaseScaled(false),
  },
  fitView: {
    labelKey: 'editor.operation.zoom_adaptive',
    hotkey: 'FitView',
    run: () => editor().editorSetScaledFit('auto'),
  },
  toggleGrid: { labelKey: 'editor.v1_0.showhide_grid', run: () => editor().toggleGridVisible() },
  showHidden: { labelKey: 'editor.context_menu.show_invisible', run: () => editor().showInvisible() },

  hideBackground: {
    labelKey: 'editor.context_menu.hide_background',
    visible: () => editor().currentState.hasBackground && editor().backgroundVisible,
    run: () => showBackground(false),
  },
  showBackground: {
    labelKey: 'editor.context_menu.show_background',
    visible: () => editor().currentState.hasBackground && !editor().backgroundVisible,
    run: () => showBackground(true),
  },
  deletePhoto: {
    labelKey: 'device.ext.del_local_pic',
    visible: () => Boolean(canvasEntry()?.isHasCloseImg),
    run: () => neighbours.device.ext?.delLocalPic?.(),
  },

  deleteGuide: {
    labelKey: 'editor.v1_0.detele_guideline',
    visible: () => editor().rulerGuideActive,
    run: () => editor().removeRulerGuide('active'),
  },
  deleteAllGuides: {
    labelKey: 'editor.v1_0.detele_all_guidelines',
    visible: () => editor().rulerGuideActive,
    run: () => editor().removeRulerGuide('all'),
  },
});

function showBackground(isShown: boolean): void {
  editor().updateBgVisible(isShown);
  gtmBackgroundVisible({ visible: isShown });
}
