import { GTM_SOURCE } from '@/platform/analytics/sources';
import { gtmLoginWithKey } from '@/platform/analytics/usage-client';
import { isWebAddress } from '@/platform/design-requests';
import { type MessageHandlers, ofWebPage } from '@/platform/event-manager';
import { isMakerPage } from '@/platform/services/service-settings';
import { postMessageToMain } from '@/platform/view-messages';
import { runWebCommand } from '@/platform/web-commands';
import {
  ALL_VIEW_EVENT,
  BROWSER_VIEW_EVENT,
  COMMON_VIEW_EVENT,
  FileType,
  HOME_VIEW_EVENT,
} from '@/protocol/view-events';
import { useMySpaceStore } from './my-space/my-space-store';
import { useRecommendedStore } from './recommended/recommended-store';
import { useEmbedPageStore } from './stores/embed-page-store';
import { useHomeStore } from './stores/home-store';
import { useUserStore } from './stores/user-store';
import { finishTraining, openPageFromOutside, openTraining, rememberTrainings } from './training';

const openTab = (request: object) => postMessageToMain(COMMON_VIEW_EVENT.PrepareAddNewTab, request);

async function openCraftlet({ name, url }: { name?: string; url?: string }): Promise<void> {
  if (!isWebAddress(url)) throw new Error('The page names no file of the web.');
  const serializedUrl = JSON.stringify({ name, file: url, path: url });
  await openTab({ serializedUrl, source: GTM_SOURCE.CRAFTLET_CLICK, type: FileType.OSS });
}

/** What the home page answers, by name; `main.ts` adds what has to wait until there is something to see. */
export const createMessageTable = (): MessageHandlers => {
  const home = useHomeStore();
  const user = useUserStore();
  const page = useEmbedPageStore();
  const recommended = useRecommendedStore();
  /** The list that the user doesn't look at comes anew when it is shown. */
  const refreshSpace = () => {
    if (home.activeMenu === 'my-space')
      useMySpaceStore()
        .triggerRefresh()
        .catch(() => undefined);
  };

  return {
    [BROWSER_VIEW_EVENT.BrowserViewActive]: () => {
      if (user.hasToken) refreshSpace();
      void recommended.getRecommends();
      return home.updateRecentProject();
    },
    [HOME_VIEW_EVENT.RecentProjectsChange]: home.updateRecentProject,
    updateCloudProjectList: refreshSpace,
    CloudProjectDelete: () => undefined,
    [BROWSER_VIEW_EVENT.BrowserViewInActive]: () => undefined,
    /** The page follows the stored setting. */
    LanguageChange: () => undefined,
    AddNewViewProject: () => undefined,

    [ALL_VIEW_EVENT.LoginResult]: ({ data }) => {
      user.uToken = data.ut ?? '';
      user.userInfo = data.userInfo ?? {};
      user.subscriptionType = data.subscriptionType ?? user.subscriptionType;
      page.refreshEmbedPage();
      recommended.refresh();
      if (data.ut) void rememberTrainings();
      if (data.userInfo?.uid) gtmLoginWithKey(data.userInfo.uid);
    },
    [ALL_VIEW_EVENT.LogoutResult]: () => {
      user.logoutResult(true);
      recommended.refresh();
    },
    [ALL_VIEW_EVENT.SyncUserSubscription]: ({ data }) => {
      user.subscriptionType = data;
      recommended.refresh();
    },
    [HOME_VIEW_EVENT.UpdateUserBadge]: () => user.updateTrainingFinishFlag(),
    needLearning: ({ data }) => openTraining(data?.machineType),

    openHomeEmbedPage: ({ payload }) => (payload?.url ? openPageFromOutside(payload.url) : undefined),
    'qarro-login': ofWebPage(async ({ action, key, from, platform, data }, { origin }) => {
      await user.login({ platform, from, data, origin });
      page.stopInnerOpenModal({ action, key, origin });
    }),
    'qarro-logout': ofWebPage((_, { origin }) => (isMakerPage(origin) ? user.logout() : undefined)),
    'learning-complete': ofWebPage(({ machineType }, { origin }) =>
      isMakerPage(origin) ? finishTraining(machineType) : undefined,
    ),
    'route-change': ofWebPage(() => page.getEmbedPageHistory()),
    openCraftletFile: ofWebPage(({ fileInfo }) => openCraftlet(fileInfo ?? {})),
    'certificate-processing': ofWebPage(({ data, certType }) =>
      postMessageToMain(COMMON_VIEW_EVENT.PrepareAddNewTabAndImportFile, { token: data, certType }),
    ),
    ...Object.fromEntries(
      (['webCommandOpenProject', 'webCommandOpenImage', 'webCommandSelectMaterial'] as const).map(type => [
        type,
        ofWebPage(message => runWebCommand({ ...message, type })),
      ]),
    ),
  };
};
