/*
 * Keeps track of which tool's panel is open. Visibility follows from the chosen tool, so both
 * change together in updateCurrentPanel, while the two batch dialogs have flags of their own.
 */
import { defineStore } from 'pinia';
import { ref } from 'vue';

export const ExtraApp = {
  QRCode: 'qrCodeApp',
  RadialCreate: 'radialCreateApp',
  LinerCreate: 'linerCreateApp',
  ParamTest: 'paramTestApp',
  SmartFillNet: 'smartFillNetApp',
  TangentLine: 'tangentLineApp',
  SmartComposing: 'SmartComposing',
  MeasureTool: 'measureToolApp',
  None: '',
} as const;
export type ExtraApp = (typeof ExtraApp)[keyof typeof ExtraApp];

/** The tools of the application centre. */
export const useExtraAppStore = defineStore('extraAppStore', () => {
  const activePanel = ref<ExtraApp>(ExtraApp.None);
  const extraAppPanelVisible = ref(false);
  // Choosing a tool replaces the one before; None hides the panel. Setting activePanel directly
  // would leave the visibility behind.
  function updateCurrentPanel(app: ExtraApp): void {
    activePanel.value = app;
    extraAppPanelVisible.value = app !== ExtraApp.None;
  }
  return {
    activePanel,
    extraAppPanelVisible,
    updateCurrentPanel,
    batchCreateModalLinerVisible: ref(false),
    batchCreateModalRadialVisible: ref(false),
    closePanel: (): void => updateCurrentPanel(ExtraApp.None),
  };
});
