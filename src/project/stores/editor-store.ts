import { defineStore } from 'pinia';
import { ref, watch } from 'vue';
import { neighbours } from '../neighbours';
import { canvasCommandActions } from './editor/canvas-commands';
import { canvasListActions } from './editor/canvas-list';
import { clipboardActions } from './editor/copy-and-paste';
import { dialogActions } from './editor/dialogs';
import { elementActions } from './editor/element-operations';
import { editorGetters } from './editor/getters';
import { modeAndSelectionActions } from './editor/modes-and-selection';
import { smartFillActions } from './editor/smart-fill';
import { createEditorState } from './editor/state';
import { thumbnailActions } from './editor/thumbnails';

/** The view's central store: its canvases, the tool in hand, the selection, and what dialogs show. */
export const useEditorStore = defineStore('editorStore', () => {
  const state = createEditorState();
  // The registry of canvases isn't reactive.
  const canvasesChanged = ref(0);
  const getters = editorGetters(state, canvasesChanged);
  // The machine's marker would lie over the pictures that are worked on.
  watch(getters.imageProcessMode, isOpen => neighbours.device.ext?.centralAxis?.updateCentralAxisStatus(!isOpen));
  return {
    ...state,
    ...getters,
    ...canvasListActions(state, canvasesChanged),
    ...modeAndSelectionActions(state),
    ...canvasCommandActions(state),
    ...dialogActions(state),
    ...thumbnailActions(state),
    ...clipboardActions(state),
    ...smartFillActions(state),
    ...elementActions(state),
  };
});

export type EditorStore = ReturnType<typeof useEditorStore>;
