import { debounce } from 'lodash-es';
import type { PiniaPluginContext } from 'pinia';
import { logger } from '@/platform/logger';

/** Called with every move of the pointer: of a burst, the last one is enough. */
const FREQUENT = new Set([
  'transformTreeData',
  'setHoverData',
  'updateHoverData',
  'updateHasOperatedMenuItem',
  'getEnabledByMenuKey',
]);
const PAUSE = 1000;

const log = (name: string) => logger.debug('=> project', name);
const logSoon = debounce(log, PAUSE);

/** Names every action of the stores in the log, so that a report tells what led to a fault. */
export function logStoreActions({ store }: PiniaPluginContext): void {
  store.$onAction(({ name }) => (FREQUENT.has(name) ? logSoon(name) : log(name)), true);
}
