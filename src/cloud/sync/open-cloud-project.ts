import { delay } from '@/platform/async';
import { logger } from '@/platform/logger';
import { getLocalUToken } from '@/platform/services/environment';
import { postMessageToMain } from '@/platform/view-messages';
import { useOperationStore } from '@/project/history/operation-store';
import { neighbours } from '@/project/neighbours';
import { setProjectFileType, setToastMessage, updateCurrentProjectTabInfo } from '@/project/project-glue';
import { projectRevision } from '@/project/project-status';
import { useProjectState } from '@/project/stores/project-state';
import { FileType, MAIN_PROCESS_EVENT } from '@/protocol/view-events';
import { useAssetsStorage } from '@/recovery/assets-storage';
import { useCloudStorageActionStore } from '@/recovery/change-recorder';
import { logStorage } from '@/recovery/copy-database';
import type { ProjectRecords } from '@/recovery/copy-records';
import { useCloudStorageStore } from '@/recovery/copy-tables';
import { projectSource } from '@/recovery/project-source';
import { useProjectStorage } from '@/recovery/project-storage';
import { SyncStatus } from '@/recovery/sync-names';
import { useCloudSyncQueueStore } from '@/recovery/sync-queue-store';
import { keepTasksSince } from '../ai/pictures/kept-tasks';
import { CloudSyncService } from './cloud-sync-service';
import { packer } from './packer';
import { isRenamed, takeName } from './project-name';
import { readOwnState } from './prepare-project';
import { handleSyncFail } from './sync-errors';
import { recall, remember } from './sync-memory';
import { knownRevision, sent } from './sent-revision';
import { compareWithCloud, setOpening } from './synchronise';

/** So long after a project is shown, its machine and parameters may still be on their way into the records. */
const SETTLING = 2500;
/** Changes are reported a moment after they have happened. */
const REPORTING = 400;

const OWN_FIELDS = [
  'canvasList',
  'cloudSyncTime',
  'coverImage',
  'coverImageSize',
  'deviceInfo',
  'extendInfo',
  'name',
  'selectedCanvasId',
  'size',
  'userId',
];

/** For whoever is signed in now: a page that has just begun may not know yet who that is. */
const readDetails = (cloudProjectId: string) =>
  new CloudSyncService({ ...projectSource().account, token: getLocalUToken() }).getProjectDetail(cloudProjectId);

/** Of a series, while others have changed the project: whoever forgot them would make them twice. */
let piecesMadeHere: object = {};

/** A newer version that this tab's page had got before it was loaded anew. It counts once. */
async function takeNewerVersion(): Promise<ProjectRecords | undefined> {
  const key = newerVersionOf(projectSource().projectId);
  const record = await useProjectStorage().handleGetProjectData(key);
  if (record) await useCloudStorageStore().deleteProject([key]);
  piecesMadeHere = (record?.pieces as object | undefined) ?? {};
  return record?.details as ProjectRecords | undefined;
}
const newerVersionOf = (projectId: string) => `newer-${projectId}`;

/** The records of a project in the cloud, which this view works with from now on; nothing when they can't be had. */
export async function getCloudProjectDetail(cloudProjectId: string): Promise<ProjectRecords | undefined> {
  const store = useCloudSyncQueueStore();
  const known = await takeNewerVersion();
  const { data: details, failure } = known ? { data: known } : await readDetails(cloudProjectId);
  if (!details) {
    handleSyncFail(failure!, 0, true);
    return undefined;
  }
  const { userId, cloudSyncTime, name } = details.project;
  setOpening(true);
  store.$patch({ cloudProjectId, cloudUserId: userId, cloudSyncTime, syncStatus: SyncStatus.SYNC_SUCCESS });
  const cloud = await packer.describeProject(details);
  await remember({ cloud, own: {}, attempts: [], names: [toName(name)], creators: [] });
  return handleCloudProjectInitInfo(details);
}

const toName = (name: unknown) => String(name || 'Untitled');

/** The project's own records of this computer know from now on what it is in the cloud. */
async function handleCloudProjectInitInfo(details: ProjectRecords): Promise<ProjectRecords> {
  const { project } = details;
  const { projectId: id } = projectSource();
  // After a crash without a network, only this leads back to it.
  const { cloudProjectId } = useCloudSyncQueueStore();
  const fields = Object.fromEntries(OWN_FIELDS.map(field => [field, project[field] as unknown]));
  await useProjectStorage().handleUpdateProject({ id, cloudProjectId, ...fields });
  await takeName(toName(project.name));
  if (details.assetsList) await useAssetsStorage().handleUpdateAssets(details.assetsList as never);
  return { ...details, project: { ...project, id } };
}

/** The project is shown. Unless the user has begun already, its records now stand for what the cloud has. */
export async function noteOpened(hasUserBegun = false): Promise<void> {
  const isWorkedOn = neighbours.batchTemplate.addPieces?.(piecesMadeHere) || hasUserBegun;
  const revision = projectRevision();
  const isUntouched = () => !isWorkedOn && projectRevision() === revision && !useOperationStore().enableUndo;
  try {
    await delay(SETTLING);
    if (!isUntouched()) return;
    const own = await readOwnState();
    await delay(REPORTING);
    if (!own || (await isRenamed()) || !isUntouched()) return;
    useCloudSyncQueueStore().clearAll();
    await remember({ own });
    // Whoever only looked at it isn't asked after a crash whether it should come back.
    if (isUntouched()) await useCloudStorageActionStore().noteSaved();
  } catch (error) {
    logger.warn('=> cloud project: first comparison', error);
  } finally {
    setOpening(false);
  }
}

/** A project that came back after a crash goes on with its copy in the cloud. */
export async function cloudProjectDisasterRecovery(): Promise<void> {
  const { projectId } = projectSource();
  const record = await useProjectStorage().handleGetProjectData(projectId);
  await recall();
  if (!record?.cloudProjectId) {
    logStorage('info', 'Cloud project disaster recovery data, not a cloud project, no need to process', projectId, 0);
    return;
  }
  const { cloudProjectId, cloudSyncTime, userId } = record;
  useCloudSyncQueueStore().$patch({ cloudProjectId, cloudSyncTime, cloudUserId: userId });
  setProjectFileType(FileType.CLOUD);
  void updateCurrentProjectTabInfo(cloudProjectId as string);
  useCloudSyncQueueStore().syncStatus = SyncStatus.NOT_SYNC;
  compareWithCloud();
}

/** Keeps it for the page that comes: there may be no network for a second answer. */
async function keepNewerVersion(projectId: string, details: ProjectRecords): Promise<boolean> {
  const pieces = neighbours.batchTemplate.getPiecesSince?.(knownRevision());
  const row = { id: newerVersionOf(projectId), details, pieces };
  return (await useCloudStorageStore().updateProject([row])).status === 'success';
}

/** Takes the cloud's newer version in place of this one. What is here goes only when the other one can be had. */
export async function handleVersionOutDateUpdate(): Promise<void> {
  logStorage('info', 'Version outdated, needs update', undefined, 0);
  const { projectId: id } = projectSource();
  const { data: details } = await readDetails(useCloudSyncQueueStore().cloudProjectId ?? '');
  const isKept = details && (await keepNewerVersion(id, details));
  if (!isKept) {
    setToastMessage('editor.v1_0.current_network_not', 'warning');
    return;
  }
  keepTasksSince(sent.revision);
  // From here on nothing is drawn that would go with the page, and nothing of it is kept.
  useProjectState().projectLoading = true;
  await useCloudStorageActionStore().stop();
  await useProjectStorage().handleDeleteProjectAllData();
  await postMessageToMain(MAIN_PROCESS_EVENT.ReloadProjectView, { id });
}
