import { nextTick } from 'vue';
import { gtmImportProject } from '@/platform/analytics/application-events';
import { fileHelper } from '@/platform/bridge';
import { CancelOpenFile } from '@/platform/files/open-file-dialog';
import { logger } from '@/platform/logger';
import { RecentProjectsManager } from '@/platform/recent-projects';
import { AppUpdateRequired } from '@/platform/versions';
import { PROJECT_STATUS } from '@/project/editor-constants';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import { toPlainName } from '@/protocol/paths';
import { KVX_PROJECT_EXT } from '@/protocol/processing';
import { FileType } from '@/protocol/view-events';
import { useCloudStorageActionStore } from '@/recovery/change-recorder';
import { useProcessParamsStorage } from '@/recovery/process-params-storage';
import { useProjectStorage } from '@/recovery/project-storage';
import { CloudProjectActionType } from '@/recovery/sync-names';
import { QCanvasManager } from '../canvases/registry';
import { buildDocument, visibleCanvases } from '../document/live-document';
import { keepBlocks, noteUnchanged, opened } from '../document/opened-document';
import type { DeviceBlock, ProjectDocument } from '../document/project-document';
import { neighbours } from '../neighbours';
import { noteSaved, updateProjectStatus } from '../project-status';
import { useCacheStore } from '../stores/cache-store';
import { useDisplayStore } from '../stores/display-store';
import { editorChangeCanvas } from '../stores/editor/canvas-list';
import { useProjectState } from '../stores/project-state';
import { fetchMissing } from './fetch-missing';
import { hasElementOf } from './has-element-of';
import { loadMachine } from './load-machine';
import { readProject, type OpenedFile, type RenderRequest } from './read-project';
import { placeOutlines } from './replace-lost-fonts';
import { showCanvases } from './show-canvases';
import { whyNotOpened } from './why-not-opened';

/** What came from an address, or as a copy of ours, has no place yet that the user knows. */
function noteWhereItLies(type: RenderRequest['type'], { name, path }: OpenedFile): void {
  const isAddress = type === FileType.LOCAL_URL || /^[a-z]+:\/\//i.test(path);
  // Who offers a design names it, too. A path in the place of a name would be where the user's first save goes.
  const plainName = toPlainName(name);
  const fileName = plainName.endsWith(KVX_PROJECT_EXT) ? plainName : plainName + KVX_PROJECT_EXT;
  useProjectState().path = isAddress || !path ? fileName : path;
}

async function listAsRecent({ cover: thumbnail, extId: extID }: ProjectDocument): Promise<void> {
  const { projectName: name, path } = useProjectState();
  try {
    const fileSize = await fileHelper?.getFileSize(path, true).catch(() => 0);
    const recent = { name, path, thumbnail, fileSize, extID };
    await RecentProjectsManager.getInstance().upsertProjectWithLimit(recent, false);
  } catch (error) {
    logger.warn('=> recent projects', error);
  }
}

/** Only texts have to wait until all fonts of the computer are known. */
async function listFonts({ canvas = [] }: ProjectDocument): Promise<void> {
  const panel = useDisplayStore();
  if (panel.fontLoaded || !hasElementOf(canvas, [DISPLAY_TYPE.TEXT])) return;
  await panel.listDisplayFonts().catch(error => logger.error('=> fonts', error));
}

/** After a crash the project's copy is all there is: it gets what else the file holds beside its canvases. */
async function completeCopy({ created, canvas }: ProjectDocument): Promise<void> {
  const extendInfo = { created, others: opened.kept?.members };
  const changes = { id: useProjectState().projectID, meta: opened.meta ?? [], extendInfo };
  await useProjectStorage().handleUpdateProject(changes);
  await useProjectStorage().handleUpdateDevice(false);
  await useProcessParamsStorage().handleInitProcessParams(canvas.map(({ id }) => id));
}

async function showDocument({ type, openedFile }: RenderRequest, document: ProjectDocument): Promise<void> {
  const { canvas, version = '0.0.0.0' } = document;
  const device = document.device ?? ({} as DeviceBlock);
  const first = canvas?.find(({ id }) => id === document.canvasId)?.id ?? canvas?.[0]?.id;
  if (!Array.isArray(canvas) || !first) throw new Error(`open file is empty. [${openedFile.name}]`);
  keepBlocks(document);
  useProjectState().projectPower = device.power ?? 0;
  const { convertTextToPathsResults } = await showCanvases({ canvas, version, canvasId: first });
  if (type !== FileType.CACHE) await completeCopy(document);
  const alias = neighbours.device.extList?.find(entry => entry.alias?.includes(document.extId));
  await loadMachine({ extId: alias?.extId ?? document.extId, power: device.power, device, canvas, type });
  await nextTick();
  await editorChangeCanvas(first, { isRecord: false });
  placeOutlines(convertTextToPathsResults);
  QCanvasManager.updateInitHistoryLogAll();
}

async function noteFileError(request: RenderRequest, error?: unknown): Promise<void> {
  const { type } = request;
  const isFile = type !== FileType.CACHE && type !== FileType.CLOUD;
  const failure = isFile ? await whyNotOpened(request, error).catch(() => undefined) : undefined;
  const project = useProjectState();
  project.openFailure = failure;
  project.isProjectFileError = true;
  project.readCacheFail = type === FileType.CACHE;
  project.status = PROJECT_STATUS.OPEN_ERROR;
}

/** Reads a project into a fresh tab. */
export async function openProject(request: RenderRequest): Promise<void> {
  const { type, openedFile, projectId, source } = request;
  const project = useProjectState();
  const isRecovery = type === FileType.CACHE;
  let isShown = false;
  project.projectLoading = true;
  project.isProjectFileError = false;
  try {
    project.projectID = projectId;
    project.setFileType(type);
    const document = await readProject(request);
    if (!document) {
      logger.error('=> project render: no document', openedFile.name);
      await noteFileError(request);
      if (isRecovery) await useCacheStore().clearProjectCache();
      // There is nothing that a crash could take away.
      else await useCloudStorageActionStore().noteSaved();
      return;
    }
    if (!isRecovery && type !== FileType.CLOUD) noteWhereItLies(type, openedFile);
    await listFonts(document);
    if (type === FileType.LOCAL) void listAsRecent(document);
    await showDocument(request, document);
    noteUnchanged(buildDocument(visibleCanvases()), isRecovery);
    // Canvases report what comes from the file as a change.
    if (type === FileType.LOCAL) {
      noteSaved();
      void useCloudStorageActionStore().noteSaved();
    }
    updateProjectStatus(projectId, isRecovery);
    const canvasInfo = document.canvas.map(({ displays }) => ({ displayNum: displays.length }));
    if (source) gtmImportProject({ source, canvasNum: canvasInfo.length, canvasInfo, result: 'success' });
    isShown = true;
  } catch (error) {
    logger.error('=> project render', error);
    const isRefused = error instanceof CancelOpenFile || error instanceof AppUpdateRequired || error === 'CANCEL';
    if (!isRefused) {
      await noteFileError(request, error);
      gtmImportProject({ source, result: 'fail' });
    }
    // What is to be brought back after a crash exists nowhere else.
    if (!isRecovery) await useCacheStore().clearProjectCache();
    throw new Error(`open file error. [${String(error)}]`, { cause: error });
  } finally {
    project.projectLoading = false;
    if (isShown) void goOnInCloud(request).catch((error: unknown) => logger.error('=> cloud project', error));
  }
}

/** Tables, guides and much else change without a step of the history. */
const userBegins = () =>
  new Promise<unknown>(resolve => {
    for (const kind of ['pointerdown', 'keydown'])
      window.addEventListener(kind, resolve, { capture: true, once: true });
  });

/** What the cloud has to do with the project from now on. */
async function goOnInCloud({ type, openedFile }: RenderRequest): Promise<void> {
  const { cloud } = neighbours;
  const fetching = fetchMissing().catch((error: unknown) => logger.warn('=> missing pictures', error));
  if (type === FileType.CLOUD) {
    // What comes from there is no change of a project that lies there; what its user does meanwhile is.
    const isWorkedOn = await Promise.race([fetching.then(() => false), userBegins().then(() => true)]);
    await cloud.noteOpened?.(isWorkedOn);
  } else if (type === FileType.CACHE) await cloud.cloudProjectDisasterRecovery?.();
  else if (type === FileType.OLD_CLOUD)
    await cloud.firstUploadProject?.(CloudProjectActionType.UPLOAD, openedFile.fileOssId);
}
