import { logger } from '@/platform/logger';
import { getKvxFrontConfig } from '@/platform/services/materials-service';

/** How a material may be recognised: by the code on it, and by its look. */
export interface AllowedWays {
  byCode: boolean;
  byLook: boolean;
}

/** The front configuration's keys: whether a way is open, and for which models it isn't. */
const KEYS = {
  byCode: { way: 'material-qr', excluded: 'material-qr-unsupport-device' },
  byLook: { way: 'material-cr', excluded: 'material-cr-unsupport-device' },
} as const;

/** What the maker's service allows for a model; nothing when it doesn't answer. */
export async function readAllowedWays(productID: string): Promise<AllowedWays | undefined> {
  const keys = Object.values(KEYS).flatMap(({ way, excluded }) => [way, excluded]);
  try {
    const config = ((await getKvxFrontConfig({ key: keys.join(',') })) ?? {}) as Record<string, any>;
    logger.info('frontConfig', config);
    const isAllowed = ({ way, excluded }: (typeof KEYS)[keyof typeof KEYS]) =>
      Boolean(config[way]?.open) && !((config[excluded] ?? []) as string[]).includes(productID);
    return { byCode: isAllowed(KEYS.byCode), byLook: isAllowed(KEYS.byLook) };
  } catch (error) {
    logger.error('获取前端配置失败', error);
    return undefined;
  }
}
