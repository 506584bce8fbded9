import { version as applicationVersion } from '@/platform/bridge';
import { CancelOpenFile } from '@/platform/files/open-file-dialog';
import { AppUpdateRequired } from '@/platform/versions';
import { toPlainName } from '@/protocol/paths';
import { compareVersion } from '@/protocol/versions';
import { FileType } from '@/protocol/view-events';
import { CacheProjectManager } from '@/recovery/copy-folders';
import { CloudFileParser } from '@/recovery/copy-records';
import { useProjectStorage } from '@/recovery/project-storage';
import { useCloudSyncQueueStore } from '@/recovery/sync-queue-store';
import { checkCanvases } from '../document/check-canvases';
import { noteDocument } from '../document/opened-document';
import { noteOwnFile } from '../document/own-file';
import { MOST_CANVASES, type ProjectDocument } from '../document/project-document';
import { readFile, toFileName } from '../document/project-file';
import { projectUpdateName } from '../document/rename-project';
import { neighbours } from '../neighbours';
import { useProjectState } from '../stores/project-state';
import { tellTab } from '../tell-tab';
import { fetchFile } from './fetch-file';
import { hasElementOf } from './has-element-of';

export interface OpenedFile {
  name: string;
  path: string;
  file?: string | File;
  cloudProjectId?: string;
  fileOssId?: string;
}

export interface RenderRequest {
  source?: string;
  type: FileType;
  openedFile: OpenedFile;
  projectId: string;
}

const ADDRESSES = new Set<FileType>([FileType.OSS, FileType.LOCAL_URL, FileType.OLD_CLOUD]);

/** Kinds that only the maker's web program has. */
const UNSUPPORTED = ['COMPONENT', 'REGULAR_POLYGON', 'STAR'];

const refusal = (reason: string) => Object.assign(new CancelOpenFile(), { message: reason });

const { projectNameDefaultSuffix: RECOVERED } = CacheProjectManager;
/** Three bytes a character still fit. */
const LONGEST_NAME = 80;

/** Whatever the project was called, it comes back: under a name that every system takes, and marked once. */
function toRecoveredName(stored: string, isMarked: boolean): string {
  const name = toPlainName(stored);
  const short = [...name.replace(new RegExp(`(${RECOVERED})+$`), '')].slice(0, LONGEST_NAME).join('');
  return isMarked ? `${short}${RECOVERED}` : (toFileName(name) ?? 'Untitled');
}

async function readRecovered(projectId: string): Promise<ProjectDocument | undefined> {
  const records = await useProjectStorage().handleGetRecoveryProjectData();
  if (!records) return undefined;
  const project = { ...records.project, id: projectId };
  const { parseData } = await CloudFileParser.assemble({ ...records, project }, { asFiles: true });
  // The history of the file goes on.
  noteDocument(parseData as ProjectDocument);
  const { cloudProjectId, name } = records.project;
  if (cloudProjectId) useCloudSyncQueueStore().setCloudProjectId(cloudProjectId as string);
  await projectUpdateName(toRecoveredName(String(name || 'Untitled'), !cloudProjectId), false);
  // What no file can be called is a name in My Space all the same.
  if (cloudProjectId) await useProjectStorage().handleUpdateProject({ id: projectId, name });
  // The file that it came from can be opened beside it: others may have changed that since.
  else void tellTab({ id: projectId, url: '' });
  return CloudFileParser.convertKVXDataToMap(parseData as ProjectDocument);
}

async function readCloudProject(cloudProjectId: string): Promise<ProjectDocument | undefined> {
  const details = await neighbours.cloud.getCloudProjectDetail?.(cloudProjectId);
  if (!details) return undefined;
  const { parseData } = await CloudFileParser.assemble(details, { asFiles: true });
  noteDocument(parseData as ProjectDocument);
  return CloudFileParser.convertKVXDataToMap(parseData as ProjectDocument);
}

async function readDocument({ type, openedFile, projectId }: RenderRequest): Promise<ProjectDocument | undefined> {
  if (type === FileType.CACHE) return readRecovered(projectId);
  if (type === FileType.CLOUD && openedFile.cloudProjectId) return readCloudProject(openedFile.cloudProjectId);
  const { file, name, path: given } = openedFile;
  const source = file || given;
  if (type === FileType.LOCAL && typeof source === 'string') await noteOwnFile(source);
  const isAddress = ADDRESSES.has(type);
  return readFile(isAddress && typeof source === 'string' ? await fetchFile(source, name) : source);
}

function refuseForeign({ canvas = [], minRequiredVersion }: ProjectDocument): void {
  if (minRequiredVersion && compareVersion(applicationVersion, minRequiredVersion) === -1) {
    useProjectState().requireUpdateVisible = true;
    throw new AppUpdateRequired();
  }
  if (canvas.length > MOST_CANVASES) {
    useProjectState().showMaxCanvasModal = true;
    throw refusal('MAX_CANVAS_LIMIT_EXCEEDED');
  }
  if (hasElementOf(canvas, UNSUPPORTED)) {
    useProjectState().showUnsupportedDisplayModal = true;
    throw refusal('UNSUPPORTED_DISPLAY_TYPE');
  }
}

/** The project's document, from a file, an address or the recovery store; nothing when there is none. */
export async function readProject(request: RenderRequest): Promise<ProjectDocument | undefined> {
  const given = await readDocument(request);
  if (!given) return undefined;
  const document = checkCanvases(given);
  refuseForeign(document);
  return document;
}
