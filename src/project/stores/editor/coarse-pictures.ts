import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import type { ElementRecord } from '@/canvas/model/record';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import { QCanvasManager } from '../../canvases/registry';
import { useEditorState } from '../editor-state';
import type { EditorState, LowResolutionBitmap } from './state';

const LOW_RESOLUTION = 150;

type Measured = Omit<LowResolutionBitmap, 'showMsg'>;

/** Nothing for a picture that is fine enough. */
async function measure(canvas: QCanvas, record: ElementRecord): Promise<Measured | undefined> {
  if (!record.dpi) return undefined;
  const dpi = Math.round(Math.min(record.dpi.dpiX, record.dpi.dpiY));
  if (dpi >= LOW_RESOLUTION) return undefined;
  const id = record.id!;
  const thumbnail = await canvas.exportObjThumbnail({ query: [id], frame: { width: 48, height: 48 } });
  const { width, height, base64 } = record as LowResolutionBitmap;
  return { id, dpi, thumbnail: String(thumbnail?.data ?? ''), width, height, base64 };
}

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
    const records = canvas && ids.length ? canvas.getMultiDisplayJSON(ids, { texture: true }) : [];
    const found: LowResolutionBitmap[] = [];
    const news: number[] = [];
    for (const record of records) {
      const picture = await measure(canvas!, record);
      if (!picture) continue;
      const before = state.bitmapList.value.find(({ id }) => id === picture.id);
      const isNew = isNews(picture, before);
      if (isNew) news.push(picture.dpi);
      found.push({ ...picture, showMsg: isNew || (before?.showMsg ?? false) });
    }
    state.bitmapList.value = found;
    return news;
  }

  return { updateBitmapList };
};
