import { logger } from '@/platform/logger';
import { useProjectStore } from '@/project/stores/project-store';
import { projectSource } from '@/recovery/project-source';
import { useProjectStorage } from '@/recovery/project-storage';
import type { CloudFailure, CloudSyncService } from './cloud-sync-service';
import { memory, remember } from './sync-memory';

// A renaming in My Space makes no project newer, and whatever is sent brings the project's name along.

/** Calls the project as My Space does, also where no file of this computer could be called so. */
export async function takeName(name: string): Promise<void> {
  try {
    await useProjectStore().projectUpdateName(name, false);
  } catch (error) {
    logger.warn('=> cloud project: name', error);
    await useProjectStorage().handleUpdateProject({ id: projectSource().projectId, name });
  }
}

async function readName(): Promise<string> {
  const record = await useProjectStorage().handleGetProjectData(projectSource().projectId);
  return String(record?.name ?? '');
}

/** Whether the project has another name than both had last. */
export const isRenamed = async (): Promise<boolean> => !memory.names.includes(await readName());

/**
 * Takes over a new name from My Space, unless the project was renamed here, too: what is sent last stays. `isOld` when
 * what is to be sent has another name than the project by then.
 */
export async function takeNewName(
  service: CloudSyncService,
  cloudProjectId: string,
  sent: string,
): Promise<{ isOld?: boolean; failure?: CloudFailure }> {
  const { data, failure } = await service.findProject(cloudProjectId);
  if (failure) return { failure };
  const name = String(data?.name ?? '');
  if (name && !memory.names.includes(name) && !(await isRenamed())) {
    await takeName(name);
    await remember({ names: [name] });
  }
  return { isOld: (await readName()) !== sent };
}
