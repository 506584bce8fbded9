import { watch } from 'vue';
import { delay } from '@/platform/async';
import { isInBrowser } from '@/platform/bridge';
import { findFile } from '@/platform/files/find-file';
import { logger } from '@/platform/logger';
import { useMessageStore } from '@/platform/message-store';
import { getGraphicsCurvesQualityStorage } from '@/platform/settings';
import { taskManager } from '@/platform/tasks/task-manager';
import { KVX_PROJECT_EXT } from '@/protocol/processing';
import { FileType } from '@/protocol/view-events';
import { copyFiles } from '@/recovery/copy-files';
import { CacheProjectManager } from '@/recovery/copy-folders';
import { useProjectStorage } from '@/recovery/project-storage';
import type { TabRecord } from '@/protocol/tabs';
import { readCopyState } from '@/recovery/unsaved-mark';
import { QCanvasManager } from '../canvases/registry';
import { useOperationStore } from '../history/operation-store';
import { neighbours } from '../neighbours';
import { updateProjectStatus } from '../project-status';
import { useBitmapCloudStore } from '../stores/bitmap-cloud-store';
import { useEditorStore } from '../stores/editor-store';
import { useLocaleStore } from '../stores/locale-store';
import { useProcessingParamStore } from '../stores/processing-param-store';
import { useProjectStore } from '../stores/project-store';
import { tellTab } from '../tell-tab';
import { isProjectChanged, isProjectOpen } from '../document/live-document';
import { readOwnTab } from '../own-tab';

const UNCHANGED_DELAY = 300;

/** The machine that was used last is there at once in a new project. */
async function connectLastDevice(): Promise<void> {
  const { switchDevice, loadExt, updateCurrentInstanceId } = neighbours.device;
  const [last] = switchDevice ?? [];
  if (!last?.extId || !useEditorStore().canvas) return;
  await updateCurrentInstanceId?.(await loadExt?.(last.extId, last));
}

/** What these show can be read again from where it was opened. */
const LASTING: unknown[] = [undefined, FileType.NEW, FileType.LOCAL, FileType.CLOUD];

/** What was saved can't be read now, or is gone: then the copy is all there is. */
async function isOutOfReach({ id, type, url }: TabRecord): Promise<boolean> {
  if (type === FileType.CLOUD) return !navigator.onLine;
  // Of a project that could not be opened there is no copy, either.
  if (type !== FileType.LOCAL || !url || !(await copyFiles.exists(id))) return false;
  return !(await findFile(url));
}

/**
 * Work that this page, or one before it, had not saved comes first, whatever the tab bar knows of the tab. What was
 * saved makes room.
 */
async function findLostWork(tab: TabRecord): Promise<boolean> {
  const { id, type } = tab;
  try {
    const state = await readCopyState(id);
    if (state !== 'saved' || !LASTING.includes(type) || (await isOutOfReach(tab))) return state !== 'none';
    await useProjectStorage().handleDeleteProjectAllData(id);
    await CacheProjectManager.clearCacheDir(id);
  } catch (error) {
    logger.error('=> recovery copy', error);
    // A full disk hides what is there: beginning anew would write over it.
    return copyFiles.exists(id);
  }
  return false;
}

async function openTabProject(): Promise<void> {
  const project = useProjectStore();
  const { projectID: id } = project;
  try {
    const tab = await readOwnTab();
    // Only now: machines may have come while the page waited for its tab.
    await neighbours.device.updateUsedDevices?.().catch(error => logger.warn('=> used machines', error));
    if (!tab) return;
    const { name, url = '', source, payload } = tab;
    const type = (await findLostWork(tab)) ? FileType.CACHE : (tab.type ?? FileType.NEW);
    // The address follows the project to other places; the payload tells what the tab was opened for.
    const cloudProjectId = type === FileType.CLOUD ? url : undefined;
    if (type !== FileType.CACHE) {
      await useProjectStorage().handleCreateProject({ ...tab, payload: { ...payload, cloudProjectId } });
      await CacheProjectManager.createProjectDir(id).catch((error: unknown) =>
        logger.warn('=> recovery folder', error),
      );
    }
    if (url || type === FileType.CLOUD || type === FileType.CACHE) {
      const openedFile = { ...payload, name: `${name}${KVX_PROJECT_EXT}`, path: url, file: url, cloudProjectId };
      await project.projectRender({ openedFile, projectId: id, type, source });
    } else {
      await useEditorStore().initEditor({ source });
      await connectLastDevice();
    }
    const status = neighbours.device.hasProcessing ? 'isProcessing' : 'loaded';
    await tellTab({ id, status, jobFolder: taskManager.folder });
  } catch (error) {
    logger.error('=> page loading', error);
    await tellTab({ id, status: 'error' });
  }
}

function takeSettings(): void {
  const editor = useEditorStore();
  const curves = getGraphicsCurvesQualityStorage();
  watch(curves, quality => editor.setGraphicsCurvesSetting(quality), { immediate: true });
  void useProcessingParamStore().getCommonParamSchemeList();
  void useLocaleStore().updateLanguageFile();
}

function tellReadFailure(): void {
  const project = useProjectStore();
  if (!project.readCacheFail) return;
  useMessageStore().pushMessage({
    type: 'error',
    contentI18nKey: 'component.message.loading_cache_fail',
    options: { keepAliveOnHover: true },
  });
  project.updateReadCacheStatus(false);
}

/** In the console. */
function offerToDevelopers(): void {
  if (localStorage.getItem('debug_canvas_inspector')) QCanvasManager.setDebugMode();
  Object.defineProperty(globalThis, 'ext', { get: () => neighbours.device.ext, configurable: true });
  const stores = { editor: useEditorStore(), project: useProjectStore(), operation: useOperationStore() };
  Object.assign(globalThis, { kvxStores: { ...stores, bitmapCloud: useBitmapCloudStore() } });
}

/** Opens the tab's project, or begins an empty one. The page knows its project's id by then. */
export async function setupPageLoaded(): Promise<void> {
  takeSettings();
  const editor = useEditorStore();
  if (isInBrowser) await editor.initEditor();
  else await openTabProject();
  tellReadFailure();
  editor.buildEnhanceImageQueue();
  editor.buildAiFilterQueue();
  if (isProjectOpen()) neighbours.aiImages.goOnWithTasks?.();
  offerToDevelopers();
  await delay(UNCHANGED_DELAY);
  // What came back after a crash is in no file yet, and a quick hand has drawn something by now.
  if (isProjectOpen()) updateProjectStatus(useProjectStore().projectID, isProjectChanged());
}
