import { useDialog } from 'naive-ui';
import { t } from '@/texts';
import { neighbours } from '../neighbours';

const PURCHASE = 'credits_buy';
const CONFIRM_DELAY = 1000;

/** For components of the page: what to do when credits have run out. */
export function useCreditsDialog() {
  const dialog = useDialog();
  const look = { class: 'kvx-dialog is-small', maskClosable: false };
  const buy = () => void neighbours.aiImages.openAuthUrl?.('', PURCHASE);

  function showIsBuyConfirm(): void {
    dialog.info({
      ...look,
      title: t('editor.v1_0.generate.creditsBuy.title'),
      content: t('editor.v1_0.generate.creditsBuy.desc'),
      positiveText: t('editor.v1_0.generate.creditsBuy.yes'),
      negativeText: t('editor.v1_0.generate.creditsBuy.no'),
      onPositiveClick: () => void neighbours.aiImages.initUserCredits?.().catch(() => {}),
      onNegativeClick: () => {
        buy();
        return false;
      },
    });
  }

  function showCreditsWarning(): void {
    dialog.warning({
      ...look,
      title: t('editor.v1_0.generate.valid.credits.title'),
      content: t('editor.v1_0.generate.valid.credits.desc'),
      positiveText: t('editor.v1_0.buy_credits'),
      negativeText: t('editor.v1_0.cancel'),
      onPositiveClick: () => {
        buy();
        setTimeout(showIsBuyConfirm, CONFIRM_DELAY);
      },
    });
  }

  return { showCreditsWarning, showIsBuyConfirm };
}
