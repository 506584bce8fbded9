import { setUpAccount } from '@/cloud/account';
import { version } from '@/platform/bridge';
import { getAccountClient } from '@/platform/services/account-client';
import { getMessageClient, type MessageClient } from './client/message-client';

/** Nothing comes up before a newcomer has been shown around. */
const hasFinishedGuide = (): boolean => {
  try {
    return Boolean((JSON.parse(localStorage.getItem('finishGuide') ?? '') as { version?: string } | null)?.version);
  } catch {
    return false;
  }
};

/** The application's client. Who the user is it learns from the tab bar. */
export function getPageClient(): MessageClient {
  const domainSpace = setUpAccount()?.getMessageClientState().domainSpace;
  const { area, lang, env } = getAccountClient();
  return getMessageClient({
    domainSpace,
    area,
    lang,
    env: env === 'local' ? 'dev' : env,
    platform: 'kvx',
    system: 'pc',
    appVersion: version,
    openLocalMessage: true,
    openNotifyListener: hasFinishedGuide(),
  });
}
