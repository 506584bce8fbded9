import { watch } from 'vue';
import { logger } from '@/platform/logger';
import { postMessageToMain } from '@/platform/view-messages';
import { MESSAGE_VIEW_EVENT } from '@/protocol/view-events';
import { useTabsStore } from '../tabs/tabs-store';
import { processingTasks } from '../tasks/instance';

/**
 * Whether a machine works for one of the tabs, or for one that has crashed or gone: then nothing may come between its
 * maker and the stop button.
 */
export const jobRuns = (): boolean =>
  processingTasks.isAnyAtWork.value || useTabsStore().tabsData.some(({ status }) => status === 'isProcessing');

/** The message centre holds back what isn't from a machine. */
export function tellMessageCentre(): void {
  watch(jobRuns, runs => {
    postMessageToMain(MESSAGE_VIEW_EVENT.SetJobRuns, runs).catch((error: unknown) => logger.warn('=> job runs', error));
  });
}
