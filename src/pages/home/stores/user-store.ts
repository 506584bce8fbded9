/*
 * Keeps the token, the account's data, the subscription and the training badges for the home page.
 * login and logout merely send a message to the main process; the state here stays as it is until
 * logoutResult clears it. The badges depend on the token: without one they are reset, with one the
 * service is asked.
 */
import { defineStore } from 'pinia';
import { computed, ref } from 'vue';
import { gtmLogout } from '@/platform/analytics/usage-client';
import { logger } from '@/platform/logger';
import { getLearningStatusByApi } from '@/platform/services/user-service';
import { postMessageToMain } from '@/platform/view-messages';
import { MachineType } from '@/protocol/processing';
import { UserBadgeStatus, UserSubscriptionType } from '@/protocol/user';
import { COMMON_VIEW_EVENT } from '@/protocol/view-events';
import { getAccountClient } from '@/platform/services/account-client';
import type { Account } from '@/recovery/project-source';
import { useEmbedPageStore } from './embed-page-store';

/**
 * A function, so that each reset gets an object of its own.
 */
const noBadges = (): Record<MachineType, UserBadgeStatus> => ({
  [MachineType.LASER]: UserBadgeStatus.UNGET,
  [MachineType.PRINT]: UserBadgeStatus.UNGET,
});

/**
 * isFinished counts only with isThere: (true, false) gives UNLEARN, (false, true) gives UNGET.
 * Missing values count as false.
 */
const toStatus = (isThere = false, isFinished = false) => {
  const { UNGET, UNLEARN, LEARNED } = UserBadgeStatus;
  return isThere ? (isFinished ? LEARNED : UNLEARN) : UNGET;
};

/** The home page's own notion of the user; the tab bar signs in and out. */
export const useUserStore = defineStore('userStore', () => {
  const uToken = ref('');
  const userInfo = ref<Record<string, any>>({});
  const subscriptionType = ref<UserSubscriptionType>(UserSubscriptionType.Free);
  const badgeStatus = ref(noBadges());
  const hasToken = computed(() => uToken.value !== '');
  const account = computed((): Account => ({ uid: String(userInfo.value.uid ?? ''), token: uToken.value }));

  const login = (options: object) => postMessageToMain(COMMON_VIEW_EVENT.Login, options);
  const logout = () => postMessageToMain(COMMON_VIEW_EVENT.Logout, { origin: location.origin });

  function logoutResult(reloadsPage = false): void {
    uToken.value = '';
    // The account client holds the token separately, so both have to be cleared together.
    getAccountClient().token = undefined;
    userInfo.value = {};
    subscriptionType.value = UserSubscriptionType.Free;
    badgeStatus.value = noBadges();
    if (reloadsPage) useEmbedPageStore().refreshEmbedPage();
    gtmLogout();
  }

  /** Which safety trainings the user has, and has finished. */
  async function updateTrainingFinishFlag(): Promise<void> {
    if (!uToken.value) return void (badgeStatus.value = noBadges());
    const asked = uToken.value;
    // After a failure there is no answer to read, and both badges become UNGET.
    const learned = await getLearningStatusByApi().catch((error: unknown) => logger.warn('=> trainings', error));
    // The user may have signed out or changed during the request; the answer then belongs to the
    // earlier token and is dropped.
    if (asked !== uToken.value) return;
    const { isHave, isFinish, printIsHave, printIsFinish } = learned ?? {};
    badgeStatus.value = {
      [MachineType.LASER]: toStatus(isHave, isFinish),
      [MachineType.PRINT]: toStatus(printIsHave, printIsFinish),
    };
  }

  return {
    uToken,
    userInfo,
    subscriptionType,
    badgeStatus,
    hasToken,
    account,
    login,
    logout,
    logoutResult,
    updateTrainingFinishFlag,
  };
});
