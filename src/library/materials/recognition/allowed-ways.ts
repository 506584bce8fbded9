import { logger } from '@/platform/logger';
import { getKvxFrontConfig } from '@/platform/services/materials-service';

/** How a material may be recognised: by the code on it, and by its look. */
export interface AllowedWays {
  isQRRecognitionEnabled: boolean;
  isCRRecognitionEnabled: boolean;
}

// The front configuration says whether a way is open, and for which models it isn't.
const MATERIAL_QR_KEY = 'material-qr';
const MATERIAL_QR_UN_SUPPORT_DEVICE_KEY = 'material-qr-unsupport-device';
const MATERIAL_CR_KEY = 'material-cr';
const MATERIAL_CR_UN_SUPPORT_DEVICE_KEY = 'material-cr-unsupport-device';
const KEYS = [MATERIAL_QR_KEY, MATERIAL_QR_UN_SUPPORT_DEVICE_KEY, MATERIAL_CR_KEY, MATERIAL_CR_UN_SUPPORT_DEVICE_KEY];

/** What the maker's service allows for a model; nothing when it doesn't answer. */
export async function readAllowedWays(productID: string): Promise<AllowedWays | undefined> {
  try {
    const config = ((await getKvxFrontConfig({ key: KEYS.join(',') })) ?? {}) as Record<string, any>;
    logger.info('frontConfig', config);
    const isAllowed = (way: string, excluded: string) =>
      Boolean(config[way]?.open) && !((config[excluded] ?? []) as string[]).includes(productID);
    return {
      isQRRecognitionEnabled: isAllowed(MATERIAL_QR_KEY, MATERIAL_QR_UN_SUPPORT_DEVICE_KEY),
      isCRRecognitionEnabled: isAllowed(MATERIAL_CR_KEY, MATERIAL_CR_UN_SUPPORT_DEVICE_KEY),
    };
  } catch (error) {
    logger.error('获取前端配置失败', error);
    return undefined;
  }
}
