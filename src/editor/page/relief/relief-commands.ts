/*
 * Offers the command that shows or hides the relief preview of one selected picture. The same
 * check decides whether it is visible and whether it is enabled, and running it fetches the
 * picture's pixels from the canvas for the relief store.
 */
import { gtmButtonClick } from '@/platform/analytics/application-events';
import { elementValues } from '@/project/device-values';
import { useEditorStore } from '@/project/stores/editor-store';
import { useReliefStore } from '@/project/stores/relief-store';
import type { Command, FeatureCommandId } from '@/project/command';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import { PROCESSING_TYPE } from '@/protocol/processing';

/** A picture that is going to be cut into the depth. */
function isRelief(): boolean {
  const { data } = useEditorStore().selected;
  const isPicture = data.length === 1 && data[0].type === DISPLAY_TYPE.BITMAP;
  return isPicture && elementValues.processingType === PROCESSING_TYPE.RELIEF;
}

async function toggle(): Promise<void> {
  // The click is counted for hiding as well as showing. Hiding needs no pixels and returns early.
  const store = useReliefStore();
  gtmButtonClick({ name: 'embossPreview' });
  if (store.visible) {
    store.toggleReliefVisible(false);
    return;
  }
  const { canvas, selected } = useEditorStore();
  // Relies on `isRelief` having allowed the command, which means exactly one element is selected.
  const ids = [selected.data[0].id!];
  const [picture] = (await canvas?.getCanvasData({ ids, excludeOutSide: false, clearSelected: false })) ?? [];
  // Without pixels the preview stays closed.
  if (!picture?.imgData) return;
  store.toggleReliefVisible(true);
  const { imgData, oWidth: width = 0, oHeight: height = 0 } = picture;
  store.updateReliefData({ imgData: imgData as Uint8ClampedArray<ArrayBuffer>, width, height });
}

/**
 * `satisfies` makes the compiler ask for an entry for each feature command.
 */
export const reliefCommands = {
  'relief.preview': {
    labelKey: 'device.common.relief_preview',
    icon: 'device-3d',
    visible: isRelief,
    enabled: isRelief,
    run: toggle,
  },
} satisfies Record<FeatureCommandId, Command>;
