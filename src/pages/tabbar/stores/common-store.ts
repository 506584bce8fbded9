import { defineStore } from 'pinia';
import { computed, ref } from 'vue';
import { GTM_SOURCE } from '@/platform/analytics/sources';
import { getDesignRequests } from '@/platform/design-requests';
import { fileToOpenFile } from '@/platform/files/read-file';
import { logger } from '@/platform/logger';
import { postMessageToAllView, postMessageToMain } from '@/platform/view-messages';
import { FileType, MAIN_PROCESS_EVENT, PROJECT_TAB_KEY } from '@/protocol/view-events';
import { readWebCommand, type WebCommand } from '../web-command';
import { useHeaderStore } from './header-store';

/** Work that comes from outside, and which of the side views are open. */
export const useCommonStore = defineStore('commonStore', () => {
  const headerStore = useHeaderStore();
  const messageViewVisible = ref(false);
  const taskListViewVisible = ref(false);
  const showAidora = ref(false);
  const isNotInProjectTab = computed(() => headerStore.currentTab?.key !== PROJECT_TAB_KEY);

  async function openByFile(path: string): Promise<void> {
    try {
      await headerStore.PrepareAddNewTab({
        serializedUrl: JSON.stringify(fileToOpenFile(path)),
        source: GTM_SOURCE.DB_CLICK,
        type: FileType.LOCAL,
      });
    } catch (error) {
      logger.error('=> open by file', error);
    }
  }

  async function openByScheme(link: string): Promise<void> {
    try {
      const command = readWebCommand(link);
      logger.info('=> openByScheme', command.type);
      await openOutsideApp(command);
    } catch (error) {
      logger.error('=> openByScheme', error);
    }
  }

  async function openOutsideApp(command: WebCommand): Promise<void> {
    if (command.type === 'webCommandOpenProject') await openProjects(command);
    else logger.warn('=> openOutsideApp: unknown command', command.type);
  }

  async function openProjects(command: WebCommand): Promise<void> {
    for (const request of await getDesignRequests(command, headerStore.currentProjectTabLength))
      await headerStore.PrepareAddNewTab(request);
  }

  async function openMessageCenter(): Promise<void> {
    await postMessageToMain(MAIN_PROCESS_EVENT.ToggleMessageView, { type: 'max' });
    await postMessageToAllView({ action: 'openMessageCenter' });
  }

  function toggleMessageView({ show }: { show: boolean }): void {
    messageViewVisible.value = show;
  }

  function toggleTaskListView(visible: boolean): void {
    taskListViewVisible.value = visible;
  }

  return {
    ...{ messageViewVisible, taskListViewVisible, showAidora, isNotInProjectTab },
    ...{ openByFile, openByScheme, openOutsideApp, openMessageCenter, toggleMessageView, toggleTaskListView },
  };
});
