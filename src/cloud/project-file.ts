import { isLost, untilAnswered } from '@/platform/services/until-answered';
import { base64ToFile } from '@/platform/files/address-to-file';
import { basename, generateFileName } from '@/platform/files/file-names';
import { readFileToJson, type FileSource } from '@/platform/files/read-file';
import { isSmallPicture } from '@/platform/files/small-picture';
import { checkCanvases } from '@/project/document/check-canvases';
import { unknownMembers } from '@/project/document/opened-document';
import { machineIn, parametersIn, type ProjectDocument } from '@/project/document/project-document';
import { assembleProject } from '@/recovery/assemble-project';
import { CacheProjectManager } from '@/recovery/copy-folders';
import { CloudFileParser, type ProjectRecords } from '@/recovery/copy-records';
import type { Account } from '@/recovery/project-source';
import { extraChannelsMap, forgetProject, sentFiles, type SentCopy } from '@/recovery/stored-resources';
import { HTTP_ERROR_CODE } from '@/recovery/sync-names';
import { createCloudProject, deleteCommonCloudProject, getCloudProjectDetails } from './cloud-projects';
import { CloudStaticUploader } from './sync/cloud-static-uploader';
import { packer } from './sync/packer';
import { forgetSentFiles, keepOwnCopies, sendFiles, uploadExtraChannels } from './sync/send-resources';

/** Why a file can't be sent that is no project. */
export const UNREADABLE_FILE = -1;

async function readDocument(file: FileSource): Promise<ProjectDocument> {
  try {
    const document = await readFileToJson<ProjectDocument>(file);
    if (Array.isArray(document?.canvas)) return checkCanvases(document);
  } catch (error) {
    throw { code: UNREADABLE_FILE, message: 'parse file failed', error };
  }
  throw { code: UNREADABLE_FILE, message: 'parse file failed' };
}

async function sendCover(cover: unknown, account: Account) {
  // My Space shows it on each of the user's computers.
  if (!isSmallPicture(cover)) return { coverImage: '', coverImageSize: 0 };
  const file = base64ToFile(cover, 'cover.png');
  const uploader = new CloudStaticUploader(account);
  const coverImage = await uploader.uploadFile(await uploader.getUploadConfig(), file, generateFileName());
  return { coverImage, coverImageSize: file.size };
}

async function parseProject(document: ProjectDocument, account: Account) {
  const { canvas, canvasId, version, created, modify, ua, meta, minRequiredVersion } = document;
  return {
    canvasList: canvas.map(({ id, title }) => ({ id, title })),
    deviceInfo: machineIn(document),
    userId: account.uid,
    selectedCanvasId: canvasId ?? canvas[0]?.id,
    indexedDBVersion: 1,
    ua: ua ?? '',
    appVersion: version ?? '',
    minRequiredVersion: minRequiredVersion ?? '',
    meta: meta ?? [],
    extendInfo: { created, modify, others: unknownMembers(document) },
    ...(await sendCover(document.cover, account)),
  };
}

/** The records that a file consists of. What is large lies in the folder of the id. */
async function parseFile(file: FileSource, id: string, account: Account): Promise<ProjectRecords> {
  const document = await readDocument(file);
  const name = (typeof file === 'string' ? basename(file) : (file as File).name).replace('.kvx', '');
  const canvasList = [];
  const assetsList = [];
  for (const record of document.canvas) {
    const { canvas, assets } = await CloudFileParser.moveResources(record, id);
    canvasList.push(canvas);
    assetsList.push(assets);
  }
  const parameters = [...parametersIn(document.device)];
  return {
    project: { id, name, ...(await parseProject(document, account)) },
    canvasList,
    processingParamsList: parameters.map(([canvasId, one]) => CloudFileParser.toParameterRow(canvasId, one)),
    assetsList: assetsList as never,
  };
}

/** Ids of projects that may have been created: the answer got lost. By file and user, for the next try. */
const unanswered = new Map<string, string>();
const running = new Map<string, Promise<void>>();

/** One try. Where the answer to the last one got lost, its project may be there: it goes, and perhaps its files do, too. */
async function send(key: string, id: string, file: FileSource, account: Account): Promise<void> {
  if (unanswered.has(key)) {
    await deleteCommonCloudProject({ localProjectId: id }, account).catch((error: unknown) => {
      // It may as well never have arrived there.
      if ((error as { code?: unknown }).code !== HTTP_ERROR_CODE.PROJECT_NOT_EXIST) throw error;
    });
    forgetSentFiles();
  }
  const rows = await parseFile(file, id, account);
  let copies: Record<string, SentCopy> = {};
  for (;;) {
    const request = { rows, isWhole: true, state: {}, touched: [], extraChannelsMap };
    const answer = await packer.packProject({ ...request, copies: { ...sentFiles(id), ...copies } });
    if ('body' in answer) {
      unanswered.set(key, id);
      try {
        await createCloudProject(answer.body, account);
      } catch (error) {
        if (!isLost(error)) unanswered.delete(key);
        throw error;
      }
      unanswered.delete(key);
      return;
    }
    copies = { ...copies, ...(await sendFiles(answer.files, { account })) };
    await uploadExtraChannels(answer.channels, account);
  }
}

async function upload(key: string, file: FileSource, account: Account): Promise<void> {
  const id = unanswered.get(key) ?? crypto.randomUUID();
  keepOwnCopies(account);
  try {
    await untilAnswered(() => send(key, id, file, account));
  } finally {
    forgetProject(id);
    await CacheProjectManager.clearCacheDir(id);
  }
}

const describeFile = (file: FileSource) =>
  typeof file === 'string' ? file : [(file as File).name, file.size, (file as File).lastModified].join();

/** Makes a cloud project of a file on this computer. An upload of the same file that is still under way is joined. */
export function uploadProjectFile(file: FileSource, account: Account): Promise<void> {
  const key = `${account.uid} ${describeFile(file)}`;
  const uploading = running.get(key) ?? upload(key, file, account).finally(() => running.delete(key));
  running.set(key, uploading);
  return uploading;
}

/** The text of the file that a cloud project stands for. Rejects when a part of it can't be had. */
export async function readProjectFile(cloudProjectId: string, account: Account): Promise<string> {
  const details = (await getCloudProjectDetails(cloudProjectId, account)) as ProjectRecords;
  const { parseData } = await assembleProject(details, { stableLocal: false, isWhole: true });
  return JSON.stringify(parseData);
}
