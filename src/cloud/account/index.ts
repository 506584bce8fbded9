import { setAccountClient } from '@/platform/services/account-client';
import { setUpAccountClient } from '@/platform/services/environment';
import { getServiceSettings } from '@/platform/services/service-settings';
import { DOMAIN_SPACE, PAGE_MODE } from './constants';
import { PassportClient } from './passport-client';

export { PROFILE_TIMEOUT, type ProfileAnswer } from './ask-profile';

let shared: PassportClient | undefined;

/** Gives the page its account client with the user's token. Without an account service it keeps the plain record. */
export function setUpAccount(): PassportClient | undefined {
  if (!shared && getServiceSettings().account) {
    const { QARRO: domainSpace } = DOMAIN_SPACE;
    const options = { domainSpace, platform: 'loomwork', mode: PAGE_MODE.WIN, area: 'us' } as const;
    shared = setAccountClient(new PassportClient({ ...options, loading: true, disableSafari: true }));
  }
  setUpAccountClient();
  return shared;
}

/** Nothing where no account service is set up. */
export const getPassport = (): PassportClient | undefined => (shared?.domain.page ? shared : undefined);
