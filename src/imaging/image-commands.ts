import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import { BITMAP_ACTION_TYPE, useBitmapStore, useEditorStore } from '@/project';
import type { Command, FeatureCommandId } from '@/project/command';

const isPicture = (): boolean => {
  const { data } = useEditorStore().selected;
  return data.length === 1 && data[0]!.type === DISPLAY_TYPE.BITMAP;
};
const isFree = (action: BITMAP_ACTION_TYPE) => (): boolean => !useBitmapStore().functionDisabledMap[action];
const maskState = () => useEditorStore().currentState.bitmapMask;

/** Buttons, menus and keys share these. */
export const imageCommands = {
  'imaging.cutout': {
    labelKey: 'editor.v1_0.cutout',
    icon: 'editor-tool-image-edit',
    visible: isPicture,
    enabled: isFree(BITMAP_ACTION_TYPE.IMAGE_CUTOUT),
    run: () => useBitmapStore().handleCutOutEdit(),
  },
  'imaging.edit': {
    labelKey: 'editor.image_process.entry',
    icon: 'editor-image-edit-eraser',
    visible: isPicture,
    enabled: isFree(BITMAP_ACTION_TYPE.IMAGE_PROCESS_NEW),
    run: () => useBitmapStore().handleNewBitmapEdit(),
  },
  'imaging.trace': {
    labelKey: 'v2_1.trace',
    icon: 'editor-tool-image-tracing',
    visible: isPicture,
    enabled: isFree(BITMAP_ACTION_TYPE.IMAGE_TRACING_NEW),
    run: () => useBitmapStore().handleNewBitmapTrace(),
  },
  'imaging.crop': {
    labelKey: 'v2_1.crop',
    icon: 'editor-image-edit-cut',
    visible: isPicture,
    enabled: isFree(BITMAP_ACTION_TYPE.IMAGE_CROP),
    run: () => useBitmapStore().handleCropperEdit(),
  },
  'imaging.createMask': {
    labelKey: 'v2_1.create_mask',
    icon: 'editor-tool-clipping-mask',
    visible: () => maskState() === 'can-build',
    run: () => useEditorStore().canvas?.selectedBuildAndStartEditMaskAction(),
  },
  'imaging.editMask': {
    labelKey: 'v2_1.edit_mask',
    icon: 'editor-tool-edit-mask2',
    visible: () => maskState() === 'can-modify',
    run: () => useEditorStore().canvas?.selectedStartEditMaskAction(),
  },
  'imaging.releaseMask': {
    labelKey: 'v2_1.release_mask',
    icon: 'editor-tool-release-mask',
    visible: () => maskState() === 'can-modify',
    run: () => useEditorStore().canvas?.selectedReleaseMaskAction(),
  },
} as const satisfies Record<FeatureCommandId, Command>;
export type ImageCommandId = keyof typeof imageCommands;
