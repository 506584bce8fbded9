import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import { QCanvasManager } from '../../canvases/registry';
import { useEditorState } from '../editor-state';
import type { EditorState, LowResolutionBitmap } from './state';

const LOW_RESOLUTION = 150;

type Measured = Omit<LowResolutionBitmap, 'showMsg'>;

/** The user hears of a picture again when it was scaled, or when another one has taken its place. */
function isNews(picture: Measured, before: Measured | undefined): boolean {
  if (!before) return true;
  const isSameSize = before.width === picture.width && before.height === picture.height;
  const isSameDpi = before.dpi === picture.dpi;
  return isSameSize ? isSameDpi && before.base64 !== picture.base64 : !isSameDpi;
}

/** Pictures that would look coarse in the size that they are made in. */
export const coarsePictures = (state: EditorState) => {
  /** Answers the resolutions of which the user doesn't know yet. */
  async function updateBitmapList(): Promise<number[]> {
    const { canvas } = QCanvasManager;
    const ids = useEditorState().allDisplays.flatMap(({ id, type }) => (type === DISPLAY_TYPE.BITMAP && id ? id : []));
    const found: LowResolutionBitmap[] = [];
    const news: number[] = [];
    if (canvas && ids.length)
      for (const record of canvas.getMultiDisplayJSON(ids, { texture: true })) {
        if (!record.dpi) continue;
        const dpi = Math.round(Math.min(record.dpi.dpiX, record.dpi.dpiY));
        if (dpi >= LOW_RESOLUTION) continue;
        const id = record.id!;
        const thumbnail = await canvas.exportObjThumbnail({ query: [id], frame: { width: 48, height: 48 } });
        const { width, height, base64 } = record as LowResolutionBitmap;
        const picture = { id, dpi, thumbnail: String(thumbnail?.data ?? ''), width, height, base64 };
        const before = state.bitmapList.value.find(known => known.id === id);
        const isNew = isNews(picture, before);
        if (isNew) news.push(dpi);
        found.push({ ...picture, showMsg: isNew || (before?.showMsg ?? false) });
      }
    state.bitmapList.value = found;
    return news;
  }

  return { updateBitmapList };
};
