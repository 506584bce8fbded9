/*
 * Leads the user from a warning about missing credits to the purchase page, and a second later
 * asks whether the purchase was made. Yes loads the credits anew, no opens the page again. A
 * caller can also enter at `goShopping`, which skips the warning and its "shown" and "buy"
 * reports. `useDialog` injects its provider, so the function has to be called during a component's
 * setup.
 */
import { useDialog } from 'naive-ui';
import { gtmDialogShow } from '@/platform/analytics/application-events';
import { t } from '@/texts';
import { neighbours } from '../neighbours';

const PURCHASE = 'credits_buy';
const CONFIRM_DELAY = 1000;

export type CreditsStep = 'shown' | 'buy' | 'bought' | 'again';

/** For components of the page: what to do when credits have run out. `report` hears how the user goes on. */
export function useCreditsDialog(source = '', report: (step: CreditsStep) => void = () => {}) {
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
      onPositiveClick: () => {
        report('bought');
        // Not awaited: the dialog closes at once, and a failed reload stays silent.
        void neighbours.aiImages.initUserCredits?.().catch(() => {});
      },
      onNegativeClick: () => {
        report('again');
        buy();
        // `false` keeps the dialog open, so the question is still there after another visit to the
        // page.
        return false;
      },
    });
  }

  function goShopping(): void {
    buy();
    setTimeout(showIsBuyConfirm, CONFIRM_DELAY);
  }

  function showCreditsWarning(): void {
    gtmDialogShow({ name: 'creditsNotEnough', source });
    report('shown');
    dialog.warning({
      ...look,
      title: t('editor.v1_0.generate.valid.credits.title'),
      content: t('editor.v1_0.generate.valid.credits.desc'),
      positiveText: t('editor.v1_0.buy_credits'),
      negativeText: t('editor.v1_0.cancel'),
      onPositiveClick: () => {
        report('buy');
        goShopping();
      },
    });
  }

  return { showCreditsWarning, goShopping };
}
