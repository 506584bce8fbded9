import { delay } from '@/platform/async';
import { HTTP_ERROR_CODE, OperationEventType, OperationSourceType, TableIdMapType } from '@/recovery/sync-names';
import { tableIdMapManager } from '@/recovery/table-id-map';
import type { RecordKeys } from './stored-records';
import { useCloudStorageActionStore } from '@/recovery/change-recorder';
import { useCloudStorageStore } from '@/recovery/copy-tables';
import { useProcessParamsStorage } from '@/recovery/process-params-storage';
import { projectSource, type Account } from '@/recovery/project-source';
import { useProjectStorage } from '@/recovery/project-storage';
import { extraChannelsMap, sentFiles, type SentCopy } from '@/recovery/stored-resources';
import { useCloudSyncQueueStore } from '@/recovery/sync-queue-store';
import { neighbours } from '@/project/neighbours';
import { flushProcessParameters } from '@/project/project-mirror';
import { projectRevision } from '@/project/project-status';
import { CloudSyncService, isTransportFailure, type CloudFailure } from './cloud-sync-service';
import type { PackedProject } from './pack-project';
import { ledgersOf, type ProjectState } from './project-state';
import { packer } from './packer';
import { sendFiles, uploadExtraChannels } from './send-resources';
import { takeNewName } from './project-name';
import { knownRevision } from './sent-revision';
import { findOwnState, leftOver, memory, predict, remember } from './sync-memory';

interface ReadOptions {
  /** Reads all canvases anew, also what they have not reported yet. */
  everything?: boolean;
}

export interface PrepareOptions extends ReadOptions {
  /** Whose step it is. */
  account: Account;
  isWhole?: boolean;
  /** Sends the project's record even if nothing else has changed. */
  hasNewCover?: boolean;
  /** Goes into the record of the project. */
  more?: Record<string, unknown>;
  isCancelled?: () => boolean;
}

export interface PreparedProject extends PackedProject {
  /** Of the project when its records were read: later changes aren't in the body. */
  revision: number;
}

async function writeRecords(everything: boolean): Promise<void> {
  await flushProcessParameters();
  await useCloudStorageActionStore().flush({ everything });
  const { projectId: id, canvasList: all } = projectSource();
  const canvasList = all.filter(({ hidden }) => !hidden).map(({ id: canvasId, title }) => ({ id: canvasId, title }));
  if (everything)
    for (const { id: canvasId } of canvasList)
      await useProcessParamsStorage().handleUpdateCanvasProcessParams(canvasId);
  await useProjectStorage().handleUpdateProject({ id, canvasList }, { skipEqual: true });
  await useProjectStorage().handleUpdateDevice(false);
}

const keysOf = (): RecordKeys => {
  const { CANVAS, PROCESS_PARAMS, ASSETS } = TableIdMapType;
  const read = (type: TableIdMapType) => Object.fromEntries(tableIdMapManager.getMap(type));
  const { projectId } = projectSource();
  return { projectId, canvases: read(CANVAS), parameters: read(PROCESS_PARAMS), assets: read(ASSETS) };
};

/** Those that the waiting changes are about. */
function touchedCanvases(): string[] {
  const { syncQueue, syncPointer } = useCloudSyncQueueStore();
  const ids = syncQueue.slice(0, syncPointer).flatMap(({ sourceType, eventType, data }) => {
    if (eventType === OperationEventType.DELETE) return [];
    if (sourceType === OperationSourceType.CANVAS) return [data].flat().map(({ id }) => id as string);
    return sourceType === OperationSourceType.PROCESS_DATA ? (data.canvasId as string) : [];
  });
  return [...new Set(ids)];
}

/** Where they lie, or the records themselves while the disk doesn't take them. */
const recordsToSend = async () =>
  (!useCloudStorageStore().isWritten() && (await useProjectStorage().handleGetProjectAllData())) || keysOf();

/** What is to be sent, or what the storage has to have first. */
async function pack({ isWhole, more }: Partial<PrepareOptions>, copies: Record<string, SentCopy> = {}) {
  const known = { state: memory.own, extraChannelsMap, touched: touchedCanvases() };
  for (let patience = 5; ; patience--)
    try {
      return await packer.packProject({
        rows: await recordsToSend(),
        isWhole,
        more,
        ...known,
        copies: { ...sentFiles(projectSource().projectId), ...copies },
      });
    } catch (error) {
      // The record of a canvas that has just come may still be on its way.
      if (!patience) throw error;
      await delay(200);
    }
}

/** Brings the records up to date, what they need into the storage, and then makes the body. */
export async function formatProjectData(options: PrepareOptions): Promise<PreparedProject> {
  const revision = projectRevision();
  await writeRecords(options.everything ?? false);
  const sync = useCloudSyncQueueStore();
  sync.syncPointer = sync.syncQueue.length;
  let copies: Record<string, SentCopy> = {};
  const { account } = options;
  const more = { ...options.more, userId: account.uid };
  for (;;) {
    const answer = await pack({ ...options, more }, copies);
    if ('body' in answer) return { ...answer, revision };
    copies = { ...copies, ...(await sendFiles(answer.files, options)) };
    await uploadExtraChannels(answer.channels, account);
  }
}

export type StepResult =
  | { failure: CloudFailure; size: number }
  | { failure?: undefined; revision: number; cloudSyncTime: number | null; isSame: boolean };

/**
 * The service knows a newer version. Maybe it is what was sent from here, and only the answer was lost, or another computer
 * makes pieces of the same series: then the work goes on from there. Otherwise gives the failure that is to be told.
 */
async function takeOwnVersion(
  service: CloudSyncService,
  cloudProjectId: string,
  refusal: CloudFailure,
): Promise<CloudFailure | undefined> {
  const { data: details, failure } = await service.getProjectDetail(cloudProjectId);
  if (!details) return failure;
  // Also where the design has changed: nobody shall make a piece twice.
  neighbours.batchTemplate.mergePieces?.(ledgersOf(details), knownRevision());
  const found = await findOwnState(details);
  if (!found) return refusal;
  useCloudSyncQueueStore().cloudSyncTime = details.project.cloudSyncTime as number;
  const own = Object.fromEntries(
    Object.entries(found).map(([key, hash]) => [key, hash === memory.cloud[key] ? (memory.own[key] ?? '') : hash]),
  );
  await remember({ cloud: found, own, attempts: [] });
  return undefined;
}

/** Nothing has changed here, but maybe there: whoever is told that all is up to date would burn an old version. */
export async function findNewerVersion(
  service: CloudSyncService,
  cloudProjectId: string,
): Promise<CloudFailure | undefined> {
  const { data: listed, failure } = await service.findProject(cloudProjectId);
  const known = useCloudSyncQueueStore().cloudSyncTime ?? 0;
  if (failure || (listed && Number(listed.cloudSyncTime) <= known)) return failure;
  return takeOwnVersion(service, cloudProjectId, { code: HTTP_ERROR_CODE.VERSION_OUT_OF_DATE });
}

/** Canvases go after the project has stopped naming them: what the cloud holds can be opened at any time. */
async function deleteCanvasInfo(
  service: CloudSyncService,
  cloudProjectId: string,
  ids: string[],
): Promise<CloudFailure | undefined> {
  if (!ids.length) return undefined;
  const { failure } = await service.deleteCanvas({ cloudProjectId, ids });
  if (failure) return failure;
  await remember({ cloud: Object.fromEntries(Object.entries(memory.cloud).filter(([id]) => !ids.includes(id))) });
  return undefined;
}

async function sendBody(service: CloudSyncService, cloudProjectId: string, prepared: PreparedProject) {
  const { body, state, canvasId, name } = prepared;
  const expected = predict(state, canvasId);
  const { names } = memory;
  await remember({ attempts: [...memory.attempts, expected], names: [...names, name] });
  const outcome = canvasId
    ? await service.updateCanvas(cloudProjectId, body)
    : await service.updateProject(cloudProjectId, body);
  if (!outcome.failure) {
    const others = canvasId ? Object.fromEntries(leftOver(state).map(id => [id, memory.cloud[id]])) : {};
    await remember({ cloud: { ...others, ...expected }, own: state, attempts: [], names: [name] });
  } else if (!isTransportFailure(outcome.failure))
    await remember({ attempts: memory.attempts.filter(attempt => attempt !== expected), names });
  return outcome;
}

/** So often another computer may be quicker with a series that both make. */
const MOST_CONFLICTS = 3;

/** Lets the cloud have what the project has. A change from elsewhere keeps it from that, and is never touched. */
export async function updateProjectInfo(options: PrepareOptions): Promise<StepResult> {
  const service = new CloudSyncService(options.account);
  const sync = useCloudSyncQueueStore();
  const cloudProjectId = sync.cloudProjectId!;
  for (let patience = MOST_CONFLICTS; ;) {
    const more = { ...options.more, cloudProjectId, cloudSyncTime: sync.cloudSyncTime };
    const prepared = await formatProjectData({ ...options, more });
    const { size, revision, state, changed } = prepared;
    const isSame = !changed.length && !options.isWhole;
    if (!isSame || options.hasNewCover) {
      const name = await takeNewName(service, cloudProjectId, prepared.name);
      if (name.failure) return { failure: name.failure, size };
      if (name.isOld) continue;
      let { data, failure } = await sendBody(service, cloudProjectId, prepared);
      if (failure?.code === HTTP_ERROR_CODE.VERSION_OUT_OF_DATE && patience--) {
        failure = await takeOwnVersion(service, cloudProjectId, failure);
        if (!failure) continue;
      }
      if (failure) return { failure, size };
      sync.cloudSyncTime = data!.cloudSyncTime;
    } else if (options.everything) {
      const failure = await findNewerVersion(service, cloudProjectId);
      if (failure) return { failure, size };
    }
    const failure = await deleteCanvasInfo(service, cloudProjectId, leftOver(state));
    return failure ? { failure, size } : { revision, cloudSyncTime: sync.cloudSyncTime, isSame };
  }
}

/** Whether the cloud has all that the project has now. Nothing is sent for that. */
export async function hasLatest(): Promise<boolean> {
  if (memory.attempts.length) return false;
  const state = await readOwnState();
  return Boolean(state) && !useCloudSyncQueueStore().syncQueue.length && isSameState(state!, memory.own);
}

const isSameState = (one: ProjectState, other: ProjectState) =>
  !leftOver(one).length && Object.keys(one).every(key => one[key] === other[key]);

/** The project as it is now; nothing when a part of it isn't in the storage. */
export async function readOwnState(): Promise<ProjectState | undefined> {
  await writeRecords(true);
  const answer = await pack({});
  return 'body' in answer ? answer.state : undefined;
}
