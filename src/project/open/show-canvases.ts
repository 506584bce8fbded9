import { checkAndPreprocessDisplays } from '@/canvas/formats/migrate-canvases';
import type { CanvasRecord } from '@/canvas/formats/stored-canvas';
import { TextGlyphs } from '@/canvas/model/text/text-glyphs';
import { preloadTextGlyphsForCanvas, type LostText } from '@/fonts';
import { useMessageStore } from '@/platform/message-store';
import { getServiceSettings } from '@/platform/services/service-settings';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import { QCanvasManager } from '../canvases/registry';
import { forgetCanvasMember } from '../document/opened-document';
import { fontManager } from '../fonts';
import { neighbours } from '../neighbours';
import { useDisplayStore } from '../stores/display-store';
import { useEditorState } from '../stores/editor-state';
import { renderCanvas } from '../stores/editor/canvas-list';
import { useFontStore } from '../stores/font-store';
import { isVariable, replaceLostFonts, type PathsOfTexts } from './replace-lost-fonts';

/** Brings stored canvases up to date and shows them. Gives the outlines that take the place of texts. */
export async function showCanvases(request: {
  canvas: CanvasRecord[];
  version: string;
  canvasId: string;
}): Promise<{ convertTextToPathsResults: PathsOfTexts }> {
  const { canvas, version, canvasId } = request;
  QCanvasManager.id = canvasId;
  await useDisplayStore().findFontsOf(canvas.flatMap(({ displays = [] }) => displays));
  const found = checkAndPreprocessDisplays(canvas, fontManager(), TextGlyphs, DISPLAY_TYPE, version);
  const lost = found.lossFontTextInfos as LostText[];
  const canBecomePaths = found.supportTextToPath && !lost.every(text => isVariable(canvas, text));
  const convertTextToPathsResults = lost.length ? await replaceLostFonts(canvas, lost, canBecomePaths) : [];
  await preloadTextGlyphsForCanvas(canvas, fontManager());
  if (version?.includes('beta') && found.hasBetaText) tellOtherTextVersion();
  await renderCanvas({ canvas, canvasId });
  if (neighbours.batchTemplate.setImportBatchData) {
    await neighbours.batchTemplate.setImportBatchData(canvas);
    forgetCanvasMember('batchData');
  }
  if (lost.length && !canBecomePaths)
    useFontStore().updateLossFontsVisible({ visible: true, lossFonts: found.lossFonts, useLegacy: true });
  takeGrid(canvas[0]);
  return { convertTextToPathsResults };
}

function tellOtherTextVersion(): void {
  useMessageStore().pushMessage({
    type: 'warning',
    options: { duration: 5000, keepAliveOnHover: true },
    render: {
      textI18nKey: 'canvas.message.text_version_not_match',
      link: { labelI18nKey: 'canvas.message.learn_more', href: getServiceSettings().site?.support },
    },
  });
}

/** The project's grid, where the user has set none. */
function takeGrid(canvas: CanvasRecord | undefined): void {
  const stored = canvas?.extendInfo?.gridOptions as { color?: 'normal'; isShow?: boolean } | undefined;
  const editor = useEditorState();
  if (stored?.isShow && stored.color && !editor.gridOptions) editor.gridOptions = { color: stored.color, isShow: true };
}
