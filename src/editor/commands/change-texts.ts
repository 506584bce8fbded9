import type { ElementRecord } from '@/canvas/model/record';
import { getTextFontAttrs, textFontAttrsToFontData } from '@/fonts';
import { gtmButtonClick } from '@/platform/analytics/application-events';
import { gtmTextEdit } from '@/platform/analytics/editor-events';
import { QCanvasManager } from '@/project/canvases/registry';
import { fontManager } from '@/project/fonts';
import { useEditorStore } from '@/project/stores/editor-store';
import { endPreview } from './preview-texts';
import { changeOf, needsGlyphs, readGlyphs, selectedTexts, withChange, type TextAttribute } from './text-change';

/** Makes one step of history for all selected texts. */
export const handleUpdateStyle = (id: TextAttribute, value: unknown): Promise<void> =>
  useEditorStore().noteChange(changeSelected(id, value));

async function changeSelected(id: TextAttribute, value: unknown): Promise<void> {
  const texts = selectedTexts();
  const canvas = QCanvasManager.canvas;
  if (!canvas || !texts.length || (id === 'text' && texts.length > 1)) return;
  endPreview();
  const change = changeOf(id, value, texts);
  report(id, change, texts);
  const takeCurrent = noteNewest(id, change, texts);
  if (needsGlyphs(id)) {
    if (isOfFont(id)) fontManager().setCurrentFont(textFontAttrsToFontData(fontOf(texts[0], change)));
    await readGlyphs(texts, change);
  }
  const targets = takeCurrent().filter(text => canvas.getElementById(text.id!));
  if (!targets.length) return;
  const ids = targets.map(text => text.id!);
  const attributes = { ...change, textsFixupAnchor: heldByAnchor(id, targets) };
  // Meanwhile another canvas may be in front.
  if (canvas === QCanvasManager.canvas) await useEditorStore().updateDisplayAttr(attributes, {}, ids);
  else canvas.updateSelectedAttributes(attributes, ids);
}

/** Family and weight decide together which letters are drawn. */
const isOfFont = (id: TextAttribute) => id === 'fontFamily' || id === 'fontSubfamily';
const fontOf = (text: ElementRecord, change: ElementRecord) => getTextFontAttrs(withChange(text, change));

/** The newest change of each text and kind, since fonts arrive in any order. */
const newest = new Map<string, ElementRecord>();

/** The answer takes those texts that no other change of this kind has reached meanwhile. */
function noteNewest(id: TextAttribute, change: ElementRecord, texts: readonly ElementRecord[]): () => ElementRecord[] {
  const keyOf = (text: ElementRecord) => `${text.id} ${isOfFont(id) ? 'font' : id}`;
  for (const text of texts) newest.set(keyOf(text), change);
  return () => {
    const current = texts.filter(text => newest.get(keyOf(text)) === change);
    for (const text of current) newest.delete(keyOf(text));
    return current;
  };
}

/** A centred text stays on its centre. Alignment moves straight texts by itself. */
const heldByAnchor = (id: TextAttribute, texts: readonly ElementRecord[]) =>
  texts.filter(({ style }) => id !== 'align' || Boolean(style?.curveY)).map(text => text.id!);

function report(id: TextAttribute, change: ElementRecord, texts: readonly ElementRecord[]): void {
  if (id === 'isUppercase' && change.style.isUppercase) gtmButtonClick({ name: 'capital' });
  if (!isOfFont(id)) return;
  const { fontFamily, fontSubfamily: fontSubStyle, fontSource: source } = fontOf(texts[0], change);
  const fontSource = fontManager().isSingleLineFont(fontFamily, fontSubStyle) ? 'singleLine' : source;
  gtmTextEdit({ fontSource, fontFamily, ...(id === 'fontSubfamily' && { fontSubStyle }) });
}
