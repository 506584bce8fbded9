import { checkLogin } from '@/platform/check-login';
import { logger } from '@/platform/logger';
import { getLearningStatusByApi } from '@/platform/services/user-service';
import { postMessageToAllView } from '@/platform/view-messages';
import { safeVideoKeysMap } from '@/protocol/user';
import { HOME_TAB_KEY } from '@/protocol/view-events';
import { useTabsStore } from './tabs/tabs-store';
import { useUserStore } from './stores/user-store';

/** Leads to the home page's safety training, unless it turns out that the user has finished it. */
export async function goHome(machineType = 'LASER'): Promise<void> {
  const tabs = useTabsStore();
  const kinds: Record<string, (typeof safeVideoKeysMap)[keyof typeof safeVideoKeysMap]> = safeVideoKeysMap;
  const { status, finishKey } = kinds[machineType] ?? safeVideoKeysMap.LASER;
  let isLearned = false;
  if (!useUserStore().uToken) {
    try {
      await checkLogin();
    } catch (error) {
      return logger.info('=> no training without a login', error);
    }
    const learned = await getLearningStatusByApi().catch((error: unknown) => logger.warn('=> trainings', error));
    isLearned = learned?.[finishKey] === true;
  }
  void postMessageToAllView({ action: 'IsLearningComplete', [status]: isLearned });
  tabs.FullProjectView({ full: false });
  if (isLearned) return localStorage.setItem(status, 'true');
  await tabs.ChangeView(HOME_TAB_KEY);
  void postMessageToAllView({ action: 'needLearning', data: { machineType } });
}
