import { defineStore } from 'pinia';
import { ref } from 'vue';

/** Dialogs that machine packages open by name. */
export const useModalStore = defineStore('modalStore', () => ({
  autoFocusRemainModalVisible: ref(false),
  extendInstallCalibrationModalVisible: ref(false),
  batchProcessStepModalVisible: ref(false),
  batchProcessFillModalVisible: ref(false),
  flameFalseDetectedModalVisible: ref(false),
  screenImageProcessingModalVisible: ref(false),
}));
