/*
 * Takes in files, links and logins from outside and passes them to the tabs, the project in front
 * or the user store. A link is read into a command; its token goes to `takeLogin`, and its work
 * goes to the front project if that can take it, otherwise into new tabs. `login` is the way for
 * web pages and joins `takeLogin` where the user must be asked. The store also holds the
 * visibility flags of the side views and the assistant.
 */
import { defineStore } from 'pinia';
import { computed, ref } from 'vue';
import { getPassport } from '@/cloud/account';
import { GTM_SOURCE } from '@/platform/analytics/sources';
import { fileToOpenFile } from '@/platform/files/file-names';
import { logger } from '@/platform/logger';
import { getKVXConfig } from '@/platform/services/application-config';
import { getDomain } from '@/platform/services/environment';
import { isMakerPage } from '@/platform/services/service-settings';
import { postMessageToAllView, postMessageToMain } from '@/platform/view-messages';
import { getTabRequests, isPictureFromOutside, type WebCommand } from '@/platform/web-commands';
import { FileType, MAIN_PROCESS_EVENT, PROJECT_TAB_KEY } from '@/protocol/view-events';
import { t } from '@/texts';
import { readWebCommand } from '../web-command';
import { useTabsStore } from '../tabs/tabs-store';
import { useModalStore } from './modal-store';
import { type LoginRequest, SIGNED_IN, useUserStore } from './user-store';

/** Work that comes from outside, and which of the side views are open. */
export const useCommonStore = defineStore('commonStore', () => {
  const tabsStore = useTabsStore();
  const messageViewVisible = ref(false);
  const taskListViewVisible = ref(false);
  const showAidora = ref(false);
  /** Logins that the user is being asked about. */
  const asked = new Set<string>();
  // Also true while there is no current tab.
  const isNotInProjectTab = computed(() => tabsStore.currentTab?.key !== PROJECT_TAB_KEY);

  async function openByFile(path: string): Promise<void> {
    try {
      await tabsStore.PrepareAddNewTab({
        serializedUrl: JSON.stringify(fileToOpenFile(path)),
        source: GTM_SOURCE.DB_CLICK,
        type: FileType.LOCAL,
      });
    } catch (error) {
      logger.error('=> open by file', error);
    }
  }

  // Reading and opening share one try, so a link that can't be read is logged and doesn't reject.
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
    // Not awaited: the command goes on while the question is open. `takeLogin` handles its own
    // errors, so nothing is left unhandled.
    if (command.token) void takeLogin(command.token);
    if (!isNotInProjectTab.value && tellProject(command)) return;
    // The number of project tabs is read once, before any of the requests adds one.
    const requests = await getTabRequests(command, tabsStore.currentProjectTabLength);
    if (requests.length === 0) logger.warn('=> openOutsideApp: nothing to open', command.type);
    // One after another, so each tab is prepared before the next begins.
    for (const request of requests) await tabsStore.PrepareAddNewTab(request);
  }

  /** Whether the command goes to the project that is in front. */
  function tellProject(command: WebCommand): boolean {
    const projectId = tabsStore.currentTabId;
    const { type, payload } = command;
    if (type === 'webCommandOpenUrl') void postMessageToAllView({ action: 'openVivra', projectId });
    else if (type === 'webCommandOpenImage' && isPictureFromOutside(payload))
      void postMessageToAllView({ action: 'importImageOutSide', projectId, payload });
    else if (type === 'webCommandSelectMaterial')
      void postMessageToAllView({ action: 'webCommandSelectMaterialOutSide', projectId, payload: command });
    else return false;
    return true;
  }

  /** Anybody can make a link: no login comes or goes without the user, who is told whose it would be. */
  async function takeLogin(token: string): Promise<void> {
    const user = useUserStore();
    // The set drops repeats while a question is open: a link clicked twice asks once. `finally`
    // removes the token, so a later click may ask again.
    if (token === user.uToken || asked.has(token)) return;
    // Added before the first await; otherwise two quick calls would both pass the test above.
    asked.add(token);
    try {
      const { userName } = (await getPassport()?.userInfo(token)) ?? {};
      if (!userName) return logger.warn('=> login of a link: nobody knows it');
      const answer = await useModalStore().ask({
        title: 'common.dialog.tips',
        content: t('link.other_account', { name: String(userName) }),
        positiveText: 'component.button.cancel',
        negativeText: 'link.change_account',
      });
      // The buttons are swapped: 'positive' cancels and only 'negative' changes the account, so
      // any other answer keeps the present one.
      if (answer === 'negative') await user.changeAccount(token);
    } catch (error) {
      logger.error('=> login of a link', error);
    } finally {
      asked.delete(token);
    }
  }

  /** A web page may bring its own login, and any address may lie behind the link of a note. */
  function login(request: LoginRequest): void {
    const { from, origin, data } = request;
    // Goes straight to the user store if the sender isn't SIGNED_IN, no origin is given or the
    // page is the maker's. From other pages a token raises the question, and an empty one is
    // ignored, so they can't sign the user out.
    if (from !== SIGNED_IN || !origin || isMakerPage(origin)) useUserStore().login(request);
    else if (data?.ut) void takeLogin(data.ut);
  }

  // Without a common API the flag keeps its value; a configuration that lacks the field sets it to
  // false.
  async function updateAidoraConfig(): Promise<void> {
    // Without the service there is no assistant either.
    if (getDomain().domain.commonApi) showAidora.value = (await getKVXConfig()).showAidora ?? false;
  }

  async function openMessageCenter(): Promise<void> {
    // Awaited, so the views are told only after this has resolved; if it rejects, they aren't
    // told.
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
    messageViewVisible,
    taskListViewVisible,
    showAidora,
    isNotInProjectTab,
    openByFile,
    openByScheme,
    openOutsideApp,
    login,
    openMessageCenter,
    toggleMessageView,
    toggleTaskListView,
    updateAidoraConfig,
  };
});
