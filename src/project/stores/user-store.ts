import { defineStore } from 'pinia';
import { computed, ref } from 'vue';
import { gtmLogout } from '@/platform/analytics/usage-client';
import { getLearningStatusByApi, reportDeviceInfo } from '@/platform/services/user-service';
import { postMessageToMain } from '@/platform/view-messages';
import { MachineType } from '@/protocol/processing';
import { UserSubscriptionType } from '@/protocol/user';
import { COMMON_VIEW_EVENT } from '@/protocol/view-events';
import type { AskedData } from '@/protocol/view-messages';
import { neighbours } from '../neighbours';
import { useEmbedPageStore } from './embed-page-store';

const LEARNING = {
  [MachineType.PRINT]: { storage: 'printerLearningStatus', flag: 'printIsFinish' },
  [MachineType.LASER]: { storage: 'learningStatus', flag: 'isFinish' },
} as const;
const learningOf = (type?: string) => (type === MachineType.PRINT ? LEARNING.PRINT : LEARNING.LASER);

const readFlag = (key: string): boolean => {
  try {
    return JSON.parse(localStorage.getItem(key) ?? 'false') === true;
  } catch {
    return false;
  }
};

/** Who is signed in. */
export const useUserStore = defineStore('userStore', () => {
  const uToken = ref('');
  const userInfo = ref<{ uid?: string; [field: string]: any }>({});
  const subscriptionType = ref<UserSubscriptionType>(0);

  return {
    uToken,
    userInfo,
    subscriptionType,
    hasToken: computed(() => uToken.value !== ''),

    async login(data?: AskedData<'Login'>): Promise<void> {
      await postMessageToMain(COMMON_VIEW_EVENT.Login, data);
    },
    async logout(): Promise<void> {
      await postMessageToMain(COMMON_VIEW_EVENT.Logout, { origin: location.origin });
    },
    logoutResult(refresh = false): void {
      uToken.value = '';
      userInfo.value = {};
      subscriptionType.value = 0;
      if (refresh) useEmbedPageStore().refreshEmbedPage();
      gtmLogout();
    },

    /** Whether the user has finished the safety course of the kind of machine. */
    async getLearningStatus(machineType?: string): Promise<boolean> {
      if (neighbours.device.ext?.isNonLaser?.()) return true;
      if (!uToken.value) return false;
      const { storage, flag } = learningOf(machineType);
      try {
        const isFinished = (await getLearningStatusByApi())[flag];
        localStorage.setItem(storage, JSON.stringify(isFinished));
        return isFinished;
      } catch {
        return readFlag(storage);
      }
    },
    async goHomeToLearning(machineType?: string): Promise<void> {
      const show = () => postMessageToMain(COMMON_VIEW_EVENT.SetLearning, { machineType });
      try {
        if ((await getLearningStatusByApi())[learningOf(machineType).flag]) return;
        await show();
        neighbours.device.ext?.minimizeProcess?.();
      } catch {
        await show();
      }
    },
    async reportUserConnectDeviceInfo(): Promise<void> {
      const { ext } = neighbours.device;
      if (!uToken.value || !ext) return;
      const { snCode = '', type } = ext.deviceInfo ?? {};
      await reportDeviceInfo({ sn: snCode, device: ext.id, connectType: String(type ?? '') });
    },
  };
});
