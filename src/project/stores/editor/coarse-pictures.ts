import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import { QCanvasManager } from '../../canvases/registry';
import { useEditorState } from '../editor-state';
import type { EditorState, LowResolutionBitmap } from './state';

const LOW_RESOLUTION = 150;

/** Pictures that would look coarse in the size that they are made in. */
export const coarsePictures = (state: EditorState) => {
  const canvas = () => QCanvasManager.canvas;

  const isNewWarning = (item: LowResolutionBitmap, before: LowResolutionBitmap | undefined): boolean => {
    if (!before) return true;
    const sameSize = before.width === item.width && before.height === item.height;
    if (!sameSize) return before.dpi !== item.dpi;
    return before.dpi === item.dpi && before.base64 !== item.base64;
  };

  async function updateBitmapList(): Promise<number[]> {
    const one = canvas();
    const ids = useEditorState().allDisplays.flatMap(({ id, type }) => (type === DISPLAY_TYPE.BITMAP && id ? id : []));
    const found: LowResolutionBitmap[] = [];
    const warnings: number[] = [];
    for (const record of ids.length && one ? one.getMultiDisplayJSON(ids, { texture: true }) : []) {
      if (!record.dpi) continue;
      const dpi = Math.round(Math.min(record.dpi.dpiX, record.dpi.dpiY));
      if (dpi >= LOW_RESOLUTION) continue;
      const id = record.id!;
      const thumbnail = await one!.exportObjThumbnail({ query: [id], frame: { width: 48, height: 48 } });
      const before = state.bitmapList.value.find(known => known.id === id);
      const { width, height, base64 } = record as LowResolutionBitmap;
      const item = { id, dpi, thumbnail: String(thumbnail?.data ?? ''), width, height, base64 };
      const isNew = isNewWarning({ ...item, showMsg: false }, before);
      if (isNew) warnings.push(dpi);
      found.push({ ...item, showMsg: isNew || (before?.showMsg ?? false) });
    }
    state.bitmapList.value = found;
    return warnings;
  }

  return { updateBitmapList };
};
