import { useEditorStore } from '@/project';
import { defineCommands } from '@/project/command';

const editor = () => useEditorStore();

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
});
