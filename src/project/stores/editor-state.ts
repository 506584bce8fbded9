import { defineStore } from 'pinia';
import { editorGetters } from './editor/getters';
import { createEditorState } from './editor/state';

/** What the editor holds and shows. What is done with it stands in `editor/`; pages have both in `useEditorStore`. */
export const useEditorState = defineStore('editorState', () => {
  const state = createEditorState();
  return { ...state, ...editorGetters(state) };
});
