import { cloneDeep } from 'lodash-es';
import { SUB_EDIT_MODE } from '@/canvas/enums';
import type { ElementRecord } from '@/canvas/model/record';
import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import type { PointLike } from '@/geometry/point';
import { gtmCopyPaste } from '@/platform/analytics/editor-events';
import { logger } from '@/platform/logger';
import { useMessageStore } from '@/platform/message-store';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import { QCanvasManager } from '../canvases/registry';
import { fontManager } from '../fonts';
import { useOperationStore } from '../history/operation-store';
import { useDisplayStore } from '../stores/display-store';
import { useEditorState } from '../stores/editor-state';
import { useImportStore } from '../stores/import-store';
import { readContentRecord, type ContentRecord } from './content-record';
import { areWords, DRAWING_TYPE, KVX_EDITOR_TEXT_EDIT, QClipboard } from './q-clipboard';

/** A view's own last copy needn't go through the clipboard's text: 20 MB take a second there. */
function readContent(text: string): ContentRecord | undefined {
  const { clipboardData } = QCanvasManager;
  const id = /"contentID":"([^"]+)"/.exec(text.slice(0, 200))?.[1];
  if (id && clipboardData.contentID === id) return clipboardData as ContentRecord;
  const content = readContentRecord(text);
  return content && { ...content, isFromElsewhere: true };
}

/** Each letter is a shape: many more would keep the page busy for minutes, or end it. */
const LONGEST_TEXT = 10_000;

function tellTooLong(length: number): void {
  const [count, most] = [length, LONGEST_TEXT].map(number => number.toLocaleString('en'));
  useMessageStore().pushMessage({
    key: 'textTooLong',
    type: 'warning',
    contentI18nKey: 'editor.project.text_too_long',
    contentI18nArgs: { count, most },
    options: { duration: 8000, keepAliveOnHover: true },
  });
}

/** Some programs copy drawings as their code. */
const isDrawingCode = (text: string) => /^\s*</.test(text) && /<\/svg\s*>\s*$/.test(text.slice(-100));

/** Pastes one item of the clipboard. Without a point, copies lie beside what they were copied from. */
export async function renderClipboardText(text: string, point?: PointLike | null, type?: string): Promise<void> {
  if (type === 'text/plain') await pasteWords(text, point);
  else if (type === 'text/html') await pasteOwnContent(text, point);
}

async function pasteWords(text: string, point?: PointLike | null): Promise<void> {
  const { isEditingText, canvas } = useEditorState();
  if (!isEditingText && isDrawingCode(text))
    await renderClipboardFile(new File([text], 'clipboard.svg', { type: DRAWING_TYPE }));
  else if (text.length > LONGEST_TEXT) tellTooLong(text.length);
  else if (isEditingText) canvas?.onPaste(text);
  else await pastePlainText(text, point);
}

/** What was copied in a project. HTML of other programs comes as plain text or as a picture, too. */
async function pasteOwnContent(html: string, point?: PointLike | null): Promise<void> {
  const metadata = QClipboard.parseKVXContent(html);
  // What was copied inside a text comes as plain text, too. Who takes this instead has removed the mark.
  if (!metadata || metadata.startsWith(KVX_EDITOR_TEXT_EDIT)) return;
  const content = readContent(metadata);
  if (!content) return;
  const { isEditingText, isEditingCompoundPath, canvas } = useEditorState();
  if (isEditingText) {
    const [only] = content.data;
    if (content.data.length === 1 && only.type === DISPLAY_TYPE.TEXT) canvas?.onPaste(only.text);
    return;
  }
  const isContour = content.subOpMode === SUB_EDIT_MODE.COMPOUND_PATH_EDIT;
  if (isContour === isEditingCompoundPath) await importContent(content, point);
}

async function pastePlainText(text: string, point?: PointLike | null): Promise<void> {
  const importing = useImportStore();
  if (point) {
    const place = useEditorState().canvas?.clientPointToViewportPoint(point);
    await importing.addTextToCanvas({ text, offsetX: place?.x ?? 0, offsetY: place?.y ?? 0 });
    return;
  }
  const { x, y } = importing.getImportDisplayOffset();
  await importing.addTextToCanvas({ text, offsetX: x, offsetY: y, alignMode: 'center' });
}

async function importContent(content: ContentRecord, point?: PointLike | null): Promise<void> {
  const { canvas, currentId, isEditingCompoundPath } = useEditorState();
  const records = cloneDeep(content.data);
  if (!canvas || !records.length) return;
  const { canvasId, contentID, clipType, type = '' } = content;
  const isSameCanvas = canvasId === currentId;
  if (!point) useImportStore().setSameDisplayOffset(currentId, contentID, records, clipType === 'copy' && isSameCanvas);
  if (isEditingCompoundPath) canvas.onPaste(records);
  else {
    await loadFonts(content, records);
    // Quick hands undo one paste and go on to the next.
    await useOperationStore().historyManager.stepsEnd();
    addElements(canvas, content, records, point);
  }
  gtmCopyPaste({
    object: records.length > 1 ? 'multipleObject' : records[0].type,
    source: isSameCanvas ? 'samePanel' : 'diffPanel',
    mode: type,
  });
}

async function loadFonts(content: ContentRecord, records: ElementRecord[]): Promise<void> {
  try {
    // Another view may know a font that was installed since this one has read the list. Once is enough.
    if (content.isFromElsewhere && content !== QCanvasManager.clipboardData)
      await useDisplayStore().findFontsOf(records);
    await fontManager().preloadFontAndGlyphsForObjs(records);
  } catch (error) {
    logger.warn('=> paste: fonts', error);
  }
}

function addElements(canvas: QCanvas, content: ContentRecord, records: ElementRecord[], point?: PointLike | null) {
  const { canvasId, clipType, isFromElsewhere, groupTags, pasteGroupMap, effectData } = content;
  const comesBack = clipType === 'cut' && canvasId === canvas.id && !isFromElsewhere;
  // Their new elements take the processing parameters of these.
  QCanvasManager.clipboardData = { ...content, isArriving: true };
  try {
    canvas.importCopyPasteData(records, { groupTags, pasteGroupMap, byScreenPosition: point, effectData, comesBack });
  } finally {
    QCanvasManager.clipboardData = content;
  }
}

/** Several files are one step. The editor names those that can't be read. */
export async function renderClipboardFile(...files: File[]): Promise<void> {
  if (!files.length) return;
  const requests = files.map(file => ({ file, source: 'clipboard' }));
  const importing = useImportStore();
  const opened = requests.length > 1 ? importing.openImageList(requests) : importing.openImage(requests[0]);
  await opened.catch(() => {});
}

/** What browsers call a picture that is in no file. */
const NAMELESS = 'image.png';

/** What a press of the keys brings. */
export async function renderClipboardData(data: DataTransfer): Promise<void> {
  // The browser empties the data as soon as the event is over.
  const contents = [...data.types].map(type => ({ type, text: data.getData(type) }));
  const files = [...data.files];
  const html = contents.find(({ type }) => type === 'text/html')?.text ?? '';
  if (html.includes(KVX_EDITOR_TEXT_EDIT) && contents.some(({ type }) => type === 'text/plain')) {
    await renderClipboardText(html.replace(KVX_EDITOR_TEXT_EDIT, ''), undefined, 'text/html');
    return;
  }
  // Files come with their names as text, and cells of a table with a picture of them.
  const text = contents.find(({ type }) => type === 'text/plain')?.text ?? '';
  const isLikeness = areWords(text, html) && files.every(({ name }) => name === NAMELESS && !text.includes(name));
  if (files.length && !isLikeness) return renderClipboardFile(...files);
  for (const { type, text } of contents)
    if (type === 'text/plain' || type === 'text/html') await renderClipboardText(text, undefined, type);
}
