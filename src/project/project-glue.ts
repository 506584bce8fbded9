import { logger } from '@/platform/logger';
import { useMessageStore, type MessageEntry, type MessageType } from '@/platform/message-store';
import { v4 } from '@/platform/uuid';
import { postMessageToMain } from '@/platform/view-messages';
import { KVX_PROJECT_EXT } from '@/protocol/processing';
import { COMMON_VIEW_EVENT, FileType, HOME_VIEW_EVENT, MAIN_PROCESS_EVENT } from '@/protocol/view-events';
import { useAssetsStorage } from '@/recovery/assets-storage';
import { useCloudStorageActionStore } from '@/recovery/change-recorder';
import type { CanvasAssets } from '@/recovery/cloud-file-parser';
import { useProjectStorage } from '@/recovery/project-storage';
import type { TextKey } from '@/texts/text-keys';
import { useCacheStore } from './stores/cache-store';
import { useProjectStore } from './stores/project-store';

// What the cloud's side does to the project and its tab.

export const handleUpdateProjectInfo = (record: { id?: string; [field: string]: unknown }, sync = true) =>
  useProjectStorage().handleUpdateProject(record, sync);

export function setToastMessage(
  contentI18nKey: TextKey,
  type: MessageType = 'info',
  duration = 3000,
  contentI18nArgs?: Record<string, string>,
  render?: MessageEntry['render'],
): void {
  const options = { duration, keepAliveOnHover: true };
  useMessageStore().pushMessage({ key: v4(), type, contentI18nKey, contentI18nArgs, render, options });
}

export function reportServiceError<Failure extends { code?: unknown }>(error: Failure): Failure {
  if (typeof error.code === 'string' && !useProjectStore().projectLoading)
    setToastMessage('editor.v1_0.unknown_error_please_2', 'warning');
  logger.error('=> cloud-storage', error);
  return error;
}

/** A project that moves into the cloud keeps its name and leaves its folder. */
export function setProjectFileType(type: FileType): void {
  const project = useProjectStore();
  if (project.fileType === FileType.LOCAL) project.updatePath(project.projectName + KVX_PROJECT_EXT);
  project.setFileType(type);
}

const updateTab = (change: Record<string, unknown>) =>
  postMessageToMain(COMMON_VIEW_EVENT.UpdateTabInfo, { id: useProjectStore().projectID, ...change });
export const setProjectFileModifyStatus = (isChanged = false) => updateTab({ isChanged });
export const updateCurrentProjectTabInfo = (url: string) => updateTab({ url });

export const handleCloudProjectInitAssets = (assets: CanvasAssets[]) => useAssetsStorage().handleUpdateAssets(assets);

export const handleGoToHome = () => postMessageToMain(MAIN_PROCESS_EVENT.ChangeView, { id: 'home' });
export async function handleGoToMySpace(): Promise<void> {
  await handleGoToHome();
  await postMessageToMain(HOME_VIEW_EVENT.SetLeftMenuActive, { key: 'my-space' });
}

export const handleRecordCloudStorageLog = (level: 'warn' | 'error' | 'info', data: unknown): void =>
  logger[level]('=> cloud-storage', data);

/** False while a picture is still on its way. */
export function isAssetsUploadSuccess(toast = false): boolean {
  if (useCloudStorageActionStore().isAllCanvasResourceUpdReady()) return true;
  if (toast) setToastMessage('editor.v1_0.be_saving');
  useCacheStore().cacheRefreshOfRedoUndo();
  const message = 'Static resources not fully uploaded';
  handleRecordCloudStorageLog('warn', { code: -1, message, data: 'isAssetsUploadSuccess' });
  return false;
}
