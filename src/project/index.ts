/**
 * The project of a tab: its document, its stores, its history, and its way to and from the disk.
 *
 * A page calls `setUpProject` once, then `setupPageLoaded`. Areas that the project works with hand themselves in with
 * `addFeature`.
 */
export * from './canvas-pictures';
export * from './clipboard/q-clipboard';
export { renderClipboardFile, renderClipboardText } from './clipboard/render-clipboard';
export * from './colours';
export { VERSION } from './document/build';
export type * from './document/project-document';
export { ProjectManager } from './document/project-manager';
export * from './editor-constants';
export * from './project-glue';
export { fontManager } from './fonts';
export { restoreCanvasSelectedObjectInfo } from './history/canvas-commands';
export { useCanvasOperation } from './history/canvas-operation';
export { useEditorOperation, useExtOperation } from './history/editor-operation';
export { HistoryManager, type OperationRecord } from './history/history-manager';
export { useDeviceOperation, useMaterialOperation } from './history/material-operation';
export { useModeOperation } from './history/mode-operation';
export { useOperationStore } from './history/operation-store';
export { useParameterPanelOperation } from './history/parameter-operation';
export type { Command, CommandSource } from './command';
export * from './device-values';
export { addFeature, features, type Feature } from './feature';
export { byLastUse } from './last-used';
export * from './neighbours';
export type * from './processing-data-source';
export { setupPageLoaded } from './open/open-tab-project';
export { tabIsThere } from './open/own-tab';
export { keepWork } from './keep-work';
export { flushProjectStatus, updateProjectStatus } from './project-status';
export { setUpProject } from './set-up-project';
export * from './stores/bitmap-store';
export { useBitmapCloudStore } from './stores/bitmap-cloud-store';
export { useCacheStore } from './stores/cache-store';
export * from './stores/device-stores';
export { getDefaultAttrs, useDisplayStore, type DisplayAttributes } from './stores/display-store';
export { useEditorStore, type EditorStore } from './stores/editor-store';
export { isAllowCopyAndPaste } from './stores/editor/copy-and-paste';
export { SCOPE_TYPES } from './stores/editor/getters';
export type * from './stores/editor/state';
export { useEmbedPageNewStore } from './stores/embed-page-new-store';
export { embedPagePanel, useEmbedPageStore, vivraPanel } from './stores/embed-page-store';
export { LossFontProcessMode, useFontStore } from './stores/font-store';
export { DEFAULT_IMPORT_DISPLAY_OFFSET, useImportStore } from './stores/import-store';
export type { OpenImageOptions } from './stores/import/requests';
export { useLocaleStore } from './stores/locale-store';
export { useObjectStyleStore } from './stores/object-style-store';
export * from './stores/panel-stores';
export * from './stores/processing-param-store';
export { useProjectStore } from './stores/project-store';
export { reportProjectStatus } from './document/live-document';
export type { ConfirmComp } from './stores/project/state';
export { useSettingStore } from './stores/setting-store';
export { useUserStore } from './stores/user-store';
export * from './text-attributes';
export * from './traced-paths';
