import { mapValues } from 'lodash-es';
import { reactive, ref } from 'vue';
import { gtmWifiSearch } from '@/platform/analytics/device-events';
import { Attempts } from '@/protocol/attempts';
import { deviceService } from '@/platform/bridge';
import { logger } from '@/platform/logger';
import { discover, type DiscoverOptions } from '../discovery';
import { isSame, toFoundMachine, type FoundMachine } from './found-machine';
import { TABS, type ConnectTab } from './tabs';

interface Search {
  /** Unset before the first one. */
  found?: FoundMachine[];
  isRunning: boolean;
}

const KINDS: Partial<Record<ConnectTab, DiscoverOptions['type']>> = {
  [TABS.USB]: 'usb',
  [TABS.WIFI]: 'localNet',
  [TABS.ETH]: 'eth',
};

/** Searches for machines, one for each tab. */
export function useSearch() {
  const searches = reactive<Record<string, Search>>(mapValues(KINDS, () => ({ isRunning: false })));
  const runs: Record<string, Attempts> = mapValues(KINDS, () => new Attempts());
  /** Those that the host holds, for whatever view. */
  const openConnections = ref<string[]>([]);

  async function search(tab: ConnectTab): Promise<void> {
    openConnections.value = deviceService.getConnectList().map(({ connectIdentity }) => connectIdentity);
    const type = KINDS[tab];
    if (!type) return;
    const one = searches[tab];
    // A later search may begin anew, or the dialog be closed.
    const isWanted = runs[tab].begin();
    Object.assign(one, { found: [], isRunning: true });
    try {
      await discover({
        type,
        receive(report) {
          const machine = toFoundMachine(report);
          if (isWanted() && !one.found?.some(known => isSame(known, machine))) one.found?.push(machine);
        },
      });
    } catch (error) {
      logger.error('=> search', tab, error);
    }
    if (!isWanted()) return;
    one.isRunning = false;
    if (tab === TABS.WIFI) gtmWifiSearch({ searchNum: one.found?.length ?? 0 });
  }

  function clear(): void {
    for (const run of Object.values(runs)) run.leave();
    for (const one of Object.values(searches)) Object.assign(one, { found: undefined, isRunning: false });
  }

  return { searches, search, clear, openConnections };
}
