import { trackSave } from '@/platform/analytics/application-events';
import { isInBrowser } from '@/platform/bridge';
import { logger } from '@/platform/logger';
import { useMessageStore } from '@/platform/message-store';
import { RecentProjectsManager } from '@/platform/recent-projects';
import { PROJECT_STATUS } from '@/project/editor-constants';
import { FileType } from '@/protocol/view-events';
import { useCloudStorageActionStore } from '@/recovery/change-recorder';
import { useProjectStorage } from '@/recovery/project-storage';
import { useCloudSyncQueueStore } from '@/recovery/sync-queue-store';
import { neighbours } from '../neighbours';
import { noteSaved, projectRevision, updateProjectStatus } from '../project-status';
import { useEditorState } from '../stores/editor-state';
import { exitCanvasAllEditing } from '../stores/editor/modes-and-selection';
import { changesEnd } from '../stores/editor/pending-changes';
import { useProjectState } from '../stores/project-state';
import { tellTab } from '../tell-tab';
import { buildDocument, isProjectChanged, isProjectOpen, takeCover, visibleCanvases } from './live-document';
import { noteUnchanged } from './opened-document';
import { prepareDocument } from './prepare';
import type { ProjectDocument } from './project-document';
import { saveStringContent } from './project-file';

/** What only a file has: the grid and the tables of batch designs. */
async function withFileParts(document: ProjectDocument): Promise<ProjectDocument> {
  const gridOptions = { ...useEditorState().gridOptions };
  const canvas = document.canvas.map(async record => {
    const data = await neighbours.batchTemplate.getSaveData?.({ canvasId: record.id, asFiles: true });
    const batchData =
      data && Object.keys(data).length ? { varList: data.varList, importData: data.importData } : undefined;
    return {
      ...record,
      extendInfo: { ...record.extendInfo, gridOptions },
      ...(batchData && { batchData }),
    };
  });
  return { ...document, canvas: await Promise.all(canvas) };
}

const tellFailure = () =>
  useMessageStore().pushMessage({
    key: 'saveFailed',
    type: 'error',
    contentI18nKey: 'editor.project.save_failed',
    options: { duration: 8000, keepAliveOnHover: true },
  });

export async function handleUpdateProjectName(written: string, saveAs = false): Promise<string | undefined> {
  const file = written.slice(Math.max(written.lastIndexOf('/'), written.lastIndexOf('\\')) + 1);
  const name = file.includes('.') ? file.slice(0, file.lastIndexOf('.')) : file;
  if (saveAs && useCloudSyncQueueStore().cloudProjectId) return name;
  useProjectState().path = written;
  void tellTab({ id: useProjectState().projectID, url: written, name });
  await useProjectStorage().handleUpdateProject({ id: useProjectState().projectID, name }, true, '修改项目名称');
  return undefined;
}

function end(result: boolean, report: Record<string, unknown>): boolean {
  useProjectState().status = result ? PROJECT_STATUS.SAVED : PROJECT_STATUS.CANCEL;
  trackSave({ result: result ? 'success' : 'fail', ...report });
  return result;
}

async function remember(written: string, document: ProjectDocument, fileSize: number, copyName?: string) {
  const extID = document.extName || document.extId;
  const name = copyName ?? useProjectState().projectName;
  try {
    await RecentProjectsManager.getInstance().upsertProjectWithLimit({
      name,
      path: written,
      thumbnail: document.cover,
      fileSize,
      extID,
    });
  } catch (error) {
    logger.warn('=> recent projects', error);
  }
}

let running: Promise<boolean> | undefined;

/** Settles when a save that has begun has ended. */
export const saveEnds = async (): Promise<unknown> => running;

/** True when the file has everything; nothing while another save runs. */
export async function saveProject(saveAs = false): Promise<boolean | undefined> {
  if (useProjectState().status === PROJECT_STATUS.SAVING) return undefined;
  if (!isProjectOpen()) return false;
  exitCanvasAllEditing();
  useProjectState().status = PROJECT_STATUS.SAVING;
  running = save(saveAs);
  return running;
}

async function save(saveAs: boolean): Promise<boolean> {
  await changesEnd();
  const canvases = visibleCanvases();
  const report: Record<string, unknown> = { saveAs, canvasLength: canvases.length };
  try {
    const cover = await takeCover();
    // What the user does from here on isn't in the file.
    const revision = projectRevision();
    const document = buildDocument(canvases, cover);
    const noteTablesSaved = neighbours.batchTemplate.noteSaving?.();
    const projectData = await withFileParts(document);
    const { size, ...content } = await prepareDocument(projectData);
    report.size = size;
    const written = await saveStringContent({ ...content, projectData, path: useProjectState().path, saveAs });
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
      noteUnchanged(document);
      noteTablesSaved?.();
      noteSaved();
      const isChangedSince = projectRevision() !== revision && isProjectChanged();
      if (!isChangedSince) await useCloudStorageActionStore().noteSaved();
      updateProjectStatus(useProjectState().projectID, isChangedSince);
    }
    if (!(saveAs && isCloudProject)) useProjectState().setFileType(FileType.LOCAL);
    return end(true, report);
  } catch (error) {
    logger.error('=> project save', error);
    tellFailure();
    return end(false, report);
  }
}
