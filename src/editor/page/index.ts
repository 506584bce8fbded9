/**
 * The project view. `startEditorPage` puts it on the page; before that, other areas hand in what they show
 * (`provideEditorParts`, `provideDesignSection`) and what they answer to (`addProjectMessages`).
 */
export { ColorBlock, ColorPalette, FillStrokeStyleBase } from './paint';
export { default as EditToolInfoPanel } from './measuring/edit-tool-info-panel.vue';
export { emptyMeasurement, useToolInfoStore } from './measuring/tool-info-store';
export { useMeasuring } from './measuring/use-measuring';
export { ContextMenu, MenuItem, SubContextMenu } from './context-menu';
export { provideDesignSection } from './design-panel/sections';
export { addProjectMessages, type MessageTable } from './messages';
export { editorParts, provideEditorParts, type EditorParts } from './parts';
export { startEditorPage } from './start';
