import { watch } from 'vue';
import { logger } from '@/platform/logger';
import { postMessageToMain } from '@/platform/view-messages';
import { MAIN_PROCESS_EVENT } from '@/protocol/view-events';
import { jobRuns } from '../messages/job-runs';
import { useTabsStore } from './tabs-store';

/** So long nothing has come, gone or begun to load. Whoever has just opened a project draws first. */
const REST = { atHome: 1000, inProject: 5000 };

/**
 * Has the host load the page of the next project while nothing else wants the processor, so that it is there when it is
 * asked for. Never beside a job: its machine comes first.
 */
export function prepareNextProject(): void {
  const tabs = useTabsStore();
  const prepare = (id?: string) =>
    postMessageToMain(MAIN_PROCESS_EVENT.PrepareView, { id }).catch((error: unknown) =>
      logger.warn('=> prepare view', error),
    );
  watch(
    () => ({
      id: tabs.nextId,
      isUnwanted: jobRuns() || tabs.isMaxTab,
      isLoading: tabs.tabsData.some(({ status }) => status === 'loading'),
      // Whoever comes by may want a project, also if the last view has waited too long.
      currentId: tabs.currentTabId,
    }),
    ({ id, isUnwanted, isLoading }, _, onCleanup) => {
      if (isUnwanted) return void prepare();
      if (isLoading) return;
      const timer = setTimeout(() => void prepare(id), tabs.isHomeTab ? REST.atHome : REST.inProject);
      onCleanup(() => clearTimeout(timer));
    },
    { immediate: true },
  );
}
