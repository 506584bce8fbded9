/** The project view. `startEditorPage` puts it on the page, once all areas have added their features. */
export { ColorBlock, ColorPalette, FillStrokeStyleBase } from './paint';
export { default as EditToolInfoPanel } from './measuring/edit-tool-info-panel.vue';
export { emptyMeasurement, useToolInfoStore } from './measuring/tool-info-store';
export { useMeasuring } from './measuring/use-measuring';
export { ContextMenu, MenuItem, SubContextMenu } from './context-menu';
export { startEditorPage } from './start';
