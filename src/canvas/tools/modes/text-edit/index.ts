export { TextEditMetrics } from './text-edit-metrics';
export { TextEditMode } from './text-edit-mode';
export { TextEditOverlay } from './text-edit-overlay';
export { TextEditPlugin, type TextEditOptions } from './text-edit-plugin';
