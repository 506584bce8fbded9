import { trackSave } from '@/platform/analytics/application-events';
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
import { whyNotSaved } from './why-not-saved';

/** What isn't compared: the tables, and the grid, which is a setting of the page. */
async function withFileParts(document: ProjectDocument): Promise<ProjectDocument> {
  const gridOptions = { ...useEditorState().gridOptions };
  const canvas = document.canvas.map(async record => {
    const whole = await withTable(record);
    return { ...whole, extendInfo: { ...whole.extendInfo, gridOptions } };
  });
  return { ...document, canvas: await Promise.all(canvas) };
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

/** The file holds what another program or computer has written. */
const askToOverwrite = (path: string): Promise<Answer> =>
  ask({
    title: 'component.modal.confirm_title',
    content: 'editor.project.changed_elsewhere',
    contentValues: { name: basename(path) },
    positiveText: 'common.menu.file_save_as',
    negativeText: 'editor.project.overwrite',
  });

export async function handleUpdateProjectName(written: string, saveAs = false): Promise<string | undefined> {
  const file = written.slice(Math.max(written.lastIndexOf('/'), written.lastIndexOf('\\')) + 1);
  const name = file.includes('.') ? file.slice(0, file.lastIndexOf('.')) : file;
  if (saveAs && useCloudSyncQueueStore().cloudProjectId) return name;
  useProjectState().path = written;
  void tellTab({ id: useProjectState().projectID, url: written, name });
  await useProjectStorage().handleUpdateProject({ id: useProjectState().projectID, name }, { sentAs: '修改项目名称' });
  return undefined;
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

/**
 * What a save waits for: the disk; the system's dialog, and the disk that was chosen there; the user's answer to the
 * page, or the page itself.
 */
type Wait = 'disk' | 'dialog' | 'page';

/**
 * After so many milliseconds nobody is kept from saving in another place. A dialog of the system keeps presses from the
 * page: whoever presses so long after it was called has answered it.
 */
const LATE: Record<Wait, number> = { disk: 1000, dialog: 3000, page: Infinity };

class Saving {
  /** A later one has put the project into another place. */
  isOutdated = false;
  ends!: Promise<boolean>;
  readonly report: Record<string, unknown>;
  private wait: Wait = 'page';
  private since = 0;

  constructor(
    readonly saveAs: boolean,
    /** Another computer was quicker at the first try. Some disks change what they tell of a file by themselves. */
    readonly isSecondTry: boolean,
  ) {
    this.report = { saveAs };
  }

  waitFor(wait: Wait): void {
    this.wait = wait;
    this.since = performance.now();
  }

  get isLate(): boolean {
    return performance.now() - this.since > LATE[this.wait];
  }

  /** For how long the disk has kept it, in milliseconds. */
  get diskTime(): number {
    return this.wait === 'disk' ? performance.now() - this.since : 0;
  }

  noteDialogAnswered(): void {
    if (this.wait === 'dialog') this.waitFor('disk');
  }

  end(result: boolean): boolean {
    if (result && !this.isOutdated)
      for (const earlier of running.splice(0, running.indexOf(this))) earlier.isOutdated = true;
    if (running.includes(this)) running.splice(running.indexOf(this), 1);
    if (!this.isOutdated && !running.length)
      useProjectState().status = result ? PROJECT_STATUS.SAVED : PROJECT_STATUS.CANCEL;
    trackSave({ result: result ? 'success' : 'fail', ...this.report });
    return result;
  }
}

/** In the order in which they have begun. */
const running: Saving[] = [];

/** Settles when a save that has begun has ended. Whoever asks was pressed, so no dialog of the system is open. */
export const saveEnds = async (): Promise<unknown> => {
  for (const saving of running) saving.noteDialogAnswered();
  return running.at(-1)?.ends;
};

/** For how long the disk has kept the last save waiting, in milliseconds. */
export const waitsForDisk = (): number => running.at(-1)?.diskTime ?? 0;

/** True when the file has everything; nothing while another save runs. */
export async function saveProject(saveAs = false, isSecondTry = false): Promise<boolean | undefined> {
  const last = running.at(-1);
  // The place that was chosen for a copy may sleep while the project's own is awake.
  if (last && !((saveAs || last.saveAs) && last.isLate)) return undefined;
  if (!isProjectOpen()) return false;
  useProjectState().status = PROJECT_STATUS.SAVING;
  const saving = new Saving(saveAs, isSecondTry);
  running.push(saving);
  saving.ends = save(saving);
  return saving.ends;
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
  tellFailure(`editor.project.not_saved.${obstacle}`);
  return { saveAs };
}

/** The file has what the project was at this revision. */
async function noteProjectSaved(revision: number): Promise<void> {
  noteSaved();
  const isChangedSince = projectRevision() !== revision && isProjectChanged();
  // Told first: the user may go on while the copy's mark is written.
  updateProjectStatus(useProjectState().projectID, isChangedSince);
  if (!isChangedSince) await useCloudStorageActionStore().noteSaved();
}

async function save(saving: Saving): Promise<boolean> {
  const { report } = saving;
  try {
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
    const { path } = useProjectState();
    const place = await choosePlace(saving, path);
    // While its drive was silent, the project may have got another place.
    if (!place || saving.isOutdated) {
      if (content.contentFile) void fileHelper.removeFile(content.contentFile);
      return saving.end(Boolean(place));
    }
    const { saveAs } = place;
    const written = await saveStringContent({
      ...content,
      projectData,
      path,
      saveAs,
      keepsNewer: !saving.isSecondTry,
    });
    if (written === 'CANCEL') return saving.end(false);
    report.canvasInfo = { displayNum: document.canvas.map(({ displays }) => displays.length) };
    if (written === undefined || saving.isOutdated) return saving.end(true);

    const isCloudProject = Boolean(useCloudSyncQueueStore().cloudProjectId);
    const copyName = await handleUpdateProjectName(written, saveAs);
    if (copyName === undefined) await noteOwnFile(written, size);
    logger.info('project saved', written);
    tellMissing(projectData);
    await remember(written, document, size, copyName);
    if (!isCloudProject) {
      noteUnchanged(document);
      noteTablesSaved?.();
      await noteProjectSaved(revision);
    }
    if (!(saveAs && isCloudProject)) useProjectState().setFileType(FileType.LOCAL);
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
