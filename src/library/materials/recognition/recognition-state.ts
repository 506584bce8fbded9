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
  const imgRecommendMaterialList = shallowRef<Material[]>([]);
  const imgRecommendMaterialDetailList = shallowRef<Material[]>([]);
  return {
    recognitionMaterialStatus: ref<'idle' | 'auto'>('idle'),
    /** End the requests and the upload of the run. */
    autoAbortController: shallowRef<AbortController | null>(null),
    uploadAbortFn: shallowRef<(() => void) | null>(null),
    isQRRecognitionEnabled: ref(false),
    isCRRecognitionEnabled: ref(false),
    /** By their codes. */
    qrRecommendMaterialDetailList: shallowRef<Material[]>([]),
    /** By their look. */
    imgRecommendMaterialList,
    imgRecommendMaterialDetailList,
    qrRecommendMaterialModalVisible,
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
      imgRecommendMaterialList.value = [];
      imgRecommendMaterialDetailList.value = [];
    },
  };
}

export type RecognitionState = ReturnType<typeof recognitionState>;
