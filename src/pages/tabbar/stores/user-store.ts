import { defineStore } from 'pinia';
import { ref } from 'vue';
import { getPassport, PROFILE_TIMEOUT, type ProfileAnswer } from '@/cloud/account';
import { gtmEvokePassport, gtmLoginResult } from '@/platform/analytics/application-events';
import { setSentryUser } from '@/platform/analytics/error-reports';
import { updateUseInfo } from '@/platform/analytics/measurement';
import { gtmLoginWithKey, gtmLogout } from '@/platform/analytics/usage-client';
import { delay } from '@/platform/async';
import { commonViewManager, CommonViewScenes } from '@/platform/common-view-manager';
import { logger } from '@/platform/logger';
import { getUserSubscription } from '@/platform/services/community';
import { getLocalUToken, removeLocalUToken, setLocalUToken } from '@/platform/services/environment';
import { useNetwork } from '@/platform/use-network';
import { postMessageToAllView } from '@/platform/view-messages';
import { UserSubscriptionType } from '@/protocol/user';
import { ALL_VIEW_EVENT } from '@/protocol/view-events';
import { useMaterialStore } from '../materials/material-store';

/** From where a request comes that has a login already. */
export const SIGNED_IN = 'qarro-passport-web';

export interface LoginRequest {
  platform?: string;
  from?: string;
  /** Under this name the asking page waits for the answer. */
  loginKey?: string;
  data?: { ut?: string };
  /** Of the web page that asks; none for our own pages. */
  origin?: string;
}

/** A slow community service doesn't hold a login up. */
const LONGEST_SUBSCRIPTION_WAIT = 3000;
const showLogin = (visible: boolean) =>
  commonViewManager.toggleCommonViewByScene({ key: CommonViewScenes.Login, visible });

/** The application's one user: signs in and out, and tells all views. */
export const useUserStore = defineStore('userStore', () => {
  const uToken = ref('');
  const userInfo = ref<Record<string, unknown>>({});
  const { isOnline } = useNetwork();
  /** Pages that wait for the login that is being shown. */
  const waiting = new Set<string>();
  /** Grows with each sign-in and sign-out: what was asked before tells nothing any more. */
  let change = 0;

  const answer = (keys: Iterable<string>, status: 'success' | 'fail', data: unknown) => {
    for (const key of keys) void postMessageToAllView({ eventName: key as `login-${string}`, data, status });
  };

  function updateUToken(token: string): void {
    const isNew = token !== uToken.value;
    uToken.value = token;
    // Nobody may take a token for that of the user before.
    if (isNew) userInfo.value = {};
    if (!token) return removeLocalUToken();
    setLocalUToken(token);
    // The user's own materials come along.
    if (isNew) void useMaterialStore().updateUserCustomMaterial();
  }

  /** A web page that has signed in by itself brings its token; others want the login pages. */
  function login({ platform = '', from, loginKey, data }: LoginRequest): void {
    if (from !== SIGNED_IN) return openLogin(platform, loginKey);
    change++;
    updateUToken(data?.ut ?? '');
    checkAuthByProfile().catch((error: unknown) => logger.error('=> login', error));
  }

  function openLogin(entry: string, loginKey?: string): void {
    const client = getPassport();
    if (!client || !isOnline.value) {
      const data = { msg: isOnline.value ? 'Signing in is not available' : 'Network is offline' };
      if (!isOnline.value) void postMessageToAllView({ eventName: 'network-error', data, status: 'fail' });
      if (loginKey) answer([loginKey], 'fail', data);
      return;
    }
    if (loginKey) waiting.add(loginKey);
    showLogin(true);
    client.origin = entry;
    client.openModal(({ token = '' }) => void finishLogin(token));
    client.origin = client.platform;
    logger.info('=> entry', entry);
    gtmEvokePassport({ source: 'KVX-PC', entry });
  }

  async function finishLogin(token: string): Promise<void> {
    const keys = [...waiting];
    waiting.clear();
    change++;
    updateUToken(token);
    showLogin(false);
    try {
      answer(keys, 'success', await checkAuthByProfile());
    } catch (error) {
      answer(keys, 'fail', { msg: String(error) });
    }
  }

  /** The login pages are gone, whoever closed them. */
  function closeLogin(reason = ''): void {
    if (reason) waiting.clear();
    showLogin(false);
    void postMessageToAllView({ eventName: 'close-passport-login-modal', reason });
  }

  /** Asks the account service whose the token is, and tells all views. */
  async function checkAuthByProfile(isAgain = false): Promise<ProfileAnswer> {
    const client = getPassport();
    if (!client) throw new Error('Signing in is not available');
    logger.info('=> checkAuthByProfile');
    const asked = change;
    const { msg, ...profile } = await client.checkAuthByProfile();
    const isCurrent = () => asked === change;
    const known = () => ({ ut: uToken.value, userInfo: userInfo.value, msg });
    if (!isCurrent()) return known();
    if (msg === PROFILE_TIMEOUT) {
      logger.warn(`=> ${msg}`);
      // A stored login would be forgotten until the network goes and comes back.
      if (isOnline.value && getLocalUToken() && !userInfo.value.uid)
        checkAuthByProfile(true).catch((error: unknown) => logger.error('=> profile', error));
      // All views have heard it the first time: their web pages load anew each time.
      if (isAgain) return known();
    } else {
      updateUToken(profile.ut);
      userInfo.value = profile.userInfo;
      setSentryUser(profile.userInfo);
      updateUseInfo(profile.userInfo);
    }
    const subscriptionType = await Promise.race([
      safeGetUserSubscription(),
      delay(LONGEST_SUBSCRIPTION_WAIT).then(() => UserSubscriptionType.Free),
    ]);
    if (!isCurrent()) return known();
    const { ut, userInfo: info } = known();
    const data = { ut, userInfo: { ...info }, subscriptionType };
    void postMessageToAllView({ eventName: ALL_VIEW_EVENT.LoginResult, data });
    if (ut && typeof info.uid === 'string') gtmLoginWithKey(info.uid);
    gtmLoginResult(ut ? { result: 'success' } : { result: 'fail', msg });
    return { ut, userInfo: { ...info }, msg };
  }

  /** Signs in with another token, unless the account service doesn't know it. */
  async function changeAccount(token: string): Promise<void> {
    const [before, userBefore] = [uToken.value, userInfo.value];
    change++;
    updateUToken(token);
    const { ut } = await checkAuthByProfile();
    if (ut || !before || uToken.value) return;
    change++;
    updateUToken(before);
    userInfo.value = userBefore;
    await checkAuthByProfile();
  }

  async function logout(): Promise<void> {
    change++;
    const left = getPassport()?.logout();
    updateUToken('');
    userInfo.value = {};
    setSentryUser({});
    updateUseInfo();
    void postMessageToAllView({ eventName: ALL_VIEW_EVENT.LogoutResult });
    gtmLogout();
    await left?.catch((error: unknown) => logger.warn('=> logout', error));
  }

  async function safeGetUserSubscription(): Promise<UserSubscriptionType> {
    return uToken.value ? (await getUserSubscription()).type : UserSubscriptionType.Free;
  }

  async function updateSubscription(): Promise<void> {
    const data = await safeGetUserSubscription();
    await postMessageToAllView({ action: ALL_VIEW_EVENT.SyncUserSubscription, data });
  }

  return {
    uToken,
    userInfo,
    login,
    closeLogin,
    checkAuthByProfile,
    changeAccount,
    logout,
    safeGetUserSubscription,
    updateSubscription,
  };
});
