/*
 * Holds the pixels of a relief preview and whether it is shown, and posts them as an image to the
 * viewer's iframe on request.
 */
import { defineStore } from 'pinia';
import { ref, shallowRef } from 'vue';

export interface ReliefData {
  imgData: Uint8ClampedArray<ArrayBuffer>;
  width: number;
  height: number;
}

/** The preview of a picture as a relief. */
export const useReliefStore = defineStore('reliefStore', () => {
  const visible = ref(false);
  const reliefData = shallowRef<ReliefData | null>(null);
  function resetReliefData(): void {
    reliefData.value = null;
  }
  return {
    visible,
    reliefData,
    resetReliefData,
    updateReliefData(data: ReliefData | null): void {
      reliefData.value = data;
    },
    // Hiding also drops the pixels, so they have to be set again before the next preview.
    toggleReliefVisible(shown: boolean): void {
      visible.value = shown;
      if (!shown) resetReliefData();
    },
    sendDataToReliefPreview(): void {
      if (!reliefData.value) return;
      const { imgData, width, height } = reliefData.value;
      try {
        // Without the iframe nothing is sent. `ImageData` needs four bytes per pixel, so 2 by 2
        // takes 16; a wrong length throws and is only logged.
        const frame = document.getElementById('relief_preview_iframe') as HTMLIFrameElement | null;
        // The viewer is a page of our own: nobody else gets the picture.
        frame?.contentWindow?.postMessage(new ImageData(imgData, width, height), location.origin);
      } catch (error) {
        console.error('=> relief preview', error);
      }
    },
  };
});
