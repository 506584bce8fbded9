import { logger } from '@/platform/logger';
import { getDomain } from '@/platform/services/environment';
import { ModelPackage } from './model-package';

/** The models that recognise materials come by themselves, and nobody is told. */
export const qrcodeRecognitionModels = {
  async checkModels(): Promise<void> {
    if (!getDomain().domain.commonApi) return;
    const models = new ModelPackage('qrcode');
    try {
      if (await models.check()) await models.install(await models.download());
    } catch (error) {
      logger.error('=> qrcode models', error);
    }
  },
};
