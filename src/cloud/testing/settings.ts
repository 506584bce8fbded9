import type { ServiceSettings } from '@/protocol/services';

/** Pages read the settings once, while they load: the addresses are put in when the services are there. */
export const settings: ServiceSettings = {};
Object.assign(globalThis, { $rpcClient: { sendSync: () => settings } });
