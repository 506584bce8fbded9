import { deleteCloudFile, deleteCloudProject, renameCloudFile, renameCloudProject } from '@/cloud/cloud-projects';
import { readProjectFile } from '@/cloud/project-file';
import {
  gtmClickFileCloud,
  gtmDeleteCloud,
  gtmDownloadCloud,
  gtmRenameCloud,
} from '@/platform/analytics/application-events';
import { GTM_SOURCE } from '@/platform/analytics/sources';
import { filterName } from '@/platform/files/filter-name';
import { saveFile } from '@/platform/files/save-file';
import { logger } from '@/platform/logger';
import { sendHttp, TransportError } from '@/platform/services/http';
import { untilAnswered } from '@/platform/services/until-answered';
import type { Envelope } from '@/platform/services/request';
import { postMessageToAllView, postMessageToMain } from '@/platform/view-messages';
import { COMMON_VIEW_EVENT, FileType } from '@/protocol/view-events';
import { useUserStore } from '../stores/user-store';
import type { SpaceEntry } from './space-entry';

// What the user does with a project in My Space. All of it rejects when it fails.

const FILTERS = [{ name: 'KVX Project', extensions: ['kvx'] }];

const findTab = (cloudProjectId: string) => postMessageToMain(COMMON_VIEW_EVENT.GetTabInfoByUrl, cloudProjectId);

/** The older service answers failures, too. */
function check(answer: Envelope): void {
  if (answer.code !== 0) throw answer;
}

type Report = (result: { type: string; result: string }) => void;
/** Does something with a project, and tells the statistics how it has ended. */
async function reporting(report: Report, act: () => Promise<void>): Promise<void> {
  try {
    await act();
    report({ type: '', result: 'success' });
  } catch (error) {
    report({ type: (error as Error).message ?? '', result: 'fail' });
    throw error;
  }
}

export async function openEntry({ type, name, cloudProjectId, fileId, url }: SpaceEntry): Promise<void> {
  const isProject = type === 'newCloud';
  const record = isProject ? { name, cloudProjectId } : { name, file: url, path: url, fileOssId: fileId };
  await postMessageToMain(COMMON_VIEW_EVENT.PrepareAddNewTab, {
    serializedUrl: JSON.stringify(record),
    source: GTM_SOURCE.CLOUD_CLICK,
    payload: record,
    type: isProject ? FileType.CLOUD : FileType.OLD_CLOUD,
  });
  gtmClickFileCloud({ id: cloudProjectId ?? fileId });
}

export const renameEntry = ({ cloudProjectId, fileId }: SpaceEntry, name: string): Promise<void> =>
  reporting(gtmRenameCloud, async () => {
    const { account } = useUserStore();
    if (!cloudProjectId) return check(await renameCloudFile(fileId!, { name }, account));
    await untilAnswered(() => renameCloudProject({ cloudProjectId, name }, account));
    const id = (await findTab(cloudProjectId))?.id;
    if (id) await postMessageToMain(COMMON_VIEW_EVENT.UpdateTabInfo, { id, name, needSending: true });
  });

const NOT_THERE = 90001;
/** Only the answer may have been lost: what isn't there any more has been deleted. */
const remove = (send: () => Promise<Envelope | void>) =>
  untilAnswered(async () => {
    try {
      check((await send()) ?? { code: 0, data: null });
    } catch (error) {
      if ((error as Envelope).code !== NOT_THERE) throw error;
    }
  });

export const deleteEntry = ({ cloudProjectId, fileId }: SpaceEntry): Promise<void> =>
  reporting(gtmDeleteCloud, async () => {
    const { account } = useUserStore();
    const removeFile = async () => {
      if (fileId) await remove(() => deleteCloudFile(fileId, account));
    };
    if (!cloudProjectId) return removeFile();
    await remove(() => deleteCloudProject(cloudProjectId, account));
    const projectId = (await findTab(cloudProjectId))?.id;
    await postMessageToAllView({ action: 'CloudProjectDelete', data: { projectId, cloudProjectId } });
    // The file that the project came from would only come back into the list.
    await removeFile().catch((error: unknown) => logger.warn('=> my space: older file', error));
  });

/** Without a network nobody says that nothing more will come. */
async function whileOnline<Result>(fetch: (signal: AbortSignal) => Promise<Result>): Promise<Result> {
  const controller = new AbortController();
  const { signal } = controller;
  const lost = new Promise<never>((_, fail) => {
    const lose = () => {
      fail(new TransportError('The network has gone.', 'ERR_NETWORK'));
      controller.abort();
    };
    window.addEventListener('offline', lose, { signal });
  });
  try {
    return await Promise.race([fetch(signal), lost]);
  } finally {
    controller.abort();
  }
}

/** False when the user has closed the dialog. */
export async function saveEntry({ name, cloudProjectId, url, fileSize }: SpaceEntry): Promise<boolean> {
  const content = await whileOnline(async signal => {
    if (cloudProjectId) return readProjectFile(cloudProjectId, useUserStore().account);
    return new Uint8Array((await sendHttp<ArrayBuffer>({ url, responseType: 'arraybuffer', signal })).data);
  });
  try {
    await saveFile(`${filterName(name) || 'Untitled'}.kvx`, content, true, { filters: FILTERS });
  } catch (error) {
    if (String(error).includes('CANCEL')) return false;
    throw error;
  }
  gtmDownloadCloud({ size: fileSize });
  return true;
}
