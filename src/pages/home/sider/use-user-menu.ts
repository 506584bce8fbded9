/*
 * Supplies the options of the user's dropdown and, under the same keys, the actions behind them.
 * Points open in a tab of their own, the settings in the overlay, and signing out is left to the
 * user store. The entry for points is there only while communitySite gives an address.
 */
import type { DropdownOption } from 'naive-ui';
import { computed, h } from 'vue';
import { getPassport } from '@/cloud/account';
import { addParamsToUrl } from '@/platform/url';
import { t } from '@/texts';
import { SvgIcon } from '@/ui';
import { communitySite, trackedAddress } from '../maker-sites';
import { useEmbedPageStore } from '../stores/embed-page-store';
import { useHomeStore } from '../stores/home-store';
import { useUserStore } from '../stores/user-store';

/** The signed-in user's menu. */
export function useUserMenu() {
  const user = useUserStore();
  const home = useHomeStore();
  const page = useEmbedPageStore();
  const passport = getPassport();

  const openPoints = () =>
    home.openEmbedTab({
      url: trackedAddress(`${communitySite()}/rewards`, 'pointClick'),
      title: 'v2_3.qarro_sketchwell',
    });

  function openSettings(): void {
    const url = new URL(passport!.getUrl('profile/settings'));
    url.searchParams.delete('md');
    // Closing the settings reads the trainings again, so that one finished meanwhile shows in the
    // badges.
    page.openEmbedPage(addParamsToUrl(url.href, { l: home.lang }), () => void user.updateTrainingFinishFlag());
  }

  // Gives back a render function, as the dropdown expects, so each drawing makes a new node.
  const icon = (name: string) => () => h(SvgIcon, { name, size: '18px' });
  const options = computed<DropdownOption[]>(() => [
    ...(communitySite()
      ? [{ key: 'points-history', label: t('common.menu.points_history'), icon: icon('home-other-coin-line') }]
      : []),
    { key: 'passport-setting', label: t('common.menu.user_setting'), icon: icon('btn-device-setting') },
    { key: 'divider', type: 'divider' },
    { key: 'kvx-logout', label: t('common.menu.logout'), icon: icon('home-other-logout-line') },
  ]);
  const nodeProps = ({ key }: DropdownOption) => ({ id: String(key), style: 'min-width: 200px' });
  // The keys must match those of the options above; the divider has no action.
  const actions: Record<string, () => unknown> = {
    'points-history': openPoints,
    'passport-setting': openSettings,
    'kvx-logout': () => user.logout(),
  };

  return { options, nodeProps, actions };
}
