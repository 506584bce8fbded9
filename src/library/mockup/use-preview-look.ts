/*
 * Holds the look of the mock-up preview in refs and hands it to the mock-up service, which does
 * the drawing. Showing sizes and changing the tint set the refs first and then tell the service,
 * so controls bound to the refs agree with the picture. Options given to `updatePreview` directly
 * reach the service without changing a ref.
 */
import { ref } from 'vue';
import { downloadURL } from '@/project/picture-conversion';
import { toColorData } from '@/project/colours';
import { useProjectStore } from '@/project/stores/project-store';
import { getMockupService } from './mockup-service';
import type { PreviewOptions } from './preview';

/** Pixels of the picture that is saved. */
const DOWNLOAD_SIZE = 2000;
/** The colour that products come in. */
export const UNTINTED = '#ffffff';

/** How the preview shows a product: its colour, and whether sizes stand beside the design. */
export function usePreviewLook() {
  const viewSize = ref(true);
  const modelTint = ref(UNTINTED);
  const modelTintAlpha = ref(1);

  const updatePreview = (options: PreviewOptions) => getMockupService().updateMockupPreview(options);

  function toggleViewSize(isShown: boolean): void {
    viewSize.value = isShown;
    getMockupService().toggleRulerVisible({ visible: isShown });
  }

  function changeModelTint(given: string): void {
    const { color, alpha } = toColorData(given);
    // A text that yields no colour leaves the refs and the preview as they were.
    if (!color) return;
    modelTint.value = color;
    modelTintAlpha.value = alpha;
    updatePreview({ modelTint: color, modelTintAlpha: alpha });
  }

  function downloadPreview(): void {
    const size = { width: DOWNLOAD_SIZE, height: DOWNLOAD_SIZE };
    const preview = getMockupService().exportMockupPreview({ size });
    // Nothing is downloaded when the service has no picture to give.
    if (preview) downloadURL(preview.canvas.toDataURL('image/png'), `${useProjectStore().projectName}.png`);
  }

  return { viewSize, modelTint, modelTintAlpha, updatePreview, toggleViewSize, changeModelTint, downloadPreview };
}
