/*
 * Gathers the project's reactive state and the operations on it into one Pinia store, so that
 * callers need a single entry point. The refs come from the project state store and are handed out
 * as they are, next to small setters that write straight into them; a write here is therefore seen
 * by whoever else uses that state. Opening, saving, closing and dropping are delegated to
 * functions of other modules. The few actions with a body here build documents from the live
 * canvases, finish the cloud upload or ask for a new tab.
 */
import { defineStore, storeToRefs } from 'pinia';
import type { Ref } from 'vue';
import { postMessageToMain } from '@/platform/view-messages';
import { COMMON_VIEW_EVENT } from '@/protocol/view-events';
import { QCanvasManager } from '../canvases/registry';
import {
  closeUnchanged,
  closeWinSaveConfirmClose,
  closeWinSaveConfirmNo,
  closeWinSaveConfirmYes,
  discardRecovery,
  projectSaveConfirm,
} from '../close-project';
import { buildCanvasDocument, buildDocument, takeCover } from '../document/live-document';
import type { ProjectDocument } from '../document/project-document';
import { projectUpdateName } from '../document/rename-project';
import { handleUpdateProjectName, saveProject } from '../document/save';
import { neighbours } from '../neighbours';
import { loadMachine } from '../open/load-machine';
import { openProject } from '../open/open-project';
import { showCanvases } from '../open/show-canvases';
import { showQuestion } from '../question';
import { useEditorState } from './editor-state';
import { exitCanvasAllEditing } from './editor/modes-and-selection';
import { useProjectState } from './project-state';
import { fileActions } from './project/drop';

/**
 * The value is assigned as it comes: these setters keep no rule beyond the type of their ref.
 */
const setterOf =
  <Value>(member: Ref<Value>) =>
  (value: Value): void => {
    member.value = value;
  };

/** All that pages and machines' packages know of the tab's project, and how it is opened, saved and closed. */
export const useProjectStore = defineStore('projectStore', () => {
  const project = useProjectState();
  // storeToRefs leaves actions out, which is why setFileType is taken from the store itself below.
  const state = storeToRefs(project);
  async function getProjectData(): Promise<ProjectDocument> {
    // canvasId stands last, so it wins over one that buildDocument may bring.
    return { ...buildDocument(useEditorState().canvasList), canvasId: QCanvasManager.id };
  }

  return {
    ...state,
    setFileType: project.setFileType,
    setProjectId: setterOf(state.projectID),
    updateProjectLoading: setterOf(state.projectLoading),
    updateReadCacheStatus: setterOf(state.readCacheFail),
    projectSaveStatus: setterOf(state.status),
    updateProjectFileError: setterOf(state.isProjectFileError),
    updateOpenFailure: setterOf(state.openFailure),
    updatePath: setterOf(state.path),
    updateProjectPower: setterOf(state.projectPower),
    toggleRequireUpdateVisible: setterOf(state.requireUpdateVisible),
    toggleShowMaxCanvasModal: setterOf(state.showMaxCanvasModal),
    toggleShowUnsupportedDisplayModal: setterOf(state.showUnsupportedDisplayModal),

    projectSave: saveProject,
    handleUpdateProjectName,
    projectSaveConfirm,
    updateProjectSaveConfirm: showQuestion,
    discardRecovery,
    closeUnchanged,
    closeWinSaveConfirmClose,
    closeWinSaveConfirmYes,
    closeWinSaveConfirmNo,
    projectRender: openProject,
    projectParseCanvas: showCanvases,
    projectParseExt: loadMachine,
    ...fileActions(),
    projectUpdateName,

    async projectSaveToCloud(): Promise<void> {
      // Where the cloud neighbour hasn't provided this function, the call resolves without doing
      // anything.
      await neighbours.cloud.closeProjectUploadToCloud?.();
    },
    async projectNew(): Promise<void> {
      exitCanvasAllEditing();
      await postMessageToMain(COMMON_VIEW_EVENT.PrepareAddNewTab);
    },
    getProjectData,
    async getDeviceInfo(): Promise<Omit<ProjectDocument, 'canvas' | 'canvasId'>> {
      // The whole document is built first and its canvases are then dropped, so this does the same
      // work as getProjectData.
      const { canvas: _canvas, canvasId: _canvasId, ...info } = await getProjectData();
      return info;
    },
    /** The document of one canvas. */
    projectSaveCanvas: async (canvasId: string, { cover = true } = {}): Promise<ProjectDocument> =>
      buildCanvasDocument(canvasId, cover ? await takeCover() : undefined),
  };
});
