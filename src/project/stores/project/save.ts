/*
 * Writes the open project to its file and settles what happens when its tab closes. `projectSave`
 * guards the start and leaves the work to `save`, which builds the document, writes it, and only
 * then updates path, tab, recent projects and saved marks. Both halves share `status` and the
 * promise `running`, so closing can wait for a save under way. `projectSaveConfirm` only asks; the
 * `closeWinSaveConfirm…` actions save or discard and close the tab.
 */
import {
  COMMON_VIEW_EVENT,
  FileType,
  isInBrowser,
  logger,
  postMessageToMain,
  PROJECT_STATUS,
  RecentProjectsManager,
  trackSave,
  useMessageStore,
} from '@/platform';
import { useCloudStorageActionStore } from '@/recovery/change-recorder';
import { useProjectStorage } from '@/recovery/project-storage';
import { useCloudSyncQueueStore } from '@/recovery/sync-queue-store';
import { readCopyState } from '@/recovery/unsaved-mark';
import { BaseProjectManager } from '../../document/base-project-manager';
import type { ProjectDocument } from '../../document/project-document';
import { ProjectManager } from '../../document/project-manager';
import { prepareDocument } from '../../document/write-document';
import { neighbours } from '../../neighbours';
import { flushProjectStatus, noteSaved, projectRevision, updateProjectStatus } from '../../project-status';
import { useCacheStore } from '../cache-store';
import { useEditorStore } from '../editor-store';
import { useProjectStore } from '../project-store';
import { buildDocument, isProjectChanged, isProjectOpen, takeCover, visibleCanvases } from './document';
import type { ConfirmComp, ProjectState } from './state';

const CONFIRM = { title: 'component.modal.confirm_title', content: 'component.modal.confirm_save' };
export type SaveAnswer = 'yes' | 'no' | 'cancel';

/** What only a file has: the grid and the tables of batch designs. */
function withFileParts(document: ProjectDocument): ProjectDocument {
  const { gridOptions } = useEditorStore();
  const canvas = document.canvas.map(record => {
    const data = neighbours.batchTemplate.getSaveData?.({ canvasId: record.id });
    // An empty answer such as `{}` counts as none, and the spread below then leaves the key
    // `batchData` out altogether.
    const batchData =
      data && Object.keys(data).length ? { varList: data.varList, importData: data.importData } : undefined;
    return {
      ...record,
      extendInfo: { ...record.extendInfo, gridOptions: { ...gridOptions } },
      ...(batchData && { batchData }),
    };
  });
  return { ...document, canvas };
}

const tellFailure = () =>
  useMessageStore().pushMessage({
    key: 'saveFailed',
    type: 'error',
    contentI18nKey: 'editor.project.save_failed',
    options: { duration: 8000, keepAliveOnHover: true },
  });

/** Saving the project, and what has to be decided before its tab closes. */
export const saveActions = (state: ProjectState) => {
  const { status, path, projectID, confirmComp } = state;

  // Takes the name from between the last separator of either kind and the last dot:
  // `C:\work\lamp.v2.abc` gives `lamp.v2`. A returned name means that a cloud project was saved as
  // a copy: its own path, tab and stored name stay, and the name is only for the recent projects.
  async function handleUpdateProjectName(written: string, saveAs = false): Promise<string | undefined> {
    const file = written.slice(Math.max(written.lastIndexOf('/'), written.lastIndexOf('\\')) + 1);
    const name = file.includes('.') ? file.slice(0, file.lastIndexOf('.')) : file;
    if (saveAs && useCloudSyncQueueStore().cloudProjectId) return name;
    path.value = written;
    void postMessageToMain(COMMON_VIEW_EVENT.UpdateTabInfo, { id: projectID.value, url: written, name });
    await useProjectStorage().handleUpdateProject({ id: projectID.value, name }, true, '修改项目名称');
    return undefined;
  }

  // Each way out of `save` passes here, because a status left at SAVING would make `projectSave`
  // refuse all later calls.
  const end = (result: boolean, report: Record<string, unknown>): boolean => {
    status.value = result ? PROJECT_STATUS.SAVED : PROJECT_STATUS.CANCEL;
    trackSave({ result: result ? 'success' : 'fail', ...report });
    return result;
  };

  async function remember(written: string, document: ProjectDocument, fileSize: number, copyName?: string) {
    const extID = document.extName || document.extId;
    const name = copyName ?? useProjectStore().projectName;
    try {
      await RecentProjectsManager.getInstance().upsertProjectWithLimit({
        ...{ name, path: written, thumbnail: document.cover, fileSize, extID },
      });
    } catch (error) {
      // The file is already written by now; a throw from here would make `save` report it as
      // failed.
      logger.warn('=> recent projects', error);
    }
  }

  let running: Promise<boolean> | undefined;

  // Gives `undefined` while a save is running, and `false` if no project is open or the save
  // failed or was cancelled. No await lies between checking the status and setting it, so two
  // calls can't both start.
  async function projectSave(saveAs = false): Promise<boolean | undefined> {
    if (status.value === PROJECT_STATUS.SAVING) return undefined;
    if (!isProjectOpen()) return false;
    useEditorStore().exitCanvasAllEditing();
    status.value = PROJECT_STATUS.SAVING;
    running = save(saveAs);
    return running;
  }

  async function save(saveAs: boolean): Promise<boolean> {
    const canvases = visibleCanvases();
    const report: Record<string, unknown> = { saveAs, canvasLength: canvases.length };
    try {
      const cover = await takeCover();
      // What the user does from here on isn't in the file.
      const revision = projectRevision();
      // No await lies between reading the revision and building, so the number belongs to exactly
      // this content.
      const document = buildDocument(canvases, cover);
      const projectData = withFileParts(document);
      const { size, ...content } = await prepareDocument(projectData);
      report.size = size;
      const written = await ProjectManager.saveStringContent({ ...content, projectData, path: path.value, saveAs });
      // Cancelling is no error, so no message is shown. A missing path is one, except in the
      // browser, where it counts as success but skips the steps that need a path.
      if (written === 'CANCEL') return end(false, report);
      if (written === undefined && !isInBrowser) {
        tellFailure();
        return end(false, report);
      }
      report.canvasInfo = { displayNum: document.canvas.map(({ displays }) => displays.length) };
      if (written === undefined) return end(true, report);

      const isCloudProject = Boolean(useCloudSyncQueueStore().cloudProjectId);
      const copyName = await handleUpdateProjectName(written, saveAs);
      logger.info('project saved', written);
      await remember(written, document, size, copyName);
      if (!isCloudProject) {
        ProjectManager.noteUnchanged(document);
        noteSaved();
        // Suppose the revision was 7 when the document was built and is 8 now: if the project also
        // still counts as changed, the recovery copy isn't noted as saved and the status is passed
        // on as changed.
        const isChangedSince = projectRevision() !== revision && isProjectChanged();
        if (!isChangedSince) await useCloudStorageActionStore().noteSaved();
        updateProjectStatus(projectID.value, isChangedSince);
      }
      // Saving a copy of a cloud project leaves the open one as it was, so its file type stays
      // too.
      if (!(saveAs && isCloudProject)) useProjectStore().setFileType(FileType.LOCAL);
      return end(true, report);
    } catch (error) {
      logger.error('=> project save', error);
      tellFailure();
      return end(false, report);
    }
  }

  // ---- closing

  function updateProjectSaveConfirm(question: ConfirmComp): void {
    confirmComp.value = question;
  }

  // `false` means that there was nothing to ask, unlike 'no' and 'cancel', which the user gives.
  // Otherwise the promise stays open until one of the three callbacks runs; it neither hides the
  // dialog nor saves.
  function projectSaveConfirm(): Promise<SaveAnswer | false> {
    if (!isProjectChanged()) return Promise.resolve(false);
    return new Promise(resolve => {
      const answer = (given: SaveAnswer) => () => resolve(given);
      const confirm = { yes: answer('yes'), no: answer('no'), cancel: answer('cancel') };
      updateProjectSaveConfirm({ show: true, ...CONFIRM, confirm });
    });
  }

  /** Nothing of the project is needed any more. */
  async function discardRecovery(): Promise<void> {
    await useCloudStorageActionStore().stop();
    await useProjectStorage().handleDeleteProjectAllData();
    await useCacheStore().clearProjectCache();
  }

  /** There is nothing to save; but a project that has not come back yet after a crash keeps its copy. */
  async function closeUnchanged(): Promise<void> {
    // With a project open the copy state isn't read at all; the copy stays only if none is open
    // and it is marked 'unsaved'.
    if (isProjectOpen() || (await readCopyState(projectID.value)) !== 'unsaved') await discardRecovery();
  }

  // Without an exact `true` this only hides the question. The message that closes the tab comes
  // last, after the cache is cleared and the status is flushed, since later work might not get to
  // run.
  async function closeWinSaveConfirmClose(closeTab?: boolean): Promise<void> {
    updateProjectSaveConfirm({ show: false, ...CONFIRM });
    if (closeTab !== true) return;
    BaseProjectManager.reset();
    ProjectManager.reset();
    await useCacheStore().clearProjectCache();
    flushProjectStatus();
    await postMessageToMain(COMMON_VIEW_EVENT.CloseTab, { id: projectID.value });
  }

  async function closeWinSaveConfirmYes(): Promise<void> {
    try {
      // A large project may still be on its way to the disk.
      if (status.value === PROJECT_STATUS.SAVING) await running;
      // The save that was awaited holds an older state, so another one follows whatever its
      // result. A cancelled or failed save returns here, before anything is discarded, and the tab
      // stays open.
      if (!(await projectSave())) return;
      // Edits that were made while the file was written.
      if (isProjectChanged() && !(await projectSave())) return;
      await discardRecovery();
      await closeWinSaveConfirmClose(true);
    } catch (error) {
      logger.error('=> save before closing', error);
      throw new Error('sure open file error.', { cause: error });
    }
  }

  async function closeWinSaveConfirmNo(): Promise<void> {
    await discardRecovery();
    await closeWinSaveConfirmClose(true);
  }

  return {
    ...{
      projectSave,
      handleUpdateProjectName,
      projectSaveConfirm,
      updateProjectSaveConfirm,
      discardRecovery,
      closeUnchanged,
    },
    ...{ closeWinSaveConfirmClose, closeWinSaveConfirmYes, closeWinSaveConfirmNo },
  };
};
