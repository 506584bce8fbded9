import { defineStore } from 'pinia';
import { ref } from 'vue';
import { gtmLogout } from '@/platform/analytics/usage-client';
import { removeLocalUToken } from '@/platform/services/environment';
import { useNetwork } from '@/platform/use-network';
import { postMessageToAllView } from '@/platform/view-messages';
import { UserSubscriptionType } from '@/protocol/processing';
import { HOME_VIEW_EVENT } from '@/protocol/view-events';

interface LoginRequest {
  platform?: string;
  from?: string;
  /** Under this name the asking page waits for the answer. */
  loginKey?: string;
}

/** The application's one user. Without an account service nobody is signed in. */
export const useUserStore = defineStore('userStore', () => {
  const uToken = ref('');
  const userInfo = ref<Record<string, unknown>>({});
  const { isOnline } = useNetwork();

  function login({ loginKey }: LoginRequest): void {
    const data = { msg: isOnline.value ? 'Signing in is not available' : 'Network is offline' };
    if (!isOnline.value) void postMessageToAllView({ eventName: 'network-error', data, status: 'fail' });
    if (loginKey) void postMessageToAllView({ eventName: loginKey, data, status: 'fail' });
  }

  function logout(): void {
    uToken.value = '';
    userInfo.value = {};
    removeLocalUToken();
    localStorage.removeItem('userInfo');
    void postMessageToAllView({ eventName: HOME_VIEW_EVENT.LogoutResult });
    gtmLogout();
  }

  function safeGetUserSubscription(): UserSubscriptionType {
    return UserSubscriptionType.Free;
  }

  return { uToken, userInfo, login, logout, safeGetUserSubscription };
});
