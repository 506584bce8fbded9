import { SERVICE_SETTINGS, type ServiceSettings } from '@/protocol/services';
import { pageGlobals } from '../get-bridge';

let settings: ServiceSettings | undefined;

/** The deployment's addresses, asked of the host on first use. */
export function getServiceSettings(): ServiceSettings {
  settings ??= pageGlobals.$rpcClient?.sendSync(SERVICE_SETTINGS) ?? {};
  return settings;
}

const addressesIn = (value: unknown): string[] =>
  typeof value === 'string' ? [value] : Object.values(value ?? {}).flatMap(addressesIn);

/** Whether a web page is one of the maker's own. */
export function isMakerPage(origin: string): boolean {
  const { environments, userService, account, accountSites, messages, site } = getServiceSettings();
  const known = addressesIn([environments, userService, account, accountSites, messages, site]);
  return known.some(address => URL.canParse(address) && new URL(address).origin === origin);
}

/** False when the deployment names no service for the user's work: then the application is simply offline. */
export function hasOnlineServices(): boolean {
  return Boolean(getServiceSettings().environments?.production?.url);
}
