/*
 * Keeps the state of an import: where the next things are placed, how far repeated copies are
 * shifted, and what is loading. Placing files and texts is passed on to handlers in
 * `neighbours.importing`, which are looked up at each call and may be absent. The base offset has
 * to be reset from the editor's viewport before it is read, or the earlier one still holds.
 */
import { defineStore } from 'pinia';
import { nextTick, ref } from 'vue';
import type { ElementRecord } from '@/canvas/model/record';
import { generatorUrlToFile, logger } from '@/pages/shared';
import { neighbours, type OpenImageOptions } from '../neighbours';
import { useEditorStore } from './editor-store';

const OFFSET_INCTE = 4;
export const DEFAULT_IMPORT_DISPLAY_OFFSET = { x: OFFSET_INCTE, y: OFFSET_INCTE };

/**
 * Where there are no animation frames, a timer of 16 ms stands in, about one frame at 60 Hz.
 */
const nextFrame = () =>
  new Promise<void>(resolve =>
    typeof requestAnimationFrame === 'function' ? requestAnimationFrame(() => resolve()) : setTimeout(resolve, 16),
  );

/** Where imported things go. How files become elements is handed in. */
export const useImportStore = defineStore('importStore', () => {
  const materialLoading = ref(false);
  const importDisplayOffset = ref({ x: 0, y: 0 });
  // For each pair of names, the shift that the next copy will get.
  const sameDisplayOffset = ref<Record<string, number>>({});
  const materialDownloadStatus = ref('none');

  async function openImage(options: OpenImageOptions): Promise<void> {
    // Without a handler the call still resolves: only the log tells that nothing was placed.
    if (neighbours.importing.openImage) await neighbours.importing.openImage(options);
    else logger.warn('=> nothing places files on the canvas');
  }

  async function importImage(request: { url: string; source?: string; traceInfo?: unknown }): Promise<void> {
    const { url, source, traceInfo } = request;
    const file = await generatorUrlToFile(url);
    // Not awaited: the caller goes on as soon as the file is there, not when it lies on the
    // canvas.
    void openImage({ file, resourceOrigin: source, traceInfo, source });
  }

  function resetImportDisplayOffset(): void {
    const viewport = useEditorStore().canvas?.viewport;
    if (!viewport) {
      importDisplayOffset.value = { x: 0, y: 0 };
      return;
    }
    // The middle of the screen in the viewport's own coordinates: for 800 by 600 the point (400,
    // 300) is converted, so panning and zooming are taken into account.
    const { x, y } = viewport.toLocal({ x: viewport.screenWidth / 2, y: viewport.screenHeight / 2 });
    importDisplayOffset.value = { x, y };
  }

  return {
    ...{ materialLoading, importDisplayOffset, sameDisplayOffset, materialDownloadStatus },
    ...{ openImage, importImage, importImageByUrl: importImage, resetImportDisplayOffset },

    async toggleMaterialLoading(loading: boolean): Promise<void> {
      materialLoading.value = loading;
      await nextTick();
      // A frame's callback runs before that frame is painted. Only in the second one has the
      // changed state had its chance to show.
      await nextFrame();
      await nextFrame();
    },
    async updateMaterialDownloadStatus(status: string): Promise<void> {
      materialDownloadStatus.value = status;
      await nextFrame();
      await nextFrame();
    },

    getImportDisplayOffset: (): { x: number; y: number } => importDisplayOffset.value,
    getImportDisplayOffsetBySize({ width, height }: { width: number; height: number }): { x: number; y: number } {
      const { x, y } = importDisplayOffset.value;
      // Leads from the middle to the upper left corner: around (100, 100), a thing of 40 by 20
      // starts at (80, 90).
      return { x: x - width / 2, y: y - height / 2 };
    },

    /** Copies of the same thing lie beside each other: each time a step further. */
    setSameDisplayOffset(first: string, second: string, items: ElementRecord[], startShifted = false): void {
      const key = `${first}-${second}`;
      // With a step of 4, the first call shifts by 0, or by 4 if it starts shifted, and later ones
      // by 4 more each time. The items themselves are changed, and a missing coordinate counts as
      // 0.
      const offset = sameDisplayOffset.value[key] ?? (startShifted ? OFFSET_INCTE : 0);
      for (const item of items) {
        item.x = (item.x ?? 0) + offset;
        item.y = (item.y ?? 0) + offset;
      }
      sameDisplayOffset.value[key] = offset + OFFSET_INCTE;
    },

    async addTextToCanvas(options: {
      text: string;
      offsetX?: number;
      offsetY?: number;
      alignMode?: string;
    }): Promise<void> {
      if (neighbours.importing.addTextToCanvas) await neighbours.importing.addTextToCanvas(options);
      else logger.warn('=> nothing places texts on the canvas');
    },
  };
});
