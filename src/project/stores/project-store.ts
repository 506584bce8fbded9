import { defineStore } from 'pinia';
import { computed, type Ref } from 'vue';
import { basename } from '@/platform/files/read-file';
import { logger } from '@/platform/logger';
import { RecentProjectsManager } from '@/platform/recent-projects';
import { postMessageToMain } from '@/platform/view-messages';
import { KVX_PROJECT_EXT } from '@/protocol/processing';
import { COMMON_VIEW_EVENT, FileType } from '@/protocol/view-events';
import { useProjectStorage } from '@/recovery/project-storage';
import { QCanvasManager } from '../canvases/registry';
import { KVX_DEFAULT_NAME, type ProjectDocument } from '../document/project-document';
import {
  closeUnchanged,
  closeWinSaveConfirmClose,
  closeWinSaveConfirmNo,
  closeWinSaveConfirmYes,
  discardRecovery,
  projectSaveConfirm,
  updateProjectSaveConfirm,
} from '../close-project';
import { neighbours } from '../neighbours';
import { handleUpdateProjectName, saveProject } from '../document/save';
import { renameFile } from '../document/project-file';
import { loadMachine } from '../open/load-machine';
import { openProject } from '../open/open-project';
import { showCanvases } from '../open/show-canvases';
import { useEditorStore } from './editor-store';
import { buildDocument, takeCover } from '../document/live-document';
import { fileActions } from './project/drop';
import { createProjectState } from './project/state';

const setterOf =
  <Value>(member: Ref<Value>) =>
  (value: Value): void => {
    member.value = value;
  };

/** The tab's project: what it is called, where it lies, and how it is opened, saved and closed. */
export const useProjectStore = defineStore('projectStore', () => {
  const state = createProjectState();
  const { projectID, path, fileType } = state;

  function setFileType(type: FileType = FileType.NEW): void {
    fileType.value = type || FileType.NEW;
    void postMessageToMain(COMMON_VIEW_EVENT.UpdateTabInfo, { id: projectID.value, type: fileType.value });
  }

  /** The file on the disk gets the name, too. */
  async function projectUpdateName(name: string, sync = true): Promise<void> {
    const before = path.value;
    path.value = await renameFile(before, name);
    const isFile = basename(path.value) !== path.value;
    // By its address, the tab is found when the file is opened once more.
    const address = isFile && { url: path.value };
    void postMessageToMain(COMMON_VIEW_EVENT.UpdateTabInfo, { id: projectID.value, name, ...address });
    if (isFile)
      await RecentProjectsManager.getInstance()
        .renameProject(before, { path: path.value, name })
        .catch((error: unknown) => logger.warn('=> recent projects', error));
    await useProjectStorage().handleUpdateProject({ id: projectID.value, name }, sync, '修改项目名称');
  }

  async function getProjectData(): Promise<ProjectDocument> {
    return { ...buildDocument(useEditorStore().canvasList), canvasId: QCanvasManager.id };
  }

  return {
    ...state,
    projectName: computed(() => {
      const name = basename(path.value || KVX_DEFAULT_NAME);
      return name.endsWith(KVX_PROJECT_EXT) ? name.slice(0, -KVX_PROJECT_EXT.length) : name;
    }),

    setFileType,
    setProjectId: setterOf(projectID),
    updateProjectLoading: setterOf(state.projectLoading),
    updateReadCacheStatus: setterOf(state.readCacheFail),
    projectSaveStatus: setterOf(state.status),
    updateProjectFileError: setterOf(state.isProjectFileError),
    updateOpenFailure: setterOf(state.openFailure),
    updatePath: setterOf(path),
    updateProjectPower: setterOf(state.projectPower),
    toggleRequireUpdateVisible: setterOf(state.requireUpdateVisible),
    toggleShowMaxCanvasModal: setterOf(state.showMaxCanvasModal),
    toggleShowUnsupportedDisplayModal: setterOf(state.showUnsupportedDisplayModal),

    projectSave: saveProject,
    handleUpdateProjectName,
    projectSaveConfirm,
    updateProjectSaveConfirm,
    discardRecovery,
    closeUnchanged,
    closeWinSaveConfirmClose,
    closeWinSaveConfirmYes,
    closeWinSaveConfirmNo,
    projectRender: openProject,
    projectParseCanvas: showCanvases,
    projectParseExt: loadMachine,
    ...fileActions(state),
    projectUpdateName,

    async projectSaveToCloud(): Promise<void> {
      await neighbours.cloud.closeProjectUploadToCloud?.();
    },
    async projectNew(): Promise<void> {
      useEditorStore().exitCanvasAllEditing();
      await postMessageToMain(COMMON_VIEW_EVENT.PrepareAddNewTab);
    },
    getProjectData,
    async getDeviceInfo(): Promise<Omit<ProjectDocument, 'canvas' | 'canvasId'>> {
      const { canvas: _canvas, canvasId: _canvasId, ...info } = await getProjectData();
      return info;
    },
    /** The document of one canvas. */
    async projectSaveCanvas(canvasId: string, { cover = true } = {}): Promise<ProjectDocument> {
      const entries = useEditorStore().canvasList.filter(({ id }) => id === canvasId);
      return buildDocument(entries, cover ? await takeCover() : undefined);
    },
  };
});
