import { logger } from '@/platform/logger';
import { useCloudStorageActionStore } from '@/recovery/change-recorder';
import { copyFailure } from '@/recovery/copy-health';
import { flushProcessParameters } from './project-mirror';
import { exitCanvasAllEditing } from './stores/editor/modes-and-selection';
import { hasUnsavedChanges, isProjectOpen } from './document/live-document';
import { projectRevision } from './project-status';

/**
 * The page is about to go without its project having been closed: the application ends, or the page is loaded anew.
 * When this resolves, the recovery copy has all that the user has done.
 */
export async function keepWork(): Promise<void> {
  exitCanvasAllEditing();
  const recorder = useCloudStorageActionStore();
  const revision = projectRevision();
  if (!(await hasUnsavedChanges())) {
    // What was taken back a moment ago may still stand in the copy, and its mark says that there is something to save.
    await keepWorkOnLeaving();
    if (isProjectOpen() && projectRevision() === revision) await recorder.noteSaved();
    return;
  }
  recorder.noteUnsaved();
  await flushProcessParameters();
  await recorder.flush({ everything: true });
  if (copyFailure.value) throw copyFailure.value as Error;
  logger.info('=> work kept');
}

/**
 * A system that ends its user's session ends the browser at the same moment, and no page can write any more. But whoever
 * asks for that has turned to the system before.
 */
export async function keepWorkOnLeaving(): Promise<void> {
  try {
    await Promise.all([flushProcessParameters(), useCloudStorageActionStore().hurry()]);
  } catch (error) {
    // It is tried again, and the user hears of it there.
    logger.warn('=> work not kept on leaving', error);
  }
}
