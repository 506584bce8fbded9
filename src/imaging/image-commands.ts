/*
 * Describes the commands for pictures as a table: each has a label, an icon and functions that
 * tell when it shows and what it does, and some also when it is enabled. These functions read the
 * stores when called, not when the module loads, so their answers follow the present selection.
 * `panel` builds the entries that open a side panel, while the mask commands go by the editor's
 * mask state instead of `isPicture`.
 */
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import { PROCESSING_MODE } from '@/protocol/processing';
import { deviceValues } from '@/project/device-values';
import { neighbours } from '@/project/neighbours';
import { BITMAP_ACTION_TYPE, useBitmapStore } from '@/project/stores/bitmap-store';
import { useModalStore } from '@/project/stores/modal-store';
import { useEditorStore } from '@/project/stores/editor-store';
import { EditDragglePanelType } from '@/project/stores/edit-panel-store';
import { LeftPanel, useLeftPanelStore } from '@/project/stores/left-panel-store';
import type { Command, FeatureCommandId } from '@/project/command';
import { hasEditPanel, openEditPanel } from '@/project/open-edit-panel';
import type { TextKey } from '@/texts';
import type { IconName } from '@/ui/icons';

const isPicture = (): boolean => {
  const { data } = useEditorStore().selected;
  // Exactly one object must be selected; with none, the length test fails before `data[0]` is
  // read.
  return data.length === 1 && data[0].type === DISPLAY_TYPE.BITMAP;
};
/**
 * Returns a function, so that the map is read at each call and not once while the table is built.
 */
const isFree = (action: BITMAP_ACTION_TYPE) => (): boolean => !useBitmapStore().functionDisabledMap[action];
/** Opens a panel beside the drawing; without it there is no such command. */
const panel = (kind: EditDragglePanelType, button: string, labelKey: TextKey, icon: IconName) => ({
  labelKey,
  icon,
  visible: () => isPicture() && hasEditPanel(kind),
  // `button` serves twice: as the key in the map of disabled functions and as the button handed to
  // `openEditPanel`.
  enabled: () => !useBitmapStore().functionDisabledMap[button as BITMAP_ACTION_TYPE],
  run: () => openEditPanel(kind, button),
});
/** Developers see also what the machine's mode doesn't need. */
const showsEverything = () => localStorage.getItem('debugAllEditor') === 'true';
/**
 * Milliseconds between opening the panel and showing its guide.
 */
const GUIDE_PAUSE = 200;
/**
 * Only the exact text 'true' counts as a finished guide. This function doesn't write it, so the
 * guide comes back at each run until the flag is set elsewhere.
 */
function splitColours(): void {
  useEditorStore().exitCanvasAllEditing();
  openEditPanel(EditDragglePanelType.ScreenImageProcessing, 'screenImageProcessing');
  if (localStorage.getItem('screenImageProcessingGuideFinished') === 'true') return;
  setTimeout(() => (useModalStore().screenImageProcessingModalVisible = true), GUIDE_PAUSE);
}
/**
 * One state steers three commands: 'can-build' shows creating, 'can-modify' shows editing and
 * releasing, so creating never stands beside the other two.
 */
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
  'imaging.filter': panel(
    EditDragglePanelType.ImageFiler,
    BITMAP_ACTION_TYPE.IMAGE_FILTER,
    'editor.image_filter.filter',
    'editor-tool-filter',
  ),
  'imaging.adjust': panel(
    EditDragglePanelType.ImageAdjust,
    BITMAP_ACTION_TYPE.IMAGE_ADJUST,
    'v2_1.adjust',
    'editor-tool-image-adjust',
  ),
  'imaging.enhance': panel(
    EditDragglePanelType.Enhance,
    BITMAP_ACTION_TYPE.IMAGE_ENHANCE,
    'editor.v1_0.enhance',
    'editor-tool-enhance',
  ),
  'imaging.splitColours': {
    labelKey: 'v2_1.screen_engraving',
    icon: 'editor-tool-image-split',
    // The debug flag lifts only the condition on the mode; one picture must still be selected.
    visible: () => isPicture() && (deviceValues.mode === PROCESSING_MODE.SCREEN_PRINT || showsEverything()),
    run: splitColours,
  },
  'imaging.separateColours': {
    labelKey: 'v2_7.color_separation',
    icon: 'editor-tool-image-split',
    // Without `ext` the chain gives undefined, which hides the command.
    visible: () => isPicture() && Boolean(neighbours.device.ext?.config.supportColorSeparation),
    // Relies on `visible` having been true: `data[0]` is read without a check. The callback turns
    // the left panel to the list of objects.
    run: () =>
      neighbours.device.ext?.colorEngraveImgCut?.(useEditorStore().selected.data[0].id!, () =>
        useLeftPanelStore().updateCurrentPanel(LeftPanel.DisplayObjectList, true),
      ),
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
/**
 * `satisfies` checks the table without widening its keys, so a new entry joins this type by
 * itself.
 */
export type ImageCommandId = keyof typeof imageCommands;
