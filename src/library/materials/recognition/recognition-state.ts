import { ref, shallowRef } from 'vue';
import type { Material } from '@/protocol/materials';

/** What a recognition has found, for the service that learns from it. */
export interface RecognitionReport {
  materialRecognitionResult: boolean;
  isTestMatrix: boolean;
  isQrcode: boolean;
  taskId: string;
  [field: string]: unknown;
}

const emptyReport = (): RecognitionReport => ({
  materialRecognitionResult: false,
  isTestMatrix: false,
  isQrcode: false,
  taskId: '',
});

/** What the page shows of the recognition of materials. */
export function recognitionState() {
  const reportData = ref(emptyReport());
  const qrRecommendMaterialModalVisible = ref(false);
  const isShowSwitchMaterialEffect = ref(false);
  const isShowSwitchModeEffect = ref(false);
  const imgRecommendMaterialDetailList = shallowRef<Material[]>([]);
  return {
    recognitionMaterialStatus: ref<'idle' | 'auto'>('idle'),
    /** Materials that were found by their codes. */
    qrRecommendMaterialDetailList: shallowRef<Material[]>([]),
    /** By their look. */
    imgRecommendMaterialDetailList,
    qrRecommendMaterialModalVisible,
    /** The field lights up for a moment that was just changed. */
    isShowSwitchMaterialEffect,
    isShowSwitchModeEffect,
    reportData,
    showQrRecommendMaterialModal(isVisible: boolean): void {
      qrRecommendMaterialModalVisible.value = isVisible;
    },
    setSwitchModeEffect(isShown: boolean): void {
      isShowSwitchModeEffect.value = isShown;
    },
    setReportData(fields: Partial<RecognitionReport>): void {
      Object.assign(reportData.value, fields);
    },
    resetReportData(): void {
      reportData.value = emptyReport();
    },
    resetImgRecommendMaterialList(): void {
      imgRecommendMaterialDetailList.value = [];
    },
  };
}

export type RecognitionState = ReturnType<typeof recognitionState>;
