import { logger } from '@/platform/logger';
import { takeCanvasThumbnail, toSvgUrl } from '../../canvas-pictures';
import { QCanvasManager } from '../../canvases/registry';
import type { EditorState, CanvasThumbnail } from './state';

/** Small pictures of elements and canvases, made when they are asked for and kept until something changes. */
export const thumbnailActions = (state: EditorState) => {
  const { thumbnails, canvasThumbnails } = state;
  /** Marks that come later, by canvas. */
  const timers = new Map<string, ReturnType<typeof setTimeout>>();
  const stopTimer = (id: string) => {
    clearTimeout(timers.get(id));
    timers.delete(id);
  };

  async function drawElement(id: string, size: number): Promise<string> {
    try {
      const picture = await QCanvasManager.canvas?.exportObjThumbnail({
        query: [id],
        frame: { width: size, height: size, padding: 0.5 },
      });
      return picture?.data ? toSvgUrl(String(picture.data)) : '';
    } catch (error) {
      logger.error('=> thumbnail', id, error);
      const entry = thumbnails.value[id];
      if (entry) entry.dirty = true;
      return '';
    }
  }

  function getThumbnail(id: string, size = 16): Promise<string> {
    const known = thumbnails.value[id];
    if (known && !known.dirty) return known.data;
    const data = drawElement(id, size);
    thumbnails.value[id] = { id, data, dirty: false };
    return data;
  }

  function setThumbnailsDirty(ids: readonly string[] = [], dirty = true): void {
    if (!ids.length) for (const entry of Object.values(thumbnails.value)) entry.dirty = true;
    for (const id of ids) if (thumbnails.value[id]) thumbnails.value[id].dirty = dirty;
  }

  function cleanThumbnails(): void {
    thumbnails.value = {};
  }

  function removeThumbnailByIds(ids: readonly string[]): void {
    for (const id of ids) delete thumbnails.value[id];
  }

  // ---- canvases

  async function drawCanvas(entry: CanvasThumbnail): Promise<void> {
    try {
      const { data } = await takeCanvasThumbnail(entry.id);
      if (data) entry.data = data;
    } catch (error) {
      logger.error('=> canvas thumbnail', entry.id, error);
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
      stopTimer(id);
      const mark = () => {
        timers.delete(id);
        entry.dirty = true;
      };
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

  return {
    getThumbnail,
    setThumbnailsDirty,
    cleanThumbnails,
    removeThumbnailByIds,
    getCanvasThumbnail,
    setCanvasThumbnailsDirty,
    removeCanvasThumbnails,
  };
};
