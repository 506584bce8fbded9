import { t } from '@/texts';
import type { CancelAnswer } from './stop-job';

/**
 * What is asked before a job ends. Its buttons say what the machine does next: "Cancel" alone could mean the job or the
 * question, and a wrong guess would light the beam again.
 */
export const cancelQuestion = (isRunning: boolean, answer: (answer: CancelAnswer) => void) => ({
  content: t('device.process.confirm_cancel_task'),
  positiveText: t('device.process.cancel_task'),
  negativeText: t(isRunning ? 'device.process.continue' : 'device.common.back'),
  maskClosable: false,
  onPositiveClick: () => answer('cancel'),
  onNegativeClick: () => answer(isRunning ? 'go on' : undefined),
  onClose: () => answer(undefined),
  onEsc: () => answer(undefined),
});
