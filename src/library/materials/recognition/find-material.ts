import { logger } from '@/platform/logger';
import type { Material } from '@/protocol/materials';
import { getImgRecognitionMaterials, getMaterialsByKeys } from '@/platform/services/materials-service';
import { deviceValues } from '@/project/device-values';
import { cutOutSheet, readQrKeys, uploadPhoto } from './read-picture';
import type { RecognitionState } from './recognition-state';
import type { ComputedRef, Ref } from 'vue';

/** What the recognition needs of the store of materials. */
export interface Materials {
  localMaterial: Ref<Material[]>;
  productID: ComputedRef<string>;
  setDeviceFormValues: Ref<((key: string, value: unknown) => Promise<void>) | undefined>;
  selectedType: Ref<string | undefined>;
  confirmSelectedType: Ref<string | undefined>;
  importProjectMaterial(list: Material[]): void;
  updateMaterial(id: unknown): void;
}

/** Two ways to find out which material a picture shows: by the code on it, and by its look. */
export function findMaterial(state: RecognitionState, materials: Materials) {
  async function getMaterialByQrCode(path: string): Promise<string[] | undefined> {
    const keys = await readQrKeys(path);
    if (keys) state.setReportData({ isQrcode: true });
    return keys;
  }

  async function getMaterialByImg(path: string, device: string, signal: AbortSignal): Promise<Material[] | undefined> {
    if (!path) return [];
    const sheet = await cutOutSheet(path);
    if (!sheet || signal.aborted) return undefined;
    const { answer, photo, bbox, scale, oriShape } = sheet;
    state.setReportData({ testRes: answer });
    const imageUrl = await uploadPhoto(photo, signal);
    if (signal.aborted) return undefined;
    if (!imageUrl) return [];
    const processingMode = (deviceValues.mode as string | undefined) ?? '';
    const request = { imageUrl, bbox, scale, oriShape, device, processingMode };
    const { taskId, materials: found = [] } = await getImgRecognitionMaterials(request, signal);
    if (!signal.aborted)
      state.setReportData({ materialRecognitionResult: found.length > 0, taskId, materialResult: found });
    return found;
  }

  /** Records of materials that codes name. */
  async function findByKeys(keys: string[], signal: AbortSignal): Promise<Material[]> {
    const isOf = (key: string) => (material: Material) => material.id === Number(key);
    const found = keys.flatMap((key): Material[] => materials.localMaterial.value.filter(isOf(key)));
    const unknown = keys.filter(key => !found.some(isOf(key)));
    if (unknown.length === 0) return found;
    const answer = await getMaterialsByKeys(unknown).catch((error: unknown) => logger.error('=> material keys', error));
    if (signal.aborted || !answer?.length) return found;
    materials.importProjectMaterial(answer);
    return [...found, ...answer.filter(({ id }) => !found.some(known => known.id === id))];
  }

  return { getMaterialByQrCode, getMaterialByImg, findByKeys };
}
