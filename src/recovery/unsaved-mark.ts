import { rowsOf, useCloudStorageStore } from './copy-tables';

/**
 * Whether a project's copy holds work that no file has. The mark lies in the list of its records, which never leaves
 * this computer. It is set after the work itself is written, and goes only when the project is saved or thrown away.
 */
export type CopyState = 'none' | 'saved' | 'unsaved';

/** Rejects when the copies can't be read. One without a mark comes from an earlier version, which set none. */
export async function readCopyState(projectId: string): Promise<CopyState> {
  const [keys] = rowsOf(await useCloudStorageStore().getCacheProjectKey([projectId]));
  if (!keys) return 'none';
  return keys.isUnsaved === false ? 'saved' : 'unsaved';
}

/** True when the mark is on the disk. */
export async function markCopy(projectId: string, isUnsaved: boolean): Promise<boolean> {
  const { status, data } = await useCloudStorageStore().changeCacheProjectKey(
    projectId,
    keys => keys && { ...keys, isUnsaved },
  );
  return status === 'success' && data !== undefined;
}
