import { ERROR_MESSAGE } from '@/protocol/processing';
import { logger } from '../logger';
import { useMessageStore } from '../message-store';

/** Says when a file couldn't be written. A dialog that the user has closed is no failure. */
export async function exportFile(save: () => Promise<unknown>): Promise<void> {
  try {
    await save();
  } catch (error) {
    if (error === ERROR_MESSAGE.CANCEL) return;
    logger.error('=> export', error);
    useMessageStore().pushMessage({ type: 'error', contentI18nKey: 'device.setting.export_fail' });
  }
}
