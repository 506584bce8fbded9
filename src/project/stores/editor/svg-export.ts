/*
 * Exports the canvas as SVG text, saves it and reports how that went. The export state goes from
 * processing to success or fail, and the steps run strictly in turn: end open edits, produce the
 * text, ask about texts if there are any, save. A failure or refusal at any of them jumps to one
 * catch block, and the analytics report is sent after either ending.
 */
import { gtmExportSvg } from '@/platform/analytics/editor-events';
import { createPromiseHandler } from '@/platform/async';
import { saveSVGFile } from '@/platform/files/save-file';
import { logger } from '@/platform/logger';
import { useMessageStore } from '@/platform/message-store';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import { EXPORT_SVG_NO_TEXT_TIPS } from '@/protocol/processing';
import { QCanvasManager } from '../../canvases/registry';
import { VERSION } from '../../document/build';
import { exportSvgTextOption } from './dialogs';
import { endEdits } from './modes-and-selection';
import { SUPERSEDED, type EditorState } from './state';

/** An export ends with these when its dialog is closed or another export takes its place. */
const GIVEN_UP = ['CANCEL', SUPERSEDED];

/** Saves the drawing, or what is selected of it, as an SVG file. */
export const svgExport = (state: EditorState) => {
  // Resolves at once when the user's stored choice is to skip the question. Otherwise it waits for
  // the dialog, and a rejection passes through to exportSVG, which then stops before saving.
  async function askAboutTexts(): Promise<void> {
    if (localStorage.getItem(EXPORT_SVG_NO_TEXT_TIPS) === 'true') return;
    const promiseHandler = createPromiseHandler<unknown>();
    exportSvgTextOption({ visible: true, promiseHandler });
    await promiseHandler.promise;
  }

  async function exportSVG({ onlySelected = false, source = 'auto' } = {}): Promise<void> {
    // Starts as a success with no error type; the steps below correct it. The source is used only
    // here, as the entry.
    const report = { entry: source, size: 0, suffix: 'svg', result: true, type: '' };
    state.exportSvgState.value = 'processing';
    try {
      const { canvas } = QCanvasManager;
      // The canvas is picked before this wait, so the export stays with it even if another becomes
      // current meanwhile.
      await endEdits();
      const exported = await canvas?.exportSVGString({
        objs: onlySelected ? 'selected' : 'all',
        // Whoever selects a group means what shows of it; what is hidden alone is meant itself.
        hidesHidden: !onlySelected || canvas.selected.some(({ visible }) => visible),
        template: (_properties, parts) => {
          // Keeps only what stands before the root tag, such as an XML declaration, because the
          // root is written anew below with the version added.
          const [head] = parts.doc().split('<svg', 1);
          return [head, parts.svg({ 'kvx:version': VERSION })];
        },
      });
      // Also reached when there is no canvas, since the optional call then gives undefined.
      if (!exported) throw new Error('Unexpected return value from exportSVG()');
      if (exported.objTypeCounts?.[DISPLAY_TYPE.TEXT]) await askAboutTexts();
      await saveSVGFile(exported.data);
      report.size = exported.data.length;
      // The file is saved even if some elements failed. With 2 failures the state is still 'fail',
      // the report's result is false and the warning counts 2.
      const missing = exported.failed.length;
      report.result = missing === 0;
      state.exportSvgState.value = missing ? 'fail' : 'success';
      if (missing)
        useMessageStore().pushMessage({
          type: 'warning',
          contentI18nKey: 'editor.project.elements_not_exported',
          contentI18nArgs: { count: String(missing) },
        });
    } catch (error) {
      report.result = false;
      // A dialog may reject with a bare string, which String() keeps as it is, so it can be
      // matched against GIVEN_UP.
      report.type = error instanceof Error ? error.message || (error.stack ?? '') : String(error);
      state.exportSvgState.value = 'fail';
      // Giving up also ends in 'fail', but it is neither logged nor shown as an error.
      if (!GIVEN_UP.includes(report.type)) {
        logger.error('=> exportSVG', error);
        useMessageStore().pushMessage({ type: 'error', contentI18nKey: 'device.setting.export_fail' });
      }
    }
    gtmExportSvg(report);
  }

  return { exportSVG };
};
