export const QRCODE_RECOGNITION_MODELS_PATH = 'common_models/qrcode_recognition_models/parts';

/** Models that the user's computer works with and that come from the service: where their files lie, by package. */
export const MODEL_PACKAGES = {
  batchFill: {
    contentId: 'kvx-models',
    root: 'models',
    parts: 'models/parts',
    files: ['edge_sam_3x_decoder_box.onnx', 'edge_sam_3x_encoder.onnx', 'yolow-s-export-640.onnx'],
  },
  qrcode: {
    contentId: 'kvx-qrcode-recognition-models',
    root: QRCODE_RECOGNITION_MODELS_PATH.replace(/\/parts$/, ''),
    parts: QRCODE_RECOGNITION_MODELS_PATH,
    files: ['detect_nopost.onnx', 'sr.onnx', 'nanodet_m_qrcode.onnx', 'best.onnx'],
  },
} as const;

export const INSTALL_MODEL_FILES = 'installModelFiles';

/** Replaces these files of a package, all or none. */
export interface ModelInstallation {
  package: keyof typeof MODEL_PACKAGES;
  files: { name: string; md5: string; tempPath: string }[];
}
