/*
 * Handles the messages about the user's account. A request to sign in or out is handed to the user
 * store, and the outcome arrives as a message of its own, which updates that store and then
 * reloads what depends on the user. Handlers with a `from` list name the kinds of sender they are
 * meant for.
 */
import { gtmLoginWithKey } from '@/platform/analytics/usage-client';
import { logger } from '@/platform/logger';
import { isMakerPage } from '@/platform/services/service-settings';
import { ALL_VIEW_EVENT } from '@/protocol/view-events';
import { useEmbedPageStore } from '@/project/stores/embed-page-store';
import { useProcessingParamStore } from '@/project/stores/processing-param-store';
import { useUserStore } from '@/project/stores/user-store';
import { useProjectStorage } from '@/recovery/project-storage';
import type { MessageHandlers } from '@/platform/event-manager';

/** Signing in and out. */
export const accountMessages: MessageHandlers = {
  'qarro-login': {
    from: ['frame', 'registered'],
    handle({ platform, key, action, from, data }, event) {
      void useUserStore().login({ platform, from, data, origin: event.origin });
      useEmbedPageStore().stopInnerOpenModal({ action, key, origin: event.origin });
    },
  },
  'qarro-logout': {
    from: ['frame', 'registered'],
    handle(_data, event) {
      // Signs out just for a message from another origin that `isMakerPage` accepts; one from the
      // page's own origin is ignored.
      if (event.origin !== location.origin && isMakerPage(event.origin)) void useUserStore().logout();
    },
  },
  async [ALL_VIEW_EVENT.LoginResult]({ data }) {
    const user = useUserStore();
    // Token and user are set before anything below runs, so that the later steps find the new user
    // in the store. A result without data empties both.
    user.uToken = data?.ut ?? '';
    user.userInfo = data?.userInfo ?? {};
    useEmbedPageStore().refreshEmbedPage();
    void user.reportUserConnectDeviceInfo();
    const { uid } = user.userInfo;
    // Without a user id the embedded page is still refreshed, but no login is reported and neither
    // projects nor parameter lists are updated.
    if (!uid) return;
    gtmLoginWithKey(uid);
    await useProjectStorage().handleUpdateUserInfo?.();
    await useProcessingParamStore().getCommonParamSchemeList();
  },
  async [ALL_VIEW_EVENT.LogoutResult]() {
    logger.info('=> logoutResult');
    useUserStore().logoutResult(true);
    // Fetched again once the store has dealt with the logout, so that the list doesn't remain that
    // of the former user.
    await useProcessingParamStore().getCommonParamSchemeList();
  },
  [ALL_VIEW_EVENT.SyncUserSubscription]({ data }) {
    useUserStore().subscriptionType = data;
  },
};
