/*
 * Keeps one reactive state per driver kind and fills it by asking for all kinds at once.
 */
import { reactive } from 'vue';
import { logger } from '@/platform/logger';
import { Driver, DriverType } from '@/devices/usb-driver';

interface DriverState {
  isInstalled: boolean;
  isChecking: boolean;
}

/** Which USB drivers this computer has. One that can't be looked for may be installed again. */
export function useDriverStates() {
  const kinds = Object.values(DriverType);
  // Each kind starts as installed, so `isInstalled` tells something only once `isChecking` is
  // false.
  const states = reactive(
    Object.fromEntries(kinds.map(kind => [kind, { isInstalled: true, isChecking: true }])) as Record<
      DriverType,
      DriverState
    >,
  );

  async function check(kind: DriverType): Promise<void> {
    const state = states[kind];
    state.isChecking = true;
    try {
      state.isInstalled = await Driver.check(kind);
      logger.info('=> driver check', kind, state.isInstalled);
    } catch (error) {
      state.isInstalled = false;
      logger.error('=> driver check', kind, error);
    } finally {
      state.isChecking = false;
    }
  }

  // `check` catches its own errors, so Promise.all waits for every kind and one failure doesn't
  // hide the other results.
  return { states, checkAll: () => Promise.all(kinds.map(check)) };
}
