import type { ElementRecord } from '@/canvas/model/record';
import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import { QCanvasManager } from '@/project/canvases/registry';
import { changeOf, needsGlyphs, readGlyphs, selectedTexts, type TextAttribute } from './text-change';

/** A pointer that runs down the list doesn't open every font on its way. */
const REST = 60;

/** What is to be tried on, once its letters are there. */
let wantedLook: ElementRecord | undefined;
let shownOn: QCanvas | undefined;

/** Shows the selected texts as they would be; nothing is changed by that. */
export async function previewTexts(id: TextAttribute, value: unknown): Promise<void> {
  const texts = selectedTexts();
  const canvas = QCanvasManager.canvas;
  if (!canvas || !texts.length || value === null || value === undefined || value === '') return;
  const change = changeOf(id, value, texts);
  wantedLook = change;
  if (needsGlyphs(id)) {
    await new Promise(done => setTimeout(done, REST));
    if (wantedLook !== change) return;
    await readGlyphs(texts, change);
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
