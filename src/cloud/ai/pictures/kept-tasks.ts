import { logger } from '@/platform/logger';
import { postMessageToMain } from '@/platform/view-messages';
import { projectRevision } from '@/project/project-status';
import { COMMON_VIEW_EVENT } from '@/protocol/view-events';
import { useCloudStorageActionStore } from '@/recovery/change-recorder';
import { projectSource } from '@/recovery/project-source';
import type { ImageTask } from './image-task';

// Pictures are paid when they are begun. A page may end before they are there: the next one of the project goes on with
// them. They are kept apart from the project's own data, which a newer version may replace.

const PREFIX = 'aiPictureTask.';
/** By then nobody will open the project again. */
const LONGEST = 90 * 24 * 3600_000;

interface KeptTask {
  scene: string;
  projectId: string;
  task: ImageTask;
}

export function keepTask(scene: string, { thumbnailBase64: _large, ...task }: ImageTask): void {
  const kept: KeptTask = { scene, projectId: projectSource().projectId, task };
  localStorage.setItem(PREFIX + task.key, JSON.stringify(kept));
}

export const forgetTask = ({ key }: ImageTask): void => localStorage.removeItem(PREFIX + key);

/** Entries of pictures that this page has brought into the drawing, and the first revision that surely has them. */
const placed = new Map<string, { entry: string; revision: number }>();
/** Canvases report a change a moment after it has happened. */
const REPORTING = 400;
/** A newer version is about to take the drawing's place. */
let isDiscarded = false;

/** The picture is in the drawing. A crash must not take it away again, so the project's copy gets it first. */
export async function settleTask(task: ImageTask): Promise<void> {
  const name = PREFIX + task.key;
  const entry = localStorage.getItem(name);
  if (isDiscarded || !entry) return;
  const picture = { entry, revision: Infinity };
  placed.set(name, picture);
  setTimeout(() => (picture.revision = projectRevision()), REPORTING);
  try {
    await useCloudStorageActionStore().flush({ everything: true });
  } catch (error) {
    logger.warn('=> AI task: copy', error);
  }
  if (!isDiscarded) forgetTask(task);
}

/** What came after `revision` goes with the drawing: the project's next page brings those pictures again. */
export function keepTasksSince(revision: number): void {
  isDiscarded = true;
  for (const [name, picture] of placed) if (picture.revision > revision) localStorage.setItem(name, picture.entry);
}

function readAll(): KeptTask[] {
  const names = Object.keys(localStorage).filter(name => name.startsWith(PREFIX));
  return names.flatMap(name => {
    try {
      const kept = JSON.parse(localStorage.getItem(name)!) as KeptTask;
      if (Date.now() - kept.task.createTime < LONGEST) return kept;
    } catch (error) {
      logger.warn('=> AI task: kept', error);
    }
    localStorage.removeItem(name);
    return [];
  });
}

/**
 * What somebody has begun in this project, oldest first. When the application has ended meanwhile, a file or a project
 * of My Space comes back in another tab, but with the same canvases.
 */
export async function findKeptTasks(scene: string, uid: string): Promise<ImageTask[]> {
  const { projectId, canvasList } = projectSource();
  const isOpen = async (id: string) => Boolean(await postMessageToMain(COMMON_VIEW_EVENT.GetTabInfo, { id }));
  const belongsHere = async ({ projectId: id, task }: KeptTask) =>
    id === projectId || (canvasList.some(canvas => canvas.id === task.sourceCanvasId) && !(await isOpen(id)));

  const kept = readAll().filter(one => one.scene === scene && one.task.uid === uid);
  const isHere = await Promise.all(kept.map(belongsHere));
  return kept.flatMap(({ task }, i) => (isHere[i] ? task : [])).sort((one, next) => one.createTime - next.createTime);
}
