import { HTTP_ERROR_CODE } from '@/recovery/sync-names';
import { useCloudSyncQueueStore } from '@/recovery/sync-queue-store';
import { neighbours } from '@/project/neighbours';
import { CloudSyncService, isTransportFailure, type CloudFailure } from './cloud-sync-service';
import { formatProjectData, type PreparedProject, type PrepareOptions } from './prepare-project';
import { takeNewName } from './project-name';
import { ledgersOf } from './project-state';
import { knownRevision } from './sent-revision';
import { findOwnState, leftOver, memory, predict, remember } from './sync-memory';

export interface FailedStep {
  failure: CloudFailure;
  /** What was to be sent, in bytes. */
  size: number;
}
export type StepResult =
  FailedStep | { failure?: undefined; revision: number; cloudSyncTime: number | null; isSame: boolean };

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

interface SendOptions extends PrepareOptions {
  /** Sends the project's record even if nothing else has changed. */
  hasNewCover?: boolean;
}

/** Lets the cloud have what the project has. A change from elsewhere keeps it from that, and is never touched. */
export async function updateProjectInfo(options: SendOptions): Promise<StepResult> {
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
