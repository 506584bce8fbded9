/*
 * Builds the table by which the tab bar page answers messages: a key is a message name, its value
 * the handler. createMessageTable spreads the groups into one object, so a later group wins over
 * an earlier one of the same name, and the broadcasts that need no answer come first so that a
 * group can still take one over. The stores are fetched while the table is being built, so Pinia
 * has to be active by then. A handler unwraps its message and passes it to a store or helper;
 * those that return the promise let the caller see a failure, those that use inBackground only log
 * it.
 */
import { cloneDeep } from 'lodash-es';
import { gtmDialogOperation, gtmProjectReload, gtmSoftwareMenu } from '@/platform/analytics/application-events';
import { commonViewManager, type CommonViewScenes } from '@/platform/common-view-manager';
import type { MessageHandlers } from '@/platform/event-manager';
import { logger } from '@/platform/logger';
import { postMessageToAllView, postMessageToMain } from '@/platform/view-messages';
import {
  ALL_VIEW_EVENT,
  BROWSER_VIEW_EVENT,
  COMMON_VIEW_EVENT,
  HOME_TAB_KEY,
  PROJECT_TAB_KEY,
  PROJECT_VIEW_EVENT,
} from '@/protocol/view-events';
import { getGroupedFontList } from './fonts';
import { materialMessages } from './materials/material-messages';
import { jobRuns } from './messages/job-runs';
import { guideMessages } from './guide/guide-messages';
import { noteCrash } from './recovery';
import { useParamSchemeStore } from './schemes/param-scheme-store';
import { schemeMessages } from './schemes/scheme-messages';
import { useCommonStore } from './stores/common-store';
import { useTabsStore } from './tabs/tabs-store';
import { useModalStore } from './stores/modal-store';
import { useUserStore } from './stores/user-store';
import { goHome } from './training';
import { processingTasks } from './tasks/instance';
import { taskMessages } from './tasks/task-messages';
import { updateMessages } from './updates/update-messages';

/** Starts the work and answers at once: the sender doesn't learn how it ends. */
const inBackground = (work: Promise<unknown>) => {
  // The handler has returned by now, so nobody else could catch a rejection; without this it would
  // go unhandled.
  work.catch((error: unknown) => logger.error('=> common', error));
};

/**
 * Takes a bare id as well as an object that carries one: 'a' and { id: 'a' } both give 'a'. Null,
 * undefined and an object without an id give undefined.
 */
const idOf = (data: unknown): string | undefined =>
  typeof data === 'string' ? data : (data as { id?: string } | null | undefined)?.id;

/**
 * The store is fetched once, but its values are read inside the handlers, when a message comes.
 * Taking currentTabId or tabsData out of it up here would freeze them as they were when the table
 * was built.
 */
const tabMessages = (): MessageHandlers => {
  const tabs = useTabsStore();
  return {
    [COMMON_VIEW_EVENT.PrepareAddNewTab]: ({ data }) => inBackground(tabs.PrepareAddNewTab(data ?? {})),
    [COMMON_VIEW_EVENT.PrepareAddEmbedTab]: ({ data }) => inBackground(tabs.PrepareAddEmbedTab(data ?? {})),
    [COMMON_VIEW_EVENT.CloseTab]: ({ data }) => tabs.CloseTab(idOf(data)),
    [COMMON_VIEW_EVENT.PrepareDeleteTab]: ({ data }) => tabs.PrepareDeleteTab(idOf(data) ?? ''),
    // Same work as PrepareDeleteTab above, but this sender gets its answer before the tab has been
    // dealt with, and a failure goes to the log.
    [COMMON_VIEW_EVENT.MenuCloseTab]: ({ data }) => inBackground(tabs.PrepareDeleteTab(idOf(data) ?? '')),
    [COMMON_VIEW_EVENT.DeleteTab]: ({ data }) => tabs.DeleteTab(data),
    [BROWSER_VIEW_EVENT.ChangeTab]: ({ data }) => tabs.ChangeTab(data.id),
    [COMMON_VIEW_EVENT.GetTabInfo]: ({ data }) => tabs.GetTabInfo(idOf(data)),
    [COMMON_VIEW_EVENT.GetTabInfoByUrl]: ({ data }) => tabs.GetTabInfoByUrl(data),
    [COMMON_VIEW_EVENT.GetProjectTabLength]: () => tabs.currentProjectTabLength,
    [COMMON_VIEW_EVENT.GetCurrentTabId]: () => tabs.currentTabId,
    [COMMON_VIEW_EVENT.GetAllTabId]: () => tabs.tabsData.map(({ id }) => id),
    [COMMON_VIEW_EVENT.IsActiveTab]: ({ data }) => data?.tabId === tabs.currentTabId,
    [COMMON_VIEW_EVENT.UpdateTabInfo]: ({ data }) => tabs.UpdateTabInfo(data),
    [COMMON_VIEW_EVENT.FullProjectView]: ({ data }) => tabs.FullProjectView(data),
    [COMMON_VIEW_EVENT.FirstMinimize]: () => tabs.FirstMinimize(),
    [COMMON_VIEW_EVENT.NotifyIsMaximized]: ({ data }) => tabs.updateIsMaximized(data),
    [COMMON_VIEW_EVENT.ToggleExternalViewVisible]: ({ data }) =>
      tabs.toggleExternalViewVisible(data.name, data.visible),
    // The message may come more than once for the same view. noteCrash ignores a tab that is
    // already marked, but releaseJobs runs each time, so it has to bear a repeated id.
    [BROWSER_VIEW_EVENT.BrowserViewGone]: ({ data }) => {
      processingTasks.releaseJobs(data.id);
      return noteCrash(data);
    },
    [COMMON_VIEW_EVENT.ReloadProject]: ({ data }) => {
      gtmProjectReload({});
      inBackground(tabs.ReloadProject(data));
    },
    [COMMON_VIEW_EVENT.GetJobRuns]: jobRuns,
    // The count lies on the message itself, not under data. A missing count becomes 0, so the
    // store keeps a number.
    updateUnreadCount: ({ count }) => {
      tabs.unreadCount = count || 0;
    },
    activeHomeTab: () => tabs.ChangeView(HOME_TAB_KEY),
    // The current tab decides who opens the page. In a project tab only that project is told, by
    // its id; from another tab the strip goes home first and then tells all views. With no current
    // tab the switch is left out and the broadcast still goes out.
    [COMMON_VIEW_EVENT.OpenEmbedPage]: async ({ data: { url } }) => {
      const tab = tabs.currentTab;
      if (tab?.key === PROJECT_TAB_KEY)
        return postMessageToMain(PROJECT_VIEW_EVENT.openProjectEmbedPage, { projectId: tab.id, url });
      // Awaited so that the change to the home tab is done before the page is asked for. If it
      // fails, no broadcast follows.
      if (tab) await tabs.ChangeView(HOME_TAB_KEY);
      await postMessageToAllView({ action: 'openHomeEmbedPage', payload: { url } });
    },
  };
};

/**
 * Messages that don't concern the strip of tabs. Some carry their content in data, some in payload
 * and some on the message itself, so a handler has to read it from the place where its sender puts
 * it.
 */
const otherMessages = (): MessageHandlers => {
  const modals = useModalStore();
  const common = useCommonStore();
  const user = useUserStore();
  return {
    [COMMON_VIEW_EVENT.ToggleSetting]: ({ data }) => {
      modals.ToggleSetting(data);
      gtmSoftwareMenu({ name: 'setting' });
    },
    [COMMON_VIEW_EVENT.ClearExtCache]: () => {
      modals.showClearExtCacheModal = true;
    },
    // Opens the dialog and counts the event, whereas TreatedFlame below only counts it. Both take
    // the text from payload.
    [COMMON_VIEW_EVENT.NoFlame]: ({ payload }) => {
      modals.flameFalseDetectedModal = true;
      gtmDialogOperation({ name: 'flameDetected', msg: payload, type: 'falseFlame' });
    },
    [COMMON_VIEW_EVENT.TreatedFlame]: ({ payload }) =>
      gtmDialogOperation({ name: 'flameDetected', msg: payload, type: 'trueFlame' }),
    [COMMON_VIEW_EVENT.ToggleCommonViewByScene]: ({ data: { key, visible } }) =>
      commonViewManager.toggleCommonViewByScene({ key: key as CommonViewScenes, visible }),
    [COMMON_VIEW_EVENT.toogleTaskListView]: ({ data }) => common.toggleTaskListView(data),
    toggleMessageView: ({ show }) => common.toggleMessageView({ show }),
    // A copy, so that a receiver that changes the answer doesn't change the store's own object.
    [COMMON_VIEW_EVENT.GetUserInfo]: () => ({ ut: user.uToken, userInfo: cloneDeep(user.userInfo) }),
    [COMMON_VIEW_EVENT.Login]: ({ data }) => common.login(data ?? {}),
    [COMMON_VIEW_EVENT.PrepareAddNewTabAndImportFile]: ({ data: { token, certType } }) =>
      inBackground(common.openOutsideApp({ type: 'webCommandOpenProjectAndImport', token, certType })),
    [COMMON_VIEW_EVENT.SetLearning]: ({ data }) => inBackground(goHome(data?.machineType)),
    [COMMON_VIEW_EVENT.Logout]: () => user.logout(),
    // Sends out the ids of the cloud schemes as the list holds them at this moment, so it has to
    // run while that list is still filled.
    [ALL_VIEW_EVENT.LogoutResult]: () => useParamSchemeStore().removeProjectCloudParamScheme(),
    'close-passport-modal': ({ reason }) => user.closeLogin(reason),
    [COMMON_VIEW_EVENT.UpdateUserSubscription]: () => user.updateSubscription(),
    // Loaded when the first document comes.
    [COMMON_VIEW_EVENT.TransformPDF]: async ({ data }) => (await import('./pdf-to-image')).pdfToImage(data),
    [COMMON_VIEW_EVENT.GetFontList]: ({ data }) => getGroupedFontList(data?.isNew),
    // The address lies one level deeper, in data.data. A string that begins with http:, https: or
    // data:image/ is opened; a file: address, other text or a missing value is logged instead. The
    // test minds the case of letters.
    [COMMON_VIEW_EVENT.AidoraMessage]: ({ data }) => {
      const address: unknown = data?.data;
      if (typeof address === 'string' && /^(https?:|data:image\/)/.test(address)) window.open(address);
      else logger.error('Failed to preview image:', new Error('No address of the web'));
    },
  };
};

/** Broadcasts of this page, which come back to it as to every other. */
const ownBroadcasts = [
  'LanguageChange',
  'AddNewViewProject',
  'ProjectRename',
  'openHomeEmbedPage',
  'LoginResult',
  'close-passport-login-modal',
  'network-error',
  'SyncUserSubscription',
  'updateCloudProjectList',
  'CloudProjectDelete',
  'openVivra',
  'importImageOutSide',
  'webCommandSelectMaterialOutSide',
];

/** Everything that the tab bar answers, by name. */
export const createMessageTable = (): MessageHandlers => ({
  ...Object.fromEntries(ownBroadcasts.map(name => [name, () => undefined])),
  ...tabMessages(),
  ...otherMessages(),
  ...taskMessages,
  ...materialMessages(),
  ...schemeMessages(),
  ...updateMessages(),
  ...guideMessages(),
});
