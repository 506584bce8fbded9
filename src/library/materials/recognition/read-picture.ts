import { fileHelper, fs, kvq } from '@/platform/bridge';
import { generateFileName } from '@/platform/files/file-names';
import { logger } from '@/platform/logger';
import { MATERIAL_RECOGNITION_UPLOAD_CONFIG_NAME } from '@/platform/materials';
import { MATERIAL_RECOGNITION_KEY } from '@/platform/services/client';
import { UploaderService } from '@/platform/services/object-storage';
import { QRCODE_RECOGNITION_MODELS_PATH } from '@/protocol/model-packages';
import { AlgorithmMethodEnum } from '@/protocol/processing';
import { neighbours } from '@/project/neighbours';
import { useUserStore } from '@/project/stores/user-store';

const CUT_OUT_FOLDER = 'common_models/qrcode_recognition_models';
const LONGEST_UPLOAD = 120_000;

const model = (attributeName: string, name: string) => ({
  attributeName,
  value: `${QRCODE_RECOGNITION_MODELS_PATH}/${name}.onnx`,
});
const picture = (attributeName: string, value: string) => ({ attributeName, value, isAbsolutePath: true });

function parseKeys(text: string): unknown[] {
  try {
    const keys: unknown = JSON.parse(text);
    if (Array.isArray(keys)) return keys;
  } catch (error) {
    logger.error('=> QR keys', error);
  }
  return [];
}

/** The texts of the QR codes in a picture; nothing when it couldn't be searched. */
export async function readQrKeys(path: string): Promise<string[] | undefined> {
  const paths = [
    model('nanodet_path', 'nanodet_m_qrcode'),
    model('detect_path', 'detect_nopost'),
    model('sr_path', 'sr'),
    picture('image_path', path),
  ];
  const answer = await kvq.kvqHandle<{ code: number; res: string } | undefined>(AlgorithmMethodEnum.QRDecodeSync, {
    paths,
  });
  if (answer?.code !== 0) return undefined;
  const { qrCodeImgSavePath: savePath } = neighbours.device.ext ?? {};
  if (savePath) await fileHelper.copy(path, `${fileHelper.appDataDir}/${savePath}`);
  return [...new Set(parseKeys(answer.res).filter(Boolean).map(String))];
}

export interface SeenSheet {
  /** The detector's whole answer. */
  answer: { result_mes: string };
  bbox: number[];
  scale: number;
  oriShape: number[];
  photo: Blob;
}

/** The material that lies in the picture, cut out. Each search has a file of its own, so that two don't meet. */
export async function cutOutSheet(path: string): Promise<SeenSheet | undefined> {
  const cutOut = `${CUT_OUT_FOLDER}/${generateFileName()}.jpg`;
  const paths = [model('modelpath', 'best'), picture('imgpath', path), { attributeName: 'savepath', value: cutOut }];
  try {
    await fs.ensureDir(`${fileHelper.appDataDir}/${CUT_OUT_FOLDER}`);
    const answer = await kvq.kvqHandle<SeenSheet['answer'] | undefined>(AlgorithmMethodEnum.Yolo11DetSync, { paths });
    if (!answer?.result_mes) {
      logger.info('不存在耗材信息，不调用云端接口');
      return undefined;
    }
    const numbers = answer.result_mes.split(',').map(Number);
    const photo = new Blob([await fileHelper.read2Buffer(cutOut, false)], { type: 'image/jpg' });
    return { answer, photo, bbox: numbers.slice(0, 5), scale: numbers[5], oriShape: numbers.slice(6, 8) };
  } finally {
    await fileHelper.removeFile(cutOut);
  }
}

/** Gives the photo's address. */
export function uploadPhoto(photo: Blob, signal: AbortSignal): Promise<string> {
  const day = new Date().toLocaleDateString().replaceAll('/', '-');
  const uid = (useUserStore().userInfo.uid as string | undefined) ?? 'uid';
  const name = MATERIAL_RECOGNITION_UPLOAD_CONFIG_NAME;
  const key = `${name}/${day}/${uid}/${generateFileName()}.jpg`;
  const options = { timeout: LONGEST_UPLOAD, signal };
  return UploaderService.uploadWithAppKey(name, photo, key, MATERIAL_RECOGNITION_KEY, options);
}
