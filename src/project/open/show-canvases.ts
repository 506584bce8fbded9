import { partition } from 'lodash-es';
import { checkAndPreprocessDisplays } from '@/canvas/formats/migrate-canvases';
import type { CanvasRecord } from '@/canvas/formats/stored-canvas';
import { ascending } from '@/canvas/grouping';
import { outlineTextMask } from '@/canvas/model/masks';
import type { ElementRecord } from '@/canvas/model/record';
import { TextGlyphs } from '@/canvas/model/text/text-glyphs';
import { weldRecords } from '@/canvas/model/weld';
import {
  convertTextToPaths,
  LossFontProcessMode,
  preloadTextGlyphsForCanvas,
  replaceTextLossFonts,
  type LostText,
} from '@/fonts';
import { useMessageStore } from '@/platform/message-store';
import { getServiceSettings } from '@/platform/services/service-settings';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import { useCloudStorageActionStore } from '@/recovery/change-recorder';
import { QCanvasManager } from '../canvases/registry';
import { forgetCanvasMember } from '../document/opened-document';
import { fontManager } from '../fonts';
import { neighbours } from '../neighbours';
import { useEditorState } from '../stores/editor-state';
import { renderCanvas } from '../stores/editor/canvas-list';
import { useFontStore } from '../stores/font-store';

type PathsOfText = ReturnType<typeof convertTextToPaths>;

/** A table writes another text into it for each piece: as outlines, all would have the same. */
function isVariable(canvas: CanvasRecord[], { canvasIndex, text }: LostText): boolean {
  const { varList } = (canvas[canvasIndex].batchData ?? {}) as { varList?: unknown };
  return Array.isArray(varList) && varList.some(variable => variable?.id === text.id);
}

const fontsOf = (texts: LostText[]) => new Set(texts.map(({ fontAttrs }) => fontAttrs.fontFamily));

async function replaceLostFonts(canvas: CanvasRecord[], lost: LostText[], canBecomePaths: boolean) {
  const answer = canBecomePaths
    ? await useFontStore().openLossFontsModal({ useLegacy: false, lossFonts: fontsOf(lost) })
    : LossFontProcessMode.REPLACE_FONT;
  if (answer === LossFontProcessMode.TO_PATHS) {
    const [variables, others] = partition(lost, text => isVariable(canvas, text));
    replaceTextLossFonts(variables, fontManager());
    if (variables.length)
      useFontStore().updateLossFontsVisible({ visible: true, lossFonts: fontsOf(variables), useLegacy: true });
    const isMask = ({ picture }: LostText) => Boolean(picture);
    for (const { picture, text } of others.filter(isMask)) picture!.mask = outlineTextMask(text) ?? text;
    const converted = convertTextToPaths(
      others.filter(one => !isMask(one)),
      canvas,
      TextGlyphs,
      false,
    );
    // Single letters would be cut where they lie over each other.
    for (const one of converted)
      if (one.text.style?.isWeld) one.paths = await weldRecords(one.paths as ElementRecord[]);
    return converted;
  }
  replaceTextLossFonts(lost, fontManager());
  if (!canBecomePaths) useCloudStorageActionStore().replaceToDefaultFont = true;
  return [];
}

/** Brings stored canvases up to date and shows them. Gives the outlines that take the place of texts. */
export async function showCanvases(request: {
  canvas: CanvasRecord[];
  version: string;
  canvasId: string;
}): Promise<{ convertTextToPathsResults: PathsOfText }> {
  const { canvas, version, canvasId } = request;
  QCanvasManager.id = canvasId;
  await fontManager().findFontsOf(canvas.flatMap(({ displays = [] }) => displays));
  const found = checkAndPreprocessDisplays(canvas, fontManager(), TextGlyphs, DISPLAY_TYPE, version);
  const lost = found.lossFontTextInfos as LostText[];
  const canBecomePaths = found.supportTextToPath && !lost.every(text => isVariable(canvas, text));
  const convertTextToPathsResults = lost.length ? await replaceLostFonts(canvas, lost, canBecomePaths) : [];
  await preloadTextGlyphsForCanvas(canvas, fontManager());
  if (version?.includes('beta') && found.hasBetaText)
    useMessageStore().pushMessage({
      type: 'warning',
      options: { duration: 5000, keepAliveOnHover: true },
      render: {
        textI18nKey: 'canvas.message.text_version_not_match',
        link: { labelI18nKey: 'canvas.message.learn_more', href: getServiceSettings().site?.support },
      },
    });
  await renderCanvas({ canvas, canvasId });
  if (neighbours.batchTemplate.setImportBatchData) {
    await neighbours.batchTemplate.setImportBatchData(canvas);
    forgetCanvasMember('batchData');
  }
  if (lost.length && !canBecomePaths)
    useFontStore().updateLossFontsVisible({ visible: true, lossFonts: found.lossFonts, useLegacy: true });
  const stored = canvas[0]?.extendInfo?.gridOptions as { color?: 'normal'; isShow?: boolean } | undefined;
  const editor = useEditorState();
  if (stored?.isShow && stored.color && !editor.gridOptions) editor.gridOptions = { color: stored.color, isShow: true };
  return { convertTextToPathsResults };
}

/** The outlines take the place of their text, in its group and between what lies above and below it. */
export function placeOutlines(results: PathsOfText): void {
  for (const { canvasId, paths, text } of results) {
    const canvas = QCanvasManager.getCanvas(canvasId);
    if (!canvas || !paths.length) continue;
    let running = 'g-temp';
    for (const record of paths as ElementRecord[]) {
      if (record.groupTag?.startsWith('g-')) running = record.groupTag as string;
      else record.groupTag = running;
    }
    canvas.removeElements([text.id as string], false, false);
    canvas.unreadableRecords = canvas.unreadableRecords.filter(({ id }) => id !== text.id);
    canvas.importDisplayJSON(paths as ElementRecord[], {
      needRecord: false,
      autoSelected: false,
      ignoreUpdateZOrder: true,
      createNewGroupTag: running === 'g-temp',
      groupTags: [running],
    });
    if (!canvas.groupMap[running] && running !== 'g-temp') canvas.addGroupMapItem(running);
  }
  // Only now: until here the others have to stand where the file says.
  for (const id of new Set(results.map(({ canvasId }) => canvasId))) {
    const canvas = QCanvasManager.getCanvas(id);
    canvas?.renumber(canvas.getInteractiveElements().sort(ascending));
  }
}
