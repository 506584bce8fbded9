import { BUILD_IN_PLUGIN_EVENT, EDIT_MODE, SUB_EDIT_MODE } from '@/canvas/enums';
import type { SceneElement } from '@/canvas/contracts';
import type { BitmapElement } from '@/canvas/model/bitmap';
import { withMasks, type ElementRecord } from '@/canvas/model/record';
import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import type { PointLike } from '@/geometry/point';
import { delay } from '@/platform/async';
import { QCanvasManager } from '../../canvases/registry';
import { copiesEnd, tellOfCopy } from '../../clipboard/copies-elsewhere';
import type { ContentRecord } from '../../clipboard/content-record';
import { COPY_CONTENT_TYPE, KVX_EDITOR_TEXT_EDIT, QClipboard } from '../../clipboard/q-clipboard';
import { renderClipboardFile, renderClipboardText } from '../../clipboard/render-clipboard';
import { copyParameters } from './copied-parameters';
import { noteChange } from './pending-changes';
import type { EditorState } from './state';

const EFFECT_PLUGIN = 'TangentLineViewPlugin';
const LONGEST_ANSWER = 500;

/** Not while a mask or the nodes of a path are edited. */
export const isAllowCopyAndPaste = ({ opMode, subOpMode }: { opMode: string; subOpMode?: string | null }): boolean =>
  opMode !== EDIT_MODE.BITMAP_MASK && subOpMode !== SUB_EDIT_MODE.VECTOR_EDITOR;

/** What canvas plug-ins have added to the elements, so that their copies get it, too. */
async function getEffectDataFromPlugins(ids: string[]): Promise<unknown> {
  const { canvas } = QCanvasManager;
  if (!canvas?.getPluginByName(EFFECT_PLUGIN)) return null;
  const answer = new Promise(resolve =>
    canvas.emit(BUILD_IN_PLUGIN_EVENT.MESSAGE_TO_PLUGIN, {
      eventName: 'GET_TANGENT_LINE_DATA',
      data: { displayIds: ids, cb: resolve },
    }),
  );
  // A machine's plug-in that never answers must not keep people from copying.
  return Promise.race([answer, delay(LONGEST_ANSWER).then(() => null)]);
}

/** After an undo, a large picture is still on its way: until it has come, its element has the pixels of the other one. */
async function awaitPicture(canvas: QCanvas, record: ElementRecord, copied?: SceneElement): Promise<ElementRecord> {
  const element = copied as (SceneElement & Partial<BitmapElement>) | undefined;
  if (!element?.awaitedPicture) return record;
  let base64: string | undefined;
  while (element.awaitedPicture && !element.destroyed) {
    base64 = element.awaitedPicture;
    await element.ready;
  }
  // One that was deleted at once is copied all the same.
  return element.destroyed ? { ...record, base64 } : canvas.recordOf(element, { texture: true });
}

const idsOf = (records: readonly ElementRecord[]) => records.flatMap(({ id }) => id ?? []);

export const clipboardActions = (state: EditorState) => {
  const isAllowed = () => isAllowCopyAndPaste({ opMode: state.opMode.value, subOpMode: state.subOpMode.value });
  const isEditingText = () => state.subOpMode.value === SUB_EDIT_MODE.TEXT_EDIT;

  async function makeRecord(clipType: 'copy' | 'cut', type?: string): Promise<ContentRecord | undefined> {
    const { canvas } = QCanvasManager;
    const selected = canvas?.exportSelectedJSON({ texture: true });
    if (!canvas || !selected) return undefined;
    // What can't be taken away isn't cut.
    const free = new Set(canvas.transformer.filterTransformDisplays().map(({ id }) => id));
    const data = clipType === 'cut' ? selected.filter(({ id }) => free.has(id!)) : selected;
    if (!data.length) return undefined;
    // Taken before anything is awaited: the selection may change meanwhile.
    const groupTags = [...canvas.getSelectedGroupTags()];
    const pasteGroupMap = canvas.getPasteGroupMap();
    const processing = copyParameters(idsOf(withMasks(data)));
    const elements = new Map(canvas.selected.map(element => [element.id, element]));
    const pictures = Promise.all(data.map(record => awaitPicture(canvas, record, elements.get(record.id!))));
    return {
      clipType,
      contentID: crypto.randomUUID(),
      canvasId: QCanvasManager.id,
      ...(type !== undefined && { type }),
      groupTags,
      pasteGroupMap,
      subOpMode: state.subOpMode.value,
      effectData: await getEffectDataFromPlugins(idsOf(data)),
      data: await pictures,
      ...(processing && { processing }),
    };
  }

  async function editorCopy({ type }: { type?: 'hotkey' | 'menu' } = {}): Promise<void> {
    if (!isAllowed()) return;
    const text = isEditingText() ? String(QCanvasManager.canvas?.onCopy() ?? '') : undefined;
    const record = await makeRecord('copy', type);
    if (!record) return;
    if (text === undefined) {
      QCanvasManager.clipboardData = record;
      await QClipboard.copyContent(record);
    } else if (text) {
      record.data[0] = { ...record.data[0], text };
      QCanvasManager.clipboardData = record;
      await QClipboard.copyContent(KVX_EDITOR_TEXT_EDIT + JSON.stringify(record), 'text/html', text);
    }
  }

  async function editorCut(): Promise<void> {
    if (!isAllowed()) return;
    const { canvas } = QCanvasManager;
    if (!canvas) return;
    if (isEditingText()) {
      const text = String(canvas.onCut() ?? '');
      // What the clipboard refuses stays in the text.
      if (text && !(await QClipboard.copyContent(text, 'text/plain'))) canvas.onPaste(text);
      return;
    }
    const record = await makeRecord('cut');
    if (!record) return;
    // Nothing goes before the clipboard has it.
    if (!(await QClipboard.copyContent(record))) return;
    QCanvasManager.clipboardData = record;
    const ids = idsOf(record.data);
    if (state.subOpMode.value === SUB_EDIT_MODE.COMPOUND_PATH_EDIT) canvas.removeSelected();
    else canvas.removeElements(ids, true, true);
  }

  /** Set until the clipboard has what was copied last; large pictures take a while. */
  let copying: Promise<void> | undefined;
  const noted =
    <Options extends unknown[]>(copy: (...options: Options) => Promise<void>) =>
    (...options: Options): Promise<void> => {
      const tellEnd = tellOfCopy();
      const running = copy(...options).finally(() => {
        if (copying === running) copying = undefined;
        tellEnd();
      });
      return (copying = running);
    };

  async function editorPaste(point?: PointLike | null): Promise<void> {
    // When that fails, the clipboard still has what was copied before.
    await copying?.catch(() => {});
    await copiesEnd();
    if (!isAllowed()) return;
    await QClipboard.pasteContent((kind, content, type) =>
      kind === COPY_CONTENT_TYPE.IMAGE
        ? renderClipboardFile(content as File)
        : renderClipboardText(content as string, point, type),
    );
  }

  const cut = noted(editorCut);

  return {
    editorCopy: noted(editorCopy),
    editorCut: (): Promise<void> => noteChange(cut()),
    editorPaste: (point?: PointLike | null) => noteChange(editorPaste(point)),
    /** In this project or in another one. */
    isCopying: (): boolean => copying !== undefined || copiesEnd() !== undefined,
  };
};
