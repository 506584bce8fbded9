/*
 * Keeps what the ways of bringing something onto the canvas have in common: the loading notice,
 * the place of the next import, the download status and the names of refused files. Reading and
 * placing files is done by fileOpening, which gets the place, the notice and the refusal list as
 * callbacks; pictures from an address are downloaded first and then go the same way. Templates
 * take their place from the same moving offset, while texts work out their own.
 */
import { defineStore } from 'pinia';
import { nextTick, ref } from 'vue';
import { createDisplayByType } from '@/canvas/model/kinds';
import type { ElementRecord } from '@/canvas/model/record';
import { readCopiedWords } from '@/canvas/model/text/characters';
import { DEFAULT_TEXT, DEFAULT_TEXT_STYLE } from '@/canvas/model/text/text-style';
import { nextFrame, unlessAborted } from '@/platform/async';
import { generatorUrlToFile } from '@/platform/files/address-to-file';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import { DEFAULT_IMPORT_DISPLAY_Y } from '../editor-constants';
import { fontManager } from '../fonts';
import { useEditorState } from './editor-state';
import { downloadAll, type DownloadRequest, importTemplate } from './import/downloads';
import { fileOpening } from './import/open-files';

/** Millimetres between one import and the next, so that neither hides the other. */
const OFFSET_INCTE = 4;
export const DEFAULT_IMPORT_DISPLAY_OFFSET = { x: OFFSET_INCTE, y: OFFSET_INCTE };

interface TextPlacing {
  text?: string;
  attrs?: ElementRecord;
  /**
   * Left edge of the text, or its centre with alignMode; without it the text is centred across the
   * work area.
   */
  offsetX?: number;
  offsetY?: number;
  /** The place is the text's centre, not its top-left corner. */
  alignMode?: 'center';
}

/** Brings files, downloaded pictures and texts onto the current canvas. */
export const useImportStore = defineStore('importStore', () => {
  const materialLoading = ref(false);
  // Place of the next import in canvas coordinates. It stays at the origin until
  // resetImportDisplayOffset or the first step moves it.
  const importDisplayOffset = ref({ x: 0, y: 0 });
  // By pair of names, the shift that the next copy will get, not the one given last.
  const sameDisplayOffset = ref<Record<string, number>>({});
  const materialDownloadStatus = ref('none');
  /** Files that could not be read, until the editor has named them. */
  const refusedFiles: string[] = [];

  /** Tells the user when nothing comes, and fails. */
  async function downloadImage(url: string): Promise<File> {
    try {
      return await generatorUrlToFile(url);
    } catch (error) {
      // The status is set before the call first waits, so the error can go on without waiting for
      // a frame.
      void updateMaterialDownloadStatus('failed');
      throw error;
    }
  }

  async function importImage(request: DownloadRequest): Promise<void> {
    const { url, source, traceInfo } = request;
    const file = await downloadImage(url);
    // Not awaited: the caller waits for the download only. A failure while opening has by then
    // been logged and the file named as refused, so the rejection is dropped here; a failed
    // download still rejects.
    openImage({ file, resourceOrigin: source, traceInfo, source }).catch(() => {});
  }

  function resetImportDisplayOffset(): void {
    const viewport = useEditorState().canvas?.viewport;
    if (!viewport) {
      importDisplayOffset.value = { x: 0, y: 0 };
      return;
    }
    const { x, y } = viewport.toLocal({ x: viewport.screenWidth / 2, y: viewport.screenHeight / 2 });
    importDisplayOffset.value = { x, y };
  }

  /** Each time a step further, as long as that is in view. */
  function getImportDisplayOffset(): { x: number; y: number } {
    // Gives the current place and stores the following one: at 100/50 this caller gets 100/50 and
    // the next one 104/54. If the step would reach the right or bottom edge of the view, the next
    // import starts in the middle again.
    const { x, y } = importDisplayOffset.value;
    const next = { x: x + OFFSET_INCTE, y: y + OFFSET_INCTE };
    const viewport = useEditorState().canvas?.viewport;
    const corner = viewport?.toLocal({ x: viewport.screenWidth, y: viewport.screenHeight });
    if (corner && next.x < corner.x && next.y < corner.y) importDisplayOffset.value = next;
    else resetImportDisplayOffset();
    return { x, y };
  }

  // Builds the text once just to measure it, works out the place from that size, and then imports
  // the record. Without a canvas or with blank text nothing happens.
  async function addTextToCanvas(options: TextPlacing): Promise<void> {
    const { text = DEFAULT_TEXT, attrs, offsetX, offsetY = DEFAULT_IMPORT_DISPLAY_Y, alignMode } = options;
    const { canvas } = useEditorState();
    if (!canvas || !text.trim()) return;
    const type = DISPLAY_TYPE.TEXT;
    const style = { ...DEFAULT_TEXT_STYLE, ...attrs?.style };
    // The order matters: type, text and the merged style come after attrs and so win over fields
    // of the same name in it.
    const record: ElementRecord = { ...attrs, type, text: readCopiedWords(text), style };
    // Has to come before measuring, because the size of the text depends on its glyphs.
    await fontManager().preloadFontAndGlyphsForObjs([record]);
    const { width = 0, height = 0 } = createDisplayByType(type, record)?.toJSON(null, { glyphs: false }) ?? {};
    const x = offsetX ?? (canvas.viewport.worldWidth - width) / 2;
    // With offsetX 200, offsetY 80 and a text of 100 by 20, 'center' gives the corner 150/70;
    // without it the corner is 200/80.
    const place = alignMode === 'center' ? { x: x - width / 2, y: offsetY - height / 2 } : { x, y: offsetY };
    canvas.finishCurMode();
    canvas.importDisplayJSON([{ ...record, ...place }]);
  }

  /** Several imports may run at once: the notice stays until the last of them has ended. */
  let running = 0;
  async function toggleMaterialLoading(loading: boolean): Promise<void> {
    // Each true needs one false. Two starts and one end leave 1, so the notice stays; a surplus
    // end stops at 0, or else it would cancel out the next start.
    running = Math.max(0, running + (loading ? 1 : -1));
    materialLoading.value = running > 0;
    // Vue first updates the page, then a frame passes, so that the notice can appear before the
    // caller begins heavy work.
    await nextTick();
    await nextFrame();
  }

  const { openImage, openImageList, solveImagesAndCheckSize, cancel, readingSignal } = fileOpening({
    getImportDisplayOffset,
    toggleMaterialLoading,
    refuse: names => refusedFiles.push(...names),
  });

  async function updateMaterialDownloadStatus(status: string): Promise<void> {
    materialDownloadStatus.value = status;
    await nextFrame();
  }

  /** Several pictures in one step. Those that can't be downloaded are missing. */
  async function importImages(list: readonly DownloadRequest[]): Promise<ElementRecord[][]> {
    // Taken before the first wait: cancelling replaces the controller, and a signal fetched later
    // would belong to the next run.
    const signal = readingSignal();
    await toggleMaterialLoading(true);
    try {
      // Cancelling ends the wait, not the downloads, which don't get the signal. It counts as no
      // error: each request gets an empty list.
      const found = await unlessAborted(signal, downloadAll(list)).catch(() => undefined);
      if (!found) return list.map(() => []);
      // Three of five pictures give 'partialFailed', and the result then has three entries, not
      // five. None at all gives 'failed' and an error.
      if (found.length < list.length) await updateMaterialDownloadStatus(found.length ? 'partialFailed' : 'failed');
      if (!found.length) throw new Error('no files downloaded successfully');
      return await openImageList(found, { skipMaterialLoading: true });
    } finally {
      await toggleMaterialLoading(false);
    }
  }

  async function importTemplateByUrl({ url }: { url: string }): Promise<void> {
    // Taking the place also moves it on, even if the template then fails to load. The place counts
    // from the canvas origin but the template's from inside the padding: x 120 with 20 on the left
    // becomes 100.
    const { x, y } = getImportDisplayOffset();
    const { left = 0, top = 0 } = useEditorState().canvas?.viewport.worldPadding ?? {};
    await importTemplate(url, { offsetX: x - left, offsetY: y - top });
  }

  return {
    materialLoading,
    importDisplayOffset,
    sameDisplayOffset,
    materialDownloadStatus,
    openImage,
    openImageList,
    downloadImage,
    /** Nothing comes of the files that are being read. */
    cancelReading: cancel,
    solveImagesAndCheckSize,
    toggleMaterialLoading,
    importImage,
    importImageByUrl: importImage,
    importImages,
    importTemplateByUrl,
    resetImportDisplayOffset,
    updateMaterialDownloadStatus,
    // Empties the list while handing it over, so that each refusal is reported once.
    takeRefusedFiles: (): string[] => refusedFiles.splice(0),

    getImportDisplayOffset,
    addTextToCanvas,
    // Top left corner for something of this size centred on the current place: 100 by 40 at
    // 200/150 gives 150/130. Unlike getImportDisplayOffset it doesn't move the place on.
    getImportDisplayOffsetBySize({ width, height }: { width: number; height: number }): { x: number; y: number } {
      const { x, y } = importDisplayOffset.value;
      return { x: x - width / 2, y: y - height / 2 };
    },

    /** Copies of the same thing lie beside each other: each time a step further. */
    setSameDisplayOffset(first: string, second: string, items: ElementRecord[], startShifted = false): void {
      // Changes the items themselves. Successive calls for one pair shift by 0, 4 and 8, or by 4,
      // 8 and 12 with startShifted, which counts only while the pair has no entry.
      const key = `${first}-${second}`;
      const offset = sameDisplayOffset.value[key] ?? (startShifted ? OFFSET_INCTE : 0);
      for (const item of items) {
        item.x = (item.x ?? 0) + offset;
        item.y = (item.y ?? 0) + offset;
        // The contours of a compound path are placed by these.
        if (item.offsetX !== undefined) item.offsetX += offset;
        if (item.offsetY !== undefined) item.offsetY += offset;
      }
      sameDisplayOffset.value[key] = offset + OFFSET_INCTE;
    },
  };
});
