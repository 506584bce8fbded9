import { fileHelper, isInBrowser } from '@/platform/bridge';
import { basename } from '@/platform/files/file-names';
import { logger } from '@/platform/logger';
import { useMessageStore } from '@/platform/message-store';
import { RecentProjectsManager } from '@/platform/recent-projects';
import { PROJECT_STATUS } from '@/project/editor-constants';
import { CHANGED_MEANWHILE } from '@/protocol/file-requests';
import { FileType } from '@/protocol/view-events';
import type { TextKey } from '@/texts/text-keys';
import { useCloudStorageActionStore } from '@/recovery/change-recorder';
import { useProjectStorage } from '@/recovery/project-storage';
import { useCloudSyncQueueStore } from '@/recovery/sync-queue-store';
import { useOperationStore } from '../history/operation-store';
import { neighbours } from '../neighbours';
import { noteSaved, projectRevision, updateProjectStatus } from '../project-status';
import { ask, type Answer } from '../question';
import { useEditorState } from '../stores/editor-state';
import { storeEdits } from '../stores/editor/modes-and-selection';
import { changesEnd } from '../stores/editor/pending-changes';
import { useProjectState } from '../stores/project-state';
import { tellMissing } from '../tell-missing';
import { tellTab } from '../tell-tab';
import { withTable } from './canvas-part';
import { buildDocument, isProjectChanged, isProjectOpen, takeCover, visibleCanvases } from './live-document';
import { noteUnchanged } from './opened-document';
import { findObstacle, hasPlace, noteOwnFile } from './own-file';
import { prepareDocument } from './prepare';
import type { ProjectDocument } from './project-document';
import { saveStringContent } from './project-file';
import { mayBegin, Saving } from './saving';
import { whyNotSaved } from './why-not-saved';

/** True when the file has everything; nothing while another save runs. */
export async function saveProject(saveAs = false, isSecondTry = false): Promise<boolean | undefined> {
  if (!mayBegin(saveAs)) return undefined;
  if (!isProjectOpen()) return false;
  useProjectState().status = PROJECT_STATUS.SAVING;
  return new Saving(saveAs, isSecondTry).run(save);
}

async function save(saving: Saving): Promise<boolean> {
  try {
    const project = await takeProject(saving);
    const { content, projectData } = project;
    const { path } = useProjectState();
    const forgetContent = () => content.contentFile && void fileHelper.removeFile(content.contentFile);
    const place = await choosePlace(saving, path).catch((error: unknown) => {
      forgetContent();
      throw error;
    });
    // While its drive was silent, the project may have got another place.
    if (!place || saving.isOutdated) {
      forgetContent();
      return saving.end(Boolean(place));
    }
    const { saveAs } = place;
    const keepsNewer = !saving.isSecondTry;
    const written = await saveStringContent({ ...content, projectData, path, saveAs, keepsNewer });
    if (written === 'CANCEL') return saving.end(false);
    saving.report.canvasInfo = { displayNum: projectData.canvas.map(({ displays }) => displays.length) };
    if (written !== undefined && !saving.isOutdated) await noteWritten(written, project, saveAs);
    return saving.end(true);
  } catch (error) {
    logger.error('=> project save', error);
    // The user decides.
    if ((error as { code?: unknown } | undefined)?.code === CHANGED_MEANWHILE && !saving.isOutdated) {
      saving.end(false);
      return (await saveProject(saving.saveAs, true)) ?? false;
    }
    if (!saving.isOutdated) tellFailure(whyNotSaved(error));
    return saving.end(false);
  }
}

/** The project as it is now, ready to be written. */
async function takeProject({ report }: Saving) {
  // What was undone a moment ago isn't wanted in the file. Typing would become a step above it.
  await useOperationStore().historyManager.stepsEnd();
  storeEdits();
  await changesEnd();
  const cover = await takeCover();
  // What the user does from here on isn't in the file.
  const revision = projectRevision();
  const canvases = visibleCanvases();
  report.canvasLength = canvases.length;
  const document = buildDocument(canvases, cover);
  const noteTablesSaved = neighbours.batchTemplate.noteSaving?.();
  const projectData = await withFileParts(document);
  const { size, ...content } = await prepareDocument(projectData);
  report.size = size;
  return { revision, document, noteTablesSaved, projectData, content, size };
}
type TakenProject = Awaited<ReturnType<typeof takeProject>>;

/** What isn't compared: the tables, and the grid, which is a setting of the page. */
async function withFileParts(document: ProjectDocument): Promise<ProjectDocument> {
  const gridOptions = { ...useEditorState().gridOptions };
  const canvas = document.canvas.map(async record => {
    const whole = await withTable(record);
    return { ...whole, extendInfo: { ...whole.extendInfo, gridOptions } };
  });
  return { ...document, canvas: await Promise.all(canvas) };
}

/** Whether the user is asked for a place, in the system's dialog. Nothing when the user cancels. */
async function choosePlace(saving: Saving, path: string): Promise<{ saveAs: boolean } | undefined> {
  const { saveAs } = saving;
  if (saveAs || isInBrowser || !hasPlace(path)) {
    saving.waitFor('dialog');
    return { saveAs };
  }
  saving.waitFor('disk');
  const obstacle = await findObstacle(path);
  if (!obstacle || saving.isOutdated) return { saveAs };
  if (obstacle === 'changed') {
    saving.waitFor('page');
    const answer = await askToOverwrite(path);
    if (answer === 'cancel') return undefined;
    const isElsewhere = answer === 'yes';
    saving.waitFor(isElsewhere ? 'dialog' : 'disk');
    return { saveAs: isElsewhere };
  }
  // Whoever writes the file asks for another place.
  saving.waitFor('dialog');
  if (obstacle !== 'missing') tellFailure(`editor.project.not_saved.${obstacle}`);
  return { saveAs };
}

/** The file holds what another program or computer has written. */
const askToOverwrite = (path: string): Promise<Answer> =>
  ask({
    title: 'component.modal.confirm_title',
    content: 'editor.project.changed_elsewhere',
    contentValues: { name: basename(path) },
    positiveText: 'common.menu.file_save_as',
    negativeText: 'editor.project.overwrite',
  });

/** A copy of a project that lies in the cloud leaves that as it is. */
async function noteWritten(written: string, project: TakenProject, saveAs: boolean): Promise<void> {
  const { revision, document, noteTablesSaved, projectData, size } = project;
  const isCloudProject = Boolean(useCloudSyncQueueStore().cloudProjectId);
  const copyName = await handleUpdateProjectName(written, saveAs);
  if (copyName === undefined) await noteOwnFile(written, size);
  logger.info('project saved', written);
  tellMissing(projectData);
  await listAsRecent(written, document, size, copyName);
  if (!isCloudProject) {
    noteUnchanged(document);
    noteTablesSaved?.();
    await noteProjectSaved(revision);
  }
  if (!(saveAs && isCloudProject)) useProjectState().setFileType(FileType.LOCAL);
}

/** The project is called like its file from now on. The name of a copy, which leaves the project's alone, is given. */
export async function handleUpdateProjectName(written: string, saveAs = false): Promise<string | undefined> {
  const file = written.slice(Math.max(written.lastIndexOf('/'), written.lastIndexOf('\\')) + 1);
  const name = file.includes('.') ? file.slice(0, file.lastIndexOf('.')) : file;
  if (saveAs && useCloudSyncQueueStore().cloudProjectId) return name;
  useProjectState().path = written;
  void tellTab({ id: useProjectState().projectID, url: written, name });
  await useProjectStorage().handleUpdateProject({ id: useProjectState().projectID, name }, { sentAs: '修改项目名称' });
  return undefined;
}

async function listAsRecent(written: string, document: ProjectDocument, fileSize: number, copyName?: string) {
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

/** The file has what the project was at this revision. */
async function noteProjectSaved(revision: number): Promise<void> {
  noteSaved();
  const isChangedSince = projectRevision() !== revision && isProjectChanged();
  // Told first: the user may go on while the copy's mark is written.
  updateProjectStatus(useProjectState().projectID, isChangedSince);
  if (!isChangedSince) await useCloudStorageActionStore().noteSaved();
}

function tellFailure(reason?: TextKey): void {
  useMessageStore().pushMessage({
    // Another reason doesn't wait until the first has left the screen.
    key: `saveFailed ${reason}`,
    type: 'error',
    contentI18nKey: reason ? 'editor.project.save_failed_why' : 'editor.project.save_failed',
    contentI18nArgs: reason && { reason },
    options: { duration: 8000, keepAliveOnHover: true },
  });
}
