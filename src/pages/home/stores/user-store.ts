import { defineStore } from 'pinia';
import { computed, ref } from 'vue';
import { gtmLogout } from '@/platform/analytics/usage-client';
import { postMessageToMain } from '@/platform/view-messages';
import { MachineType, UserBadgeStatus, UserSubscriptionType } from '@/protocol/processing';
import { COMMON_VIEW_EVENT } from '@/protocol/view-events';
import { getAccountClient } from '@/platform/services/account-client';
import { useEmbedPageStore } from './embed-page-store';

const noBadges = (): Record<MachineType, UserBadgeStatus> => ({
  [MachineType.LASER]: UserBadgeStatus.UNGET,
  [MachineType.PRINT]: UserBadgeStatus.UNGET,
});

/** The home page's own notion of the user; the tab bar signs in and out. */
export const useUserStore = defineStore('userStore', () => {
  const uToken = ref('');
  const userInfo = ref<Record<string, any>>({});
  const subscriptionType = ref<UserSubscriptionType>(UserSubscriptionType.Free);
  const badgeStatus = ref(noBadges());
  const hasToken = computed(() => uToken.value !== '');

  const login = (options: object) => postMessageToMain(COMMON_VIEW_EVENT.Login, options);
  const logout = () => postMessageToMain(COMMON_VIEW_EVENT.Logout, { origin: location.origin });

  function logoutResult(reloadsPage = false): void {
    uToken.value = '';
    getAccountClient().token = undefined;
    userInfo.value = {};
    subscriptionType.value = UserSubscriptionType.Free;
    badgeStatus.value = noBadges();
    if (reloadsPage) useEmbedPageStore().refreshEmbedPage();
    gtmLogout();
  }

  return { uToken, userInfo, subscriptionType, badgeStatus, hasToken, login, logout, logoutResult };
});
