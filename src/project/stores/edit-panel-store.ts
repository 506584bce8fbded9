/*
 * Keeps which floating panel is active, whether it is visible, and where it and its button stand.
 * Choosing a panel sets the kind at once and the visibility after a short delay; choosing none
 * hides it immediately. Positions come from the caller, except for the batch colour panel, whose
 * place is calculated from the window and the left panel.
 */
import { defineStore } from 'pinia';
import { ref } from 'vue';
import type { TextKey } from '@/texts';
import { useLeftPanelStore } from './left-panel-store';

/**
 * `None` is the empty string, so it is falsy in conditions. `EDIT_PANELS` leaves it out but
 * demands an entry for every other kind, so a new kind without title and width does not compile.
 */
export const EditDragglePanelType = {
  ImageFiler: 'ImageFiler',
  ImageAdjust: 'ImageAdjust',
  Enhance: 'Enhance',
  Outline: 'Outline',
  ScreenImageProcessing: 'ScreenImageProcessing',
  PathSimplify: 'PathSimplify',
  FillStyle: 'FillStyle',
  LineStyle: 'LineStyle',
  MockupColorPick: 'MockupColorPick',
  Styles: 'Styles',
  BatchColorSetting: 'BatchColorSetting',
  None: '',
} as const;
/**
 * Shares its name with the constant, so one import serves as value and as type.
 */
export type EditDragglePanelType = (typeof EditDragglePanelType)[keyof typeof EditDragglePanelType];

const WIDTH = 280;
/** Title key and width of each floating panel. */
export const EDIT_PANELS: Readonly<Record<Exclude<EditDragglePanelType, ''>, { title: TextKey; width: number }>> = {
  ImageFiler: { title: 'editor.image_filter.filter', width: WIDTH },
  ImageAdjust: { title: 'editor.image_adjust.adjust', width: WIDTH },
  Enhance: { title: 'editor.v1_0.enhance', width: WIDTH },
  Outline: { title: 'editor.operation.extract_contours', width: WIDTH },
  ScreenImageProcessing: { title: 'v2_1.image_screen_engraving', width: WIDTH },
  PathSimplify: { title: 'editor.vector.simplify_title', width: WIDTH },
  FillStyle: { title: 'editor.v1_0.fill', width: WIDTH },
  LineStyle: { title: 'editor.v1_0.stroke', width: WIDTH },
  MockupColorPick: { title: 'editor.v1_0.color', width: WIDTH },
  Styles: { title: 'editor.v1_0.styles', width: 298 },
  BatchColorSetting: { title: 'editor.v1_0.color_2', width: WIDTH },
};

const SHOW_DELAY = 200;
const WITH_GRADIENT = 630.28;
const WITHOUT_GRADIENT = 562.28;

/** The panel that floats over the canvas. */
export const useEditDragglePanelStore = defineStore('editDragglePanelStore', () => {
  const activePanel = ref<EditDragglePanelType>(EditDragglePanelType.None);
  const editDragglePanelVisible = ref(false);
  const activeBtnPos = ref({ x: 0, y: 0 });
  const panelPos = ref({ x: 0, y: 0 });
  // One timer for the whole store, kept out of the returned state.
  let timer: ReturnType<typeof setTimeout> | undefined;
  return {
    activePanel,
    editDragglePanelVisible,
    activeBtnPos,
    panelPos,
    updateCurrentPanel(kind: EditDragglePanelType): void {
      // A pending opening must be dropped first. Otherwise a panel closed within the 200 ms would
      // still become visible, with `None` as its kind.
      clearTimeout(timer);
      activePanel.value = kind;
      // Changing from one open panel to another does not hide it in between: visibility stays true
      // and the timer sets it again.
      if (kind === EditDragglePanelType.None) editDragglePanelVisible.value = false;
      else timer = setTimeout(() => (editDragglePanelVisible.value = true), SHOW_DELAY);
    },
    updateActiveBtnPos(point: { x: number; y: number }): void {
      activeBtnPos.value = point;
    },
    updatePanelPos(point: { x: number; y: number }): void {
      panelPos.value = point;
    },
    // With the left panel open, a gradient and a window 900 high, the panel goes to x 340 and y
    // 900 - 630.28 - 40 = 229.72. For the button x is 480. With the left panel closed the two are
    // 100 and 240.
    updateBatchColorSettingPanelPos(hasGradient: boolean, isPanel: boolean): void {
      const x = (useLeftPanelStore().activePanel ? 340 : 100) + (isPanel ? 0 : 140);
      const y = window.innerHeight - (hasGradient ? WITH_GRADIENT : WITHOUT_GRADIENT) - 8 - 32;
      (isPanel ? panelPos : activeBtnPos).value = { x, y };
    },
  };
});
