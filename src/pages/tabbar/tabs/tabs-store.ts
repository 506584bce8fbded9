/*
 * Holds the open tabs and the id of the one in front, and connects them with the host, the closer
 * and the quit. A request for a project first looks for a tab that shows it already; otherwise a
 * record is added and the host is asked for a view, and the record is taken out again if that
 * fails. In closing, the host removes the view before the record goes. The list and the front are
 * written to `keptTabs`, from which a reloaded page starts.
 */
import { cloneDeep } from 'lodash-es';
import { defineStore } from 'pinia';
import { computed, ref, watch } from 'vue';
import { gtmSoftwareQuit } from '@/platform/analytics/application-events';
import { commonViewManager } from '@/platform/common-view-manager';
import { logger } from '@/platform/logger';
import { getJsonFromLocalStorage } from '@/platform/settings';
import { postMessageToAllView, postMessageToMain } from '@/platform/view-messages';
import {
  ALL_VIEW_EVENT,
  EMBED_PAGE_EVENT,
  EMBED_PAGE_TAB_KEY,
  HOME_TAB_KEY,
  MAIN_PROCESS_EVENT,
  MAX_TAB_LENGTH,
  PROJECT_TAB_KEY,
  PROJECT_VIEW_EVENT,
} from '@/protocol/view-events';
import { useMaterialStore } from '../materials/material-store';
import { findOpenProject } from './find-open-project';
import { keptTabs } from './kept-tabs';
import { Quit } from './quit';
import { TabCloser, type CloseOptions } from './tab-closer';
import { toTabName, UNTITLED, type SerializedProject, type TabRecord, type TabRequest } from './tab-record';
import { useClosingQuestions } from './use-closing-questions';
import { processingTasks } from '../tasks/instance';
import { useModalStore } from '../stores/modal-store';
import { useSettingsStore } from '../stores/settings-store';

/** Addresses of the pages that a tab may show besides projects. */
const PAGE_URLS: Record<string, string> = { [EMBED_PAGE_TAB_KEY]: '/pages/embed-page/' };
const FIRST_MINIMIZE = 'FIRST_MINIMIZE';

/** The open tabs: who is there, who is in front, and how they come and go. */
export const useTabsStore = defineStore('tabsStore', () => {
  const kept = keptTabs.read();
  const tabsData = ref<TabRecord[]>(kept?.tabs ?? []);
  const currentTabId = ref(kept?.currentId ?? HOME_TAB_KEY);
  const fullProject = ref(false);
  const unreadCount = ref(0);
  const firstMinimize = ref(getJsonFromLocalStorage<boolean>(FIRST_MINIMIZE));
  const AidoraWinIsShow = ref(false);
  const isMaximized = ref(false);
  /** The id of the next new project. Its page may be there already. */
  const nextId = ref(crypto.randomUUID());
  /** The id that a closed tab leaves the front to. */
  const targetId = ref('');

  // Deep, because records are also changed in place, as by `UpdateTabInfo`, and those changes must
  // be kept too.
  watch([tabsData, currentTabId], ([tabs, currentId]) => keptTabs.write({ tabs, currentId }), { deep: true });

  processingTasks.hasTab = id => Boolean(findTab(id));

  const isHomeTab = computed(() => currentTabId.value === HOME_TAB_KEY);
  const currentTab = computed(() => findTab(currentTabId.value));
  // Embedded pages take no place from projects: with two of them and three projects the length is
  // 3.
  const currentProjectTabLength = computed(() => tabsData.value.filter(({ key }) => key !== EMBED_PAGE_TAB_KEY).length);
  const isMaxTab = computed(() => currentProjectTabLength.value >= MAX_TAB_LENGTH);

  const modalStore = useModalStore();

  // Gives the reactive record itself, so a change to it reaches the strip and the kept tabs.
  // `GetTabInfo` hands out copies instead.
  function findTab(id: string): TabRecord | undefined {
    return tabsData.value.find(tab => tab.id === id);
  }

  // ---- opening

  /** Puts a record into the strip and to the front. */
  function addNewTab(tab: TabRecord, place: 'first' | 'last' = 'last'): void {
    if (place === 'first') tabsData.value.unshift(tab);
    else tabsData.value.push(tab);
    currentTabId.value = tab.id;
  }

  /** The tab is there before its view is asked for: whoever asks a second time meanwhile finds it. */
  async function openView(tab: TabRecord, request: object, place?: 'first' | 'last'): Promise<void> {
    // The tab to return to if the host makes no view.
    const before = currentTabId.value;
    addNewTab(tab, place);
    try {
      const answer = await postMessageToMain(MAIN_PROCESS_EVENT.AddNewView, { ...request, id: tab.id });
      // An answer without this id takes the same way back as a rejection.
      if (answer?.id !== tab.id) throw new Error('The host has made no view.');
    } catch (error) {
      // The front moves back only if the user has not gone to another tab meanwhile, and to the
      // home tab if the former one has closed.
      tabsData.value = tabsData.value.filter(({ id }) => id !== tab.id);
      if (currentTabId.value === tab.id) currentTabId.value = findTab(before) ? before : HOME_TAB_KEY;
      throw error;
    }
    commonViewManager.updateCommonView();
  }

  async function PrepareAddNewTab(request: TabRequest = {}): Promise<unknown> {
    logger.info('-----COMMON_VIEW_EVENT.PrepareAddNewTab', { source: request.source, type: request.type });
    let project: SerializedProject = {};
    try {
      // Without a serializedUrl the project stays empty. It then matches no open tab by address,
      // so the request gets a new untitled one.
      if (request.serializedUrl) project = { ...(JSON.parse(request.serializedUrl) as SerializedProject) };
    } catch (error) {
      logger.error('=> tab request', error);
      return undefined;
    }
    // An open tab with the requested id comes before the search by address. The tabs are passed as
    // a function because the search waits, and tabs may come or go meanwhile.
    const known =
      (request.id && findTab(request.id)) || (await findOpenProject(() => tabsData.value, project, request.addNewTab));
    // A tab that is being closed may be gone in a moment, so the request waits for the end of that
    // closing. If the tab goes, a new one is made; if it stays, it comes to the front.
    const isLeaving = known && closer.isClosing(known.id) && (await closer.close(known.id));
    return known && !isLeaving ? ChangeView(known.id) : createView(request, project);
  }

  async function createView(request: TabRequest, project: SerializedProject = {}): Promise<boolean | undefined> {
    // A full strip makes no tab. The result is true when the user has confirmed the message;
    // undefined stands for a new tab, but also for a dialog that ended in another way.
    if (isMaxTab.value) return checkMaxTab();
    void postMessageToAllView({ action: ALL_VIEW_EVENT.AddNewViewProject });
    const { source, type, payload } = request;
    // The same order as in `findOpenProject`, so that a later request for this project finds the
    // tab.
    const url = project.path ?? project.cloudProjectId;
    const tab: TabRecord = {
      id: request.id || takeNextId(),
      key: PROJECT_TAB_KEY,
      name: toTabName(project.name),
      url,
      type,
      source,
      isChanged: false,
      status: 'loading',
      payload,
    };
    await openView(tab, request);
    return undefined;
  }

  function takeNextId(): string {
    // The id is replaced at once, so two requests in a row get different ones. The change also
    // makes `prepareNextProject` begin anew.
    const id = nextId.value;
    nextId.value = crypto.randomUUID();
    return id;
  }

  /** Of many files that are opened at once, the first that finds no place tells it for all. */
  let toldMaxTab: Promise<boolean | undefined> | undefined;
  async function checkMaxTab(): Promise<boolean | undefined> {
    if (!isMaxTab.value) return undefined;
    // Requests that come while the dialog is open share its promise. Clearing it at the end lets a
    // later request ask again.
    toldMaxTab ??= modalStore
      .ask({
        title: 'common.dialog.create_prompt',
        content: 'common.dialog.create_prompt_content',
        positiveText: 'common.dialog.confirm_title',
      })
      .then(answer => answer === 'positive' || undefined)
      .finally(() => (toldMaxTab = undefined));
    return toldMaxTab;
  }

  async function PrepareAddEmbedTab({
    pageKey,
    query,
    title,
  }: {
    pageKey?: string;
    query?: string;
    title?: string;
  }): Promise<void> {
    // Only own keys count, so an inherited name such as `constructor` is not taken for a page.
    const url = pageKey && Object.hasOwn(PAGE_URLS, pageKey) ? PAGE_URLS[pageKey] : undefined;
    if (!pageKey || !url) return;
    const known = tabsData.value.find(tab => tab.url === url);
    // Each page has one tab. If it is open, it gets the new query and comes to the front.
    if (known) {
      known.payload = { query };
      // Not awaited, so a page that fails to answer doesn't keep its tab from coming to the front.
      void postMessageToMain(EMBED_PAGE_EVENT.openUrl, { projectId: known.id, data: query }).catch(logger.error);
      return ChangeView(known.id);
    }
    const tab = { id: crypto.randomUUID(), key: pageKey, name: title || UNTITLED, url, isChanged: false };
    await openView({ ...tab, payload: { query } }, { pageUrl: url }, 'first');
  }

  // ---- which one is in front

  async function ChangeView(id: string, needInitDeviceInfo = true): Promise<void> {
    // Only asks the host and leaves `currentTabId` as it is; `ChangeTab` sets it.
    await postMessageToMain(MAIN_PROCESS_EVENT.ChangeView, { id, needInitDeviceInfo });
  }

  function ChangeTab(id: string): void {
    // An id without a tab is ignored, so that the front doesn't move to a tab that has gone.
    if (id === HOME_TAB_KEY || findTab(id)) currentTabId.value = id;
  }

  function getNextFocusTabId(index: number): string {
    // The right neighbour comes first, then the left one, then home. Of a, b and c, closing b
    // (index 1) leads to c, and closing c (index 2) leads to b.
    return (tabsData.value[index + 1] ?? tabsData.value[index - 1])?.id ?? HOME_TAB_KEY;
  }

  // ---- closing

  const questions = useClosingQuestions({
    isFirmwareWritten: () =>
      useSettingsStore().isWritingFirmware || tabsData.value.some(({ isUpdatingFirmware }) => isUpdatingFirmware),
    bringToFront: async id => {
      if (currentTabId.value !== id) await ChangeView(id, false);
    },
  });
  const closer = new TabCloser({
    find: findTab,
    ...questions,
    exitEditing: id => postMessageToMain(PROJECT_VIEW_EVENT.ExitCanvasEditing, { projectId: id }),
    // The closer passes 0 for a save that may wait for a file dialog, so the limit has to go
    // through unchanged.
    confirmSave: (id, data, limit) => postMessageToMain(PROJECT_VIEW_EVENT.SaveConfirm, { projectId: id, data }, limit),
    deleteView,
  });
  const quit = new Quit(
    {
      // Read through a function, since the quit looks at the list anew after each tab that it
      // closes.
      tabs: () => tabsData.value,
      currentId: () => currentTabId.value,
      // Writing firmware refuses a quit just as a running task does.
      jobRuns: () => processingTasks.isAnyAtWork.value || useSettingsStore().isWritingFirmware,
      tellJobRuns: questions.tellJobRuns,
      quitApp() {
        gtmSoftwareQuit();
        // Returned so that the quit waits for the host before it reports success.
        return postMessageToMain(MAIN_PROCESS_EVENT.QuitApp);
      },
    },
    closer,
  );

  /** A tab in the background leaves what is in front where it is. */
  async function deleteView(id: string): Promise<void> {
    const index = tabsData.value.findIndex(tab => tab.id === id);
    // A tab that has gone already causes no second request to the host.
    if (index < 0) return;
    targetId.value = currentTabId.value === id ? getNextFocusTabId(index) : currentTabId.value;
    logger.info('=> tab close', { id, targetId: targetId.value });
    // The record goes only after the host has answered. If the host rejects, the tab stays in the
    // strip, and a closing that led here ends with false.
    await postMessageToMain(MAIN_PROCESS_EVENT.DeleteView, { deleteId: id, targetId: targetId.value });
    DeleteTab({ id });
  }

  /** Whether the tab was closed. */
  function PrepareDeleteTab(id: string, options?: CloseOptions): Promise<boolean> {
    return closer.close(id, options);
  }

  /** A project has finished and gives its tab up. */
  function CloseTab(id: string | undefined): Promise<void> {
    // While the project is saving, this lets the running closing go on to delete the tab. With no
    // closing under way the tab is deleted directly, and in a closing that has not begun to save
    // the call has no effect.
    if (id && findTab(id)) return closer.release(id);
    logger.warn('=> close tab: no such tab', id);
    return Promise.resolve();
  }

  function DeleteTab({ id }: { id: string }): void {
    // Fetched before the list is filtered, because the job folder is needed after the record has
    // gone.
    const tab = findTab(id);
    if (!tab) return;
    tabsData.value = tabsData.value.filter(tab => tab.id !== id);
    // The target was chosen before the host was asked and may have closed since; the home tab then
    // takes its place. A front that has moved to another tab meanwhile is left alone.
    if (currentTabId.value === id) currentTabId.value = findTab(targetId.value) ? targetId.value : HOME_TAB_KEY;
    useMaterialStore().removeUsingMaterialIds(id);
    processingTasks.leaveProject(tab.jobFolder);
  }

  /** Closes the tabs one by one and then the application, unless one of them stays. */
  function StartToDeleteViews({ checkOpt }: { checkOpt?: CloseOptions } = {}): Promise<boolean> {
    logger.info('=> StartToDeleteViews');
    // With `processing: false` a running job doesn't refuse the quit at the start. The option then
    // reaches only the first tab; the ones after it close by the default.
    return quit.start(checkOpt);
  }

  // ---- what the views tell and ask

  function GetTabInfo(id?: string): TabRecord | undefined {
    // A copy, so that changes made by the caller don't reach the store. Without an id it is the
    // tab in front.
    return cloneDeep(findTab(id || currentTabId.value));
  }

  function GetTabInfoByUrl(url: string): TabRecord | undefined {
    // Compares the whole address, query included, unlike the search for an open project.
    return cloneDeep(tabsData.value.find(tab => tab.url === url));
  }

  function GetCurrentTabId(): string {
    return currentTabId.value;
  }

  function UpdateTabInfo(update: Partial<TabRecord> & { needSending?: boolean }): void {
    // `id` and `needSending` are split off so that neither is written to the record. Without an id
    // the update goes to the tab in front.
    const { id, needSending, ...fields } = update;
    const tab = findTab(id || currentTabId.value);
    if (tab) Object.assign(tab, fields);
    if (needSending) void postMessageToAllView({ action: 'ProjectRename', data: update });
  }

  function FullProjectView({ full }: { full: boolean }): void {
    fullProject.value = full;
  }

  async function ViewResized(): Promise<void> {
    await postMessageToMain(MAIN_PROCESS_EVENT.ViewResized);
  }

  function toggleExternalViewVisible(name: string, visible: boolean): void {
    // Has to equal the name under which `useAssistant` creates its view; other names change
    // nothing.
    if (name === 'Aidora') AidoraWinIsShow.value = visible;
  }

  function updateIsMaximized(value: boolean): void {
    isMaximized.value = value;
  }

  function FirstMinimize(): void {
    // Null becomes true, and the next call turns that into false, where it stays: true marks the
    // first time only.
    firstMinimize.value = firstMinimize.value === null;
    localStorage.setItem(FIRST_MINIMIZE, JSON.stringify(firstMinimize.value));
  }

  /** The tab's page has crashed and shall begin again. A project finds by itself what it had not saved. */
  async function ReloadProject({ id }: { id: string }): Promise<void> {
    // A project goes back to `loading`, which replaces `noResponse`, so the closer asks it again
    // before closing. An embedded page keeps its record unchanged.
    if (findTab(id)?.key !== EMBED_PAGE_TAB_KEY)
      UpdateTabInfo({ id, status: 'loading', isChanged: false, source: 'crashReload' });
    await postMessageToMain(MAIN_PROCESS_EVENT.ReloadProjectView, { id });
  }

  return {
    tabsData,
    currentTabId,
    nextId,
    targetId,
    fullProject,
    unreadCount,
    firstMinimize,
    AidoraWinIsShow,
    isMaximized,
    isHomeTab,
    currentTab,
    isMaxTab,
    currentProjectTabLength,
    PrepareAddNewTab,
    createView,
    checkMaxTab,
    PrepareAddEmbedTab,
    addNewTab,
    ChangeView,
    ChangeTab,
    getNextFocusTabId,
    ViewResized,
    PrepareDeleteTab,
    CloseTab,
    DeleteTab,
    StartToDeleteViews,
    GetTabInfo,
    GetTabInfoByUrl,
    GetCurrentTabId,
    UpdateTabInfo,
    FullProjectView,
    ReloadProject,
    toggleExternalViewVisible,
    updateIsMaximized,
    FirstMinimize,
  };
});
