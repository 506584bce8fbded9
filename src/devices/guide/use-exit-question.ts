import { t } from '@/texts';
import { useKvxDialog } from '@/ui';

/** Asks once before the guide is left. */
export function useExitQuestion(leave: () => void) {
  let isAsking = false;
  return (): boolean => {
    if (isAsking) return false;
    isAsking = true;
    const end = () => {
      isAsking = false;
    };
    useKvxDialog().warning({
      title: t('projectGuide.common.exit_tutorial'),
      content: t('projectGuide.common.find_tutorial'),
      positiveText: t('projectGuide.common.confirm'),
      negativeText: t('projectGuide.common.cancel'),
      negativeButtonProps: { ghost: false },
      onPositiveClick() {
        end();
        leave();
      },
      onNegativeClick: end,
      onClose: end,
      onEsc: end,
      onMaskClick: end,
    });
    return true;
  };
}
