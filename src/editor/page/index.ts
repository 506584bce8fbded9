/** The project view. `startEditorPage` puts it on the page, once all areas have added their features. */
export { startEditorPage } from './start';
