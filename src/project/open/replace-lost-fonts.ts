import { partition } from 'lodash-es';
import type { CanvasRecord } from '@/canvas/formats/stored-canvas';
import { ascending } from '@/canvas/grouping';
import { outlineTextMask } from '@/canvas/model/masks';
import { weldRecords } from '@/canvas/model/weld';
import type { ElementRecord } from '@/canvas/model/record';
import { TextGlyphs } from '@/canvas/model/text/text-glyphs';
import { convertTextToPaths, LossFontProcessMode, replaceTextLossFonts, type LostText } from '@/fonts';
import { useCloudStorageActionStore } from '@/recovery/change-recorder';
import { QCanvasManager } from '../canvases/registry';
import { fontManager } from '../fonts';
import { useFontStore } from '../stores/font-store';

/** Texts, and the paths that take their places. */
export type PathsOfTexts = ReturnType<typeof convertTextToPaths>;

/** A table writes another text into it for each piece: as outlines, all would have the same. */
export function isVariable(canvas: CanvasRecord[], { canvasIndex, text }: LostText): boolean {
  const { varList } = (canvas[canvasIndex].batchData ?? {}) as { varList?: unknown };
  return Array.isArray(varList) && varList.some(variable => variable?.id === text.id);
}

const fontsOf = (texts: LostText[]) => new Set(texts.map(({ fontAttrs }) => fontAttrs.fontFamily));

/** Gives texts whose fonts this computer lacks other fonts or, where the user wants that, the outlines that they carry. */
export async function replaceLostFonts(
  canvas: CanvasRecord[],
  lost: LostText[],
  canBecomePaths: boolean,
): Promise<PathsOfTexts> {
  if (!canBecomePaths) {
    replaceTextLossFonts(lost, fontManager());
    useCloudStorageActionStore().replaceToDefaultFont = true;
    return [];
  }
  const answer = await useFontStore().openLossFontsModal({ useLegacy: false, lossFonts: fontsOf(lost) });
  if (answer === LossFontProcessMode.TO_PATHS) return outlineTexts(canvas, lost);
  replaceTextLossFonts(lost, fontManager());
  return [];
}

async function outlineTexts(canvas: CanvasRecord[], lost: LostText[]): Promise<PathsOfTexts> {
  const [variables, others] = partition(lost, text => isVariable(canvas, text));
  replaceTextLossFonts(variables, fontManager());
  if (variables.length)
    useFontStore().updateLossFontsVisible({ visible: true, lossFonts: fontsOf(variables), useLegacy: true });
  const [masks, texts] = partition(others, ({ picture }) => Boolean(picture));
  for (const { picture, text } of masks) picture!.mask = outlineTextMask(text) ?? text;
  const outlined = convertTextToPaths(texts, canvas, TextGlyphs, false);
  // Single letters would be cut where they lie over each other.
  for (const one of outlined) if (one.text.style?.isWeld) one.paths = await weldRecords(one.paths as ElementRecord[]);
  return outlined;
}

/** The outlines take the place of their text, in its group and between what lies above and below it. */
export function placeOutlines(outlined: PathsOfTexts): void {
  for (const one of outlined) if (one.paths.length) placePaths(one);
  // Only now: until here the others have to stand where the file says.
  for (const id of new Set(outlined.map(({ canvasId }) => canvasId))) {
    const canvas = QCanvasManager.getCanvas(id);
    canvas?.renumber(canvas.getInteractiveElements().sort(ascending));
  }
}

/** Letters that lie in no group become one of their own. */
const NEW_GROUP = 'g-temp';

function placePaths({ canvasId, paths, text }: PathsOfTexts[number]): void {
  const canvas = QCanvasManager.getCanvas(canvasId);
  if (!canvas) return;
  let group = NEW_GROUP;
  for (const record of paths as ElementRecord[])
    if (record.groupTag?.startsWith('g-')) group = record.groupTag as string;
    else record.groupTag = group;
  canvas.removeElements([text.id as string], false, false);
  canvas.unreadableRecords = canvas.unreadableRecords.filter(({ id }) => id !== text.id);
  canvas.importDisplayJSON(paths as ElementRecord[], {
    needRecord: false,
    autoSelected: false,
    ignoreUpdateZOrder: true,
    createNewGroupTag: group === NEW_GROUP,
    groupTags: [group],
  });
  if (!canvas.groupMap[group] && group !== NEW_GROUP) canvas.addGroupMapItem(group);
}
