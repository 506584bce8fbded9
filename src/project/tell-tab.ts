import { pick } from 'lodash-es';
import { delay } from '@/platform/async';
import { logger } from '@/platform/logger';
import { postMessageToMain } from '@/platform/view-messages';
import type { TabRecord } from '@/protocol/tabs';
import { COMMON_VIEW_EVENT } from '@/protocol/view-events';

const AGAIN_AFTER = 500;
const ATTEMPTS = 10;

const latest: Partial<TabRecord> = {};

/**
 * Tells the tab bar something of this page's tab, until it has heard it: one that crashes comes back with what it knew
 * before, and would keep a tab open for a job that has ended, or close one without a question.
 */
export async function tellTab({ id, ...change }: Partial<TabRecord> & { id: string }): Promise<void> {
  Object.assign(latest, change);
  for (let attempt = 1; attempt <= ATTEMPTS; attempt++) {
    try {
      // A newer word may have come meanwhile.
      await postMessageToMain(COMMON_VIEW_EVENT.UpdateTabInfo, { id, ...pick(latest, Object.keys(change)) });
      return;
    } catch (error) {
      logger.warn('=> tell tab', error);
      await delay(AGAIN_AFTER);
    }
  }
}

/** The tab bar has begun anew, and may not have kept what it heard last. */
export const tellTabAgain = (id: string): Promise<void> => tellTab({ id, ...pick(latest, ['status', 'isChanged']) });
