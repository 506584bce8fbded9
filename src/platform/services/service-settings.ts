import { SERVICE_SETTINGS, type ServiceSettings } from '@/protocol/services';
import { pageGlobals } from '../get-bridge';

let settings: ServiceSettings | undefined;

/** The deployment's addresses, asked of the host on first use. */
export function getServiceSettings(): ServiceSettings {
  settings ??= pageGlobals.$rpcClient?.sendSync(SERVICE_SETTINGS) ?? {};
  return settings;
}

/** False when the deployment names no service for the user's work: then the application is simply offline. */
export function hasOnlineServices(): boolean {
  return Boolean(getServiceSettings().environments?.production?.url);
}
