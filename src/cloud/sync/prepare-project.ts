import { isEmpty } from 'lodash-es';
import { delay } from '@/platform/async';
import { OperationEventType, OperationSourceType, TableIdMapType } from '@/recovery/sync-names';
import { tableIdMapManager } from '@/recovery/table-id-map';
import { useCloudStorageActionStore } from '@/recovery/change-recorder';
import { useCloudStorageStore } from '@/recovery/copy-tables';
import { useProcessParamsStorage } from '@/recovery/process-params-storage';
import { projectSource, type Account } from '@/recovery/project-source';
import { useProjectStorage } from '@/recovery/project-storage';
import { extraChannelsMap, sentFiles, type SentCopy } from '@/recovery/stored-resources';
import { useCloudSyncQueueStore } from '@/recovery/sync-queue-store';
import { flushProcessParameters } from '@/project/project-mirror';
import { projectRevision } from '@/project/project-status';
import type { PackedProject } from './pack-project';
import { packer } from './packer';
import { isRenamed } from './project-name';
import type { ProjectState } from './project-state';
import { sendFiles, uploadExtraChannels } from './send-resources';
import type { RecordKeys } from './stored-records';
import { leftOver, memory } from './sync-memory';

interface ReadOptions {
  /** Reads all canvases anew, also what they have not reported yet. */
  everything?: boolean;
}

export interface PrepareOptions extends ReadOptions {
  /** Whose step it is. */
  account: Account;
  isWhole?: boolean;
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

/**
 * Whether the cloud has all that the project has now. Nothing is sent for that. Nothing, too, as long as the two haven't
 * been compared since the project was opened.
 */
export async function hasLatest(): Promise<boolean | undefined> {
  if (memory.attempts.length) return false;
  if (isEmpty(memory.own) && !(await isRenamed())) return undefined;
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
