import { generatorUrlToFile } from '@/platform/files/address-to-file';
import { logger } from '@/platform/logger';
import { checkCanvases } from '../../document/check-canvases';
import { readFile } from '../../document/project-file';
import { fontManager } from '../../fonts';
import { fetchFile } from '../../open/fetch-file';
import { noteImport } from '../editor/pending-changes';
import { useEditorState } from '../editor-state';
import type { OpenImageOptions } from './requests';
import { isWriting, writingRests } from './writing-rests';

export interface DownloadRequest {
  url: string;
  source?: string;
  traceInfo?: unknown;
}

/** What could be had of some pictures on the way to the canvas. */
export async function downloadAll(list: readonly DownloadRequest[]): Promise<OpenImageOptions[]> {
  const found = await Promise.all(
    list.map(async ({ url, source, traceInfo }) => {
      try {
        return [{ file: await generatorUrlToFile(url), resourceOrigin: source, traceInfo, source }];
      } catch (error) {
        logger.warn('=> import: download', error);
        return [];
      }
    }),
  );
  return found.flat();
}

/** Puts the first canvas of a project's file into the drawing, as one group. */
export async function importTemplate(url: string, place: { offsetX: number; offsetY: number }): Promise<void> {
  const isIntoText = isWriting();
  const file = await fetchFile(url, 'template.kvx');
  const putIn = async () => {
    const [canvasData] = checkCanvases(await readFile(file)).canvas;
    if (!canvasData) throw new Error('The template has no canvas');
    await fontManager().preloadFontAndGlyphsForObjs(canvasData.displays);
    if (!isIntoText) await writingRests();
    useEditorState().canvas?.importCanvasJSONAsTemplate({ canvasData, placeOption: { ...place, alignMode: 'center' } });
  };
  // Only from here on: saving and jobs would wait each time for a server that doesn't answer.
  await noteImport(putIn());
}
