import { defineStore, storeToRefs } from 'pinia';
import { watch } from 'vue';
import { neighbours } from '../neighbours';
import { backgroundActions } from './editor/background';
import { canvasCommandActions } from './editor/canvas-commands';
import * as canvasList from './editor/canvas-list';
import * as canvasSteps from './editor/canvas-steps';
import { clipboardActions } from './editor/copy-and-paste';
import * as dialogs from './editor/dialogs';
import { elementActions } from './editor/element-operations';
import * as modesAndSelection from './editor/modes-and-selection';
import * as pendingChanges from './editor/pending-changes';
import { smartFillActions } from './editor/smart-fill';
import { canvasThumbnailActions } from './editor/canvas-thumbnails';
import { thumbnailActions } from './editor/thumbnails';
import { useEditorState } from './editor-state';

/**
 * All that pages and machines' packages know of the editor, in one store. The project itself imports what stands in
 * `editor/`.
 */
export const useEditorStore = defineStore('editorStore', () => {
  const state = storeToRefs(useEditorState());
  // The machine's marker would lie over the pictures that are worked on.
  watch(state.imageProcessMode, isOpen => neighbours.device.ext?.centralAxis?.updateCentralAxisStatus(!isOpen));
  return {
    ...state,
    ...canvasList,
    ...canvasSteps,
    ...modesAndSelection,
    ...dialogs,
    ...pendingChanges,
    ...canvasCommandActions(state),
    ...backgroundActions(state),
    ...thumbnailActions(state),
    ...canvasThumbnailActions(state),
    ...clipboardActions(state),
    ...smartFillActions(state),
    ...elementActions(state),
  };
});

export type EditorStore = ReturnType<typeof useEditorStore>;
