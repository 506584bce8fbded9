import { decodeAhead } from '@/canvas/model/bitmap/decoding';
import type { ElementRecord } from '@/canvas/model/record';
import { bringIntoView } from '@/canvas/q-canvas/uncover';
import type { EditorResource } from '@/io/import/editor-resource';
import { loadFileToEditorRes } from '@/io/import/load-file';
import { unlessAborted } from '@/platform/async';
import { logger } from '@/platform/logger';
import { getImageFitSize } from '@/platform/settings';
import { PROJECT_STATUS } from '@/project/editor-constants';
import { updateFitSizeVisible } from '../editor/dialogs';
import { noteImport } from '../editor/pending-changes';
import { useEditorState } from '../editor-state';
import { useFontStore } from '../font-store';
import { useProjectState } from '../project-state';
import { nameOf, trackFailedImport, trackImport } from './import-events';
import { tellLeftOut } from './left-out';
import type { ImportRequest, OpenImageOptions } from './requests';
import { isWriting, writingRests } from './writing-rests';

/** The store's side of an import. */
interface ImportSide {
  getImportDisplayOffset(): { x: number; y: number };
  toggleMaterialLoading(loading: boolean): Promise<void>;
  /** Names the files that the editor's notice is about. */
  refuse(names: string[]): void;
}

const omittedOf = ({ data }: EditorResource) => (data && 'omitted' in data ? data.omitted : undefined);
const messageOf = (error: unknown) => (error instanceof Error ? error.message : String(error));

function currentCanvas() {
  const { canvas } = useEditorState();
  if (!canvas) throw new Error('no canvas is open');
  return canvas;
}

const isLarger = ({ data }: EditorResource): boolean => {
  const { worldContentWidth, worldContentHeight } = currentCanvas().viewport;
  return (data?.width ?? 0) > worldContentWidth || (data?.height ?? 0) > worldContentHeight;
};

/**
 * Asks only when something is larger than the work area and no choice is remembered. What arrives while the question is
 * open shares its answer.
 */
async function askToFit(resources: EditorResource[], given?: boolean): Promise<boolean> {
  if (!resources.some(isLarger)) return false;
  const asked = useEditorState().fitSizeModal.promiseHandler?.promise;
  return given ?? getImageFitSize() ?? (await (asked ?? updateFitSizeVisible(true)));
}

const show = (added: readonly ElementRecord[]): void => {
  const canvas = currentCanvas();
  const ids = added.flatMap(({ id }) => id ?? []);
  if (ids.length) bringIntoView(canvas, canvas.getViewportDisplayObjects(ids));
};

/** Before the texts of a drawing are seen in another font than the file's, the user hears of it. */
async function showLossFontsModalForSvgText({ lossFonts }: { lossFonts?: unknown }): Promise<void> {
  const names = [...((lossFonts as Iterable<string> | undefined) ?? [])];
  if (names.length) await useFontStore().openLossFontsModal({ useLegacy: true, lossFonts: names });
}

/** Files on their way to the current canvas. */
export const fileOpening = ({ getImportDisplayOffset, toggleMaterialLoading, refuse }: ImportSide) => {
  /** The next place in the middle of the view, counted from the usable part of the work area. */
  function nextPlace(): Pick<ImportRequest, 'offsetX' | 'offsetY' | 'alignMode' | 'staysInside'> {
    const { left, top } = currentCanvas().viewport.worldPadding;
    const { x, y } = getImportDisplayOffset();
    return { offsetX: x - left, offsetY: y - top, alignMode: 'center', staysInside: true };
  }

  function fail(requests: readonly OpenImageOptions[], message: string): void {
    for (const request of requests) trackFailedImport(request, message);
    refuse(requests.map(({ file }) => nameOf(file)));
    useProjectState().status = PROJECT_STATUS.OPEN_ERROR;
  }

  /** Also of a drawing in which there was nothing to see. */
  function tell(request: OpenImageOptions, resource: EditorResource, added: readonly ElementRecord[]): void {
    const omitted = omittedOf(resource);
    tellLeftOut(nameOf(request.file), omitted);
    if (added.length || omitted?.size) trackImport(request, resource, added);
    else fail([request], 'nothing to show');
  }

  /** Of the files that are being read now. */
  let reading = new AbortController();
  const cancel = (): void => {
    reading.abort();
    reading = new AbortController();
    // Nobody needs the answer any more.
    void updateFitSizeVisible(false);
  };

  const placing = (request: OpenImageOptions, signal: AbortSignal) => {
    const { offsetX, offsetY, findPlace, width, height, fitSize, resourceOrigin, isAlignToViewCenter = true } = request;
    const place = isAlignToViewCenter ? nextPlace() : { offsetX, offsetY, findPlace };
    const beforePlace = async (result: { lossFonts?: unknown }) => {
      await showLossFontsModalForSvgText(result);
      signal.throwIfAborted();
    };
    return { ...place, width, height, fitSize, resourceOrigin, beforePlace };
  };

  /** Gives the records of the elements that the file has become: none when the user has cancelled it. */
  async function openImage(request: OpenImageOptions): Promise<ElementRecord[]> {
    const { file, parseColor, skipMaterialLoading = false } = request;
    const { signal } = reading;
    const isIntoText = isWriting();
    if (!skipMaterialLoading) await toggleMaterialLoading(true);
    try {
      const resource = request.fileToResMap?.get(file) ?? (await unlessAborted(signal, loadFileToEditorRes(file)));
      if (!resource.data) throw new Error(`no supported file. [${String(file)}]`);
      const canvas = currentCanvas();
      // While the user reads the question.
      if ('source' in resource.data) void decodeAhead(resource.data.source);
      const fitToViewPort = await askToFit([resource], request.fitToViewPort);
      const options = { ...placing(request, signal), fitToViewPort };
      if (!isIntoText) await writingRests();
      signal.throwIfAborted();
      const added = await canvas.loadResToViewport(resource.name, { ...resource.data, parseColor, signal }, options);
      show(added);
      tell(request, resource, added);
      return added;
    } catch (error) {
      if (signal.aborted) return [];
      logger.error('=> import', nameOf(file), error);
      fail([request], messageOf(error));
      throw error;
    } finally {
      if (!skipMaterialLoading) await toggleMaterialLoading(false);
    }
  }

  /** Reads all files, and asks once whether large ones shall be fitted into the work area. */
  async function solveImagesAndCheckSize(
    files: readonly (File | string)[],
    signal = reading.signal,
  ): Promise<{ resList: EditorResource[]; fitToViewPort: boolean }> {
    const resList = await unlessAborted(signal, Promise.all(files.map(file => loadFileToEditorRes(file))));
    return { resList, fitToViewPort: await askToFit(resList) };
  }

  /** Several files in one step. What can't be read is named, the others come. */
  async function openImageList(
    requests: readonly OpenImageOptions[],
    { skipMaterialLoading = false } = {},
  ): Promise<ElementRecord[][]> {
    if (!skipMaterialLoading) await toggleMaterialLoading(true);
    const names = requests.map(({ file }) => nameOf(file)).join(',');
    const { signal } = reading;
    const isIntoText = isWriting();
    try {
      const files = requests.map(({ file }) => file);
      const { resList, fitToViewPort } = await solveImagesAndCheckSize(files, signal);
      const readable = requests.flatMap((request, i) => (resList[i].data ? { request, resource: resList[i] } : []));
      const refused = requests.filter((_, i) => !resList[i].data);
      if (!readable.length) throw new Error('nothing could be read');
      if (refused.length) fail(refused, 'no supported file');
      const place = nextPlace();
      if (!isIntoText) await writingRests();
      signal.throwIfAborted();
      const records = await currentCanvas().replaceDisplayWithNewRes({
        originIds: [],
        resArr: readable.map(({ request, resource: { name, data } }) => ({
          sourceData: { name, data: { ...data, parseColor: request.parseColor, signal } },
          options: { ...placing({ ...request, isAlignToViewCenter: false }, signal), ...place, fitToViewPort },
        })),
      });
      show(records.flat());
      readable.forEach(({ request, resource }, i) => {
        tell(request, resource, records[i]);
      });
      return records;
    } catch (error) {
      if (signal.aborted) return requests.map(() => []);
      logger.error('=> import', names, error);
      const message = `no supported files. [${names}]`;
      fail(requests, messageOf(error));
      throw new Error(message, { cause: error });
    } finally {
      if (!skipMaterialLoading) await toggleMaterialLoading(false);
    }
  }

  // Large files take a while: undo, saving and jobs wait for them.
  return {
    openImage: (...request: Parameters<typeof openImage>) => noteImport(openImage(...request)),
    openImageList: (...requests: Parameters<typeof openImageList>) => noteImport(openImageList(...requests)),
    solveImagesAndCheckSize,
    cancel,
    /** Aborted when the user cancels what is on its way now. */
    readingSignal: () => reading.signal,
  };
};
