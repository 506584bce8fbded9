import { useCacheProjectKeyStorage } from '@/recovery/project-key-storage';
import { projectSource } from '@/recovery/project-source';
import type { ProjectRecords } from '@/recovery/copy-records';
import { canvasOf, DESIGN, type ProjectState } from './project-state';
import { packer } from './packer';

/** What is known of the project's copy in the cloud. It outlives the page, and never leaves this computer. */
interface SyncMemory {
  /** The cloud's content, by its own records. */
  cloud: ProjectState;
  /** What this project's records were when both were the same. */
  own: ProjectState;
  /** What was sent without an answer, each over the known content: any of them, or none, may be there. */
  attempts: ProjectState[];
  /** What both may have called the project last: several after answers that were lost. */
  names: string[];
  /** Users in whose space a project was to be created, and the answer never came. */
  creators: string[];
}

const blank = (): SyncMemory => ({ cloud: {}, own: {}, attempts: [], names: [], creators: [] });

export let memory: SyncMemory = blank();

/** Changes what is known, on the disk before anything relies on it. */
export async function remember(changes: Partial<SyncMemory>): Promise<void> {
  memory = { ...memory, ...changes };
  await useCacheProjectKeyStorage().handleUpdateProjectKey({ projectId: projectSource().projectId, cloud: memory });
}

export async function recall(): Promise<void> {
  const keys = await useCacheProjectKeyStorage().handleGetProjectKey(projectSource().projectId);
  memory = { ...blank(), ...(keys?.cloud as SyncMemory | undefined) };
}

export const forget = (): Promise<void> => remember(blank());

const canvasesOf = (state: ProjectState) => Object.keys(state).filter(key => !key.startsWith('#'));

/** What the cloud holds once a body has arrived there. */
export function predict(state: ProjectState, canvasId?: string): ProjectState {
  const isSent = (key: string) => !canvasId || [undefined, canvasId].includes(canvasOf(key));
  return Object.fromEntries(
    Object.entries(state).map(([key, hash]) => [key, isSent(key) ? hash : (memory.cloud[key] ?? '')]),
  );
}

/** Canvases that the cloud still has and the project hasn't any more. */
export const leftOver = (state: ProjectState): string[] => canvasesOf(memory.cloud).filter(id => !(id in state));

/** Whether the cloud holds what this project has put there, and not what somebody else has; pieces may have come to it. */
export async function findOwnState(details: ProjectRecords): Promise<ProjectState | undefined> {
  const found = await packer.describeProject(details);
  const isSame = (state: ProjectState) => [DESIGN, ...canvasesOf(found)].every(key => state[key] === found[key]);
  if (![memory.cloud, ...memory.attempts].some(isSame)) return undefined;
  // What the project doesn't list any more still has to go.
  const others = details.canvasList.filter(({ id }) => !(id in found)).map(({ id }) => [id as string, '']);
  return { ...Object.fromEntries(others), ...found };
}
