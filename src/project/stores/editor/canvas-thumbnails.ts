/*
 * Keeps a picture for each canvas id that was asked for and draws it again only on demand. A
 * request answers at once with the stored picture; if that is marked dirty, drawing starts in the
 * background and its result is put into the entry for a later reader. Marks are set at once or by
 * a timer per canvas.
 */
import { logger } from '@/platform/logger';
import { takeCanvasThumbnail } from '../../canvas-pictures';
import type { CanvasThumbnail, EditorState } from './state';

/** Small pictures of canvases, made when they are asked for and kept until something changes. */
export const canvasThumbnailActions = ({ canvasThumbnails }: EditorState) => {
  /** Marks that come later, by canvas. */
  const timers = new Map<string, ReturnType<typeof setTimeout>>();
  const stopTimer = (id: string) => {
    clearTimeout(timers.get(id));
    timers.delete(id);
  };

  async function drawCanvas(entry: CanvasThumbnail): Promise<void> {
    try {
      const { data } = await takeCanvasThumbnail(entry.id);
      // An empty answer leaves the earlier picture in place.
      if (data) entry.data = data;
    } catch (error) {
      logger.error('=> canvas thumbnail', entry.id, error);
      // Lets the next request try again.
      entry.dirty = true;
    } finally {
      entry.promise = undefined;
    }
  }

  function getCanvasThumbnail(id: string): string | undefined {
    const present = canvasThumbnails.value[id]?.data;
    canvasThumbnails.value[id] ??= { id, data: '', dirty: true };
    // Read again: changes of the stored object itself would stay unseen.
    const entry = canvasThumbnails.value[id];
    if (entry.dirty && !entry.promise) {
      // Cleared before drawing starts, so that a change during the drawing can mark the entry
      // again.
      entry.dirty = false;
      entry.promise = drawCanvas(entry);
    }
    return present;
  }

  function setCanvasThumbnailsDirty(
    ids: Iterable<string> = [],
    { delay, onlyUpdateDelayed = false }: { delay?: number; onlyUpdateDelayed?: boolean } = {},
  ): void {
    for (const id of ids) {
      const entry = canvasThumbnails.value[id];
      if (!entry || entry.dirty || (onlyUpdateDelayed && !timers.has(id))) continue;
      // A new delay replaces the running one: calls with 500 ms at 0 and at 300 mark the entry at
      // 800.
      stopTimer(id);
      const mark = () => {
        timers.delete(id);
        entry.dirty = true;
      };
      // Zero, negative and infinite delays mark at once.
      if (delay !== undefined && Number.isFinite(delay) && delay > 0) timers.set(id, setTimeout(mark, delay));
      else mark();
    }
  }

  function removeCanvasThumbnails(ids: readonly string[]): void {
    for (const id of ids) {
      stopTimer(id);
      delete canvasThumbnails.value[id];
    }
  }

  return { getCanvasThumbnail, setCanvasThumbnailsDirty, removeCanvasThumbnails };
};
