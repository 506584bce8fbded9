import { t } from '@/texts';

/**
 * What is asked before a job ends. Its buttons say what the machine does next: "Cancel" alone could mean the job or the
 * question, and a wrong guess would light the beam again.
 */
export const cancelQuestion = (isRunning: boolean, answer: (isSure: boolean) => void) => ({
  content: t('device.process.confirm_cancel_task'),
  positiveText: t('device.process.cancel_task'),
  negativeText: t(isRunning ? 'device.process.continue' : 'device.common.back'),
  maskClosable: false,
  onPositiveClick: () => answer(true),
  onNegativeClick: () => answer(false),
  onClose: () => answer(false),
  onEsc: () => answer(false),
});
