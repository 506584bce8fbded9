import type { ElementRecord } from '@/canvas/model/record';
import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import {
  adjustSubfamilyForFamilyChanges,
  getTextFontAttrs,
  textFontAttrsToFontData,
  type TextFontAttrs,
} from '@/fonts';
import { gtmButtonClick } from '@/platform/analytics/application-events';
import { gtmTextEdit } from '@/platform/analytics/editor-events';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import { fontManager } from '@/project/fonts';
import { useDisplayStore } from '@/project/stores/display-store';
import { useEditorStore } from '@/project/stores/editor-store';
import { fromFontFamilyOptValue, LETTER_CASE } from '@/project/text-attributes';
import { QCanvasManager } from '@/project/canvases/registry';

export type TextAttribute =
  | 'fontFamily'
  | 'fontSubfamily'
  | 'fontSize'
  | 'leading'
  | 'letterSpacing'
  | 'align'
  | 'isUppercase'
  | 'isWeld'
  | 'text';

/** These are drawn with other letters, which have to be read first. */
const NEEDS_GLYPHS: readonly TextAttribute[] = ['fontFamily', 'fontSubfamily', 'isUppercase', 'text'];

export const selectedTexts = (): ElementRecord[] =>
  useEditorStore().selected.data.filter(({ type }) => type === DISPLAY_TYPE.TEXT);

/** The family keeps the weight where it has it. Texts of different weights begin anew. */
function familyStyle(value: string, texts: readonly ElementRecord[]): Partial<TextFontAttrs> {
  const family = fromFontFamilyOptValue(value) as TextFontAttrs;
  const [first, ...others] = texts.map(({ style }) => style?.fontSubfamily as string | undefined);
  const common = others.every(name => name === first) ? (first ?? '') : '';
  return adjustSubfamilyForFamilyChanges(family, common, useDisplayStore().fonts);
}

function changeOf(id: TextAttribute, value: unknown, texts: readonly ElementRecord[]): ElementRecord {
  if (id === 'text') return { text: value };
  if (id === 'fontFamily') return { style: familyStyle(String(value), texts) };
  return { style: { [id]: id === 'isUppercase' ? value === true || value === LETTER_CASE.UPPERCASE : value } };
}

/** A centred text stays on its centre. Alignment moves straight texts by itself. */
const heldByAnchor = (id: TextAttribute, texts: readonly ElementRecord[]) =>
  texts.filter(({ style }) => id !== 'align' || Boolean(style?.curveY)).map(({ id: own }) => own!);

const withChange = (text: ElementRecord, change: ElementRecord) => ({
  ...text,
  ...change,
  style: { ...text.style, ...change.style } as ElementRecord,
});

function report(id: TextAttribute, change: ElementRecord, texts: readonly ElementRecord[]): void {
  if (id === 'isUppercase' && change.style.isUppercase) gtmButtonClick({ name: 'capital' });
  if (id !== 'fontFamily' && id !== 'fontSubfamily') return;
  const font = getTextFontAttrs(withChange(texts[0], change));
  const fontSource = fontManager().isSingleLineFont(font.fontFamily, font.fontSubfamily)
    ? 'singleLine'
    : font.fontSource;
  const { fontFamily, fontSubfamily: fontSubStyle } = font;
  gtmTextEdit({ fontSource, fontFamily, ...(id === 'fontSubfamily' && { fontSubStyle }) });
}

/** The newest change of each text and kind, since fonts arrive in any order. */
const newest = new Map<string, ElementRecord>();
/** What is to be tried on, once its letters are there. */
let wantedLook: ElementRecord | undefined;
let shownOn: QCanvas | undefined;

/** Makes one step of history for all selected texts. */
export const handleUpdateStyle = (id: TextAttribute, value: unknown): Promise<void> =>
  useEditorStore().noteChange(makeChange(id, value));

async function makeChange(id: TextAttribute, value: unknown): Promise<void> {
  const texts = selectedTexts();
  const canvas = QCanvasManager.canvas;
  if (!canvas || !texts.length || (id === 'text' && texts.length > 1)) return;
  endPreview();
  const change = changeOf(id, value, texts);
  report(id, change, texts);
  // Family and weight decide together which letters are drawn.
  const keyOf = (text: ElementRecord) => `${text.id} ${id === 'fontSubfamily' ? 'fontFamily' : id}`;
  for (const text of texts) newest.set(keyOf(text), change);
  if (NEEDS_GLYPHS.includes(id)) {
    const changed = texts.map(text => withChange(text, change));
    if (id === 'fontFamily' || id === 'fontSubfamily')
      fontManager().setCurrentFont(textFontAttrsToFontData(getTextFontAttrs(changed[0])));
    await fontManager().preloadFontAndGlyphsForObjs(changed);
  }
  const targets = texts.filter(text => newest.get(keyOf(text)) === change);
  for (const text of targets) newest.delete(keyOf(text));
  const ids = targets.map(text => text.id!).filter(textId => canvas.getElementById(textId));
  if (!ids.length) return;
  const attributes = { ...change, textsFixupAnchor: heldByAnchor(id, targets).filter(textId => ids.includes(textId)) };
  // Meanwhile another canvas may be in front.
  if (canvas === QCanvasManager.canvas) await useEditorStore().updateDisplayAttr(attributes, {}, ids);
  else canvas.updateSelectedAttributes(attributes, ids);
}

/** A pointer that runs down the list doesn't open every font on its way. */
const REST = 60;

/** Shows the selected texts as they would be; nothing is changed by that. */
export async function previewTexts(id: TextAttribute, value: unknown): Promise<void> {
  const texts = selectedTexts();
  const canvas = QCanvasManager.canvas;
  if (!canvas || !texts.length || value === null || value === undefined || value === '') return;
  const change = changeOf(id, value, texts);
  wantedLook = change;
  if (NEEDS_GLYPHS.includes(id)) {
    await new Promise(done => setTimeout(done, REST));
    if (wantedLook !== change) return;
    await fontManager().preloadFontAndGlyphsForObjs(texts.map(text => withChange(text, change)));
    if (wantedLook !== change) return;
  }
  const ids = texts.map(text => text.id!);
  // The selection may have gone on while the font was read.
  if (canvas !== QCanvasManager.canvas || selectedTexts().some((text, index) => text.id !== ids[index])) return;
  shownOn = canvas;
  canvas.tryOn(change, ids);
}

/** Also drops what is still being read. */
export function endPreview(): void {
  wantedLook = undefined;
  shownOn?.endTryingOn();
  shownOn = undefined;
}
