/**
 * The project view. `startEditorPage` puts it on the page; before that, other areas hand in what they show
 * (`provideEditorParts`, `provideDesignSection`) and what they answer to (`addProjectMessages`).
 */
export { provideDesignSection } from './design-panel/sections';
export { addProjectMessages, type MessageTable } from './messages';
export { editorParts, provideEditorParts, type EditorParts } from './parts';
export { startEditorPage } from './start';
