import { computed, reactive } from 'vue';
import { gtmWifiSearch } from '@/platform/analytics/device-events';
import { deviceService } from '@/platform/bridge';
import { logger } from '@/platform/logger';
import { discover, type DiscoverOptions } from '../discovery';
import { isSame, toFoundMachine, type FoundMachine } from './found-machine';
import { TABS, type ConnectTab } from './tabs';

interface Search {
  /** Unset before the first one. */
  found?: FoundMachine[];
  isRunning: boolean;
  run: number;
}

const KINDS: Partial<Record<ConnectTab, DiscoverOptions['type']>> = {
  [TABS.USB]: 'usb',
  [TABS.WIFI]: 'localNet',
  [TABS.ETH]: 'eth',
};

/** Searches for machines, one for each tab. */
export function useSearch() {
  const searches = reactive<Record<string, Search>>({
    ...Object.fromEntries(Object.keys(KINDS).map(tab => [tab, { isRunning: false, run: 0 }])),
  });
  const state = reactive({ open: [] as string[] });

  /** Which connections the host holds, for whatever view. */
  function readConnections(): void {
    state.open = deviceService.getConnectList().map(({ connectIdentity }) => connectIdentity);
  }

  async function search(tab: ConnectTab): Promise<void> {
    readConnections();
    const type = KINDS[tab];
    const one = searches[tab];
    if (!type || !one) return;
    const run = ++one.run;
    Object.assign(one, { found: [], isRunning: true });
    try {
      await discover({
        type,
        receive(report) {
          const machine = toFoundMachine(report);
          // A later search has begun anew, or the dialog was closed.
          if (one.run === run && !one.found?.some(known => isSame(known, machine))) one.found?.push(machine);
        },
      });
    } catch (error) {
      logger.error('=> search', tab, error);
    }
    if (one.run !== run) return;
    one.isRunning = false;
    if (tab === TABS.WIFI) gtmWifiSearch({ searchNum: one.found?.length ?? 0 });
  }

  function clear(): void {
    for (const one of Object.values(searches))
      Object.assign(one, { found: undefined, isRunning: false, run: one.run + 1 });
  }

  return { searches, search, clear, readConnections, openConnections: computed(() => state.open) };
}
