/*
 * Caches one picture per element id in the shared state. A request returns the kept promise while
 * its entry is clean and otherwise starts a new drawing, so marking entries dirty costs nothing
 * until someone asks again.
 */
import { logger } from '@/platform/logger';
import { toSvgUrl } from '../../canvas-pictures';
import { QCanvasManager } from '../../canvases/registry';
import type { EditorState } from './state';

/** Small pictures of elements, made when they are asked for and kept until something changes. */
export const thumbnailActions = ({ thumbnails }: EditorState) => {
  async function drawElement(id: string, size: number): Promise<string> {
    try {
      const picture = await QCanvasManager.canvas?.exportObjThumbnail({
        query: [id],
        frame: { width: size, height: size, padding: 0.5 },
      });
      return picture?.data ? toSvgUrl(String(picture.data)) : '';
    } catch (error) {
      logger.error('=> thumbnail', id, error);
      // Lets the next request try again instead of keeping the failed picture. The entry may have
      // been removed during the drawing, hence the check.
      const entry = thumbnails.value[id];
      if (entry) entry.dirty = true;
      return '';
    }
  }

  function getThumbnail(id: string, size = 16): Promise<string> {
    const known = thumbnails.value[id];
    if (known && !known.dirty) return known.data;
    const data = drawElement(id, size);
    // Stored before the drawing ends, so a second request meanwhile gets the same promise.
    thumbnails.value[id] = { id, data, dirty: false };
    return data;
  }

  // Without ids every entry becomes dirty; ids that have no entry are passed over.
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

  return { getThumbnail, setThumbnailsDirty, cleanThumbnails, removeThumbnailByIds };
};
