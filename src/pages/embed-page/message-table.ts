import { gtmLoginWithKey, gtmLogout } from '@/platform/analytics/usage-client';
import { type MessageHandlers, ofWebPage } from '@/platform/event-manager';
import { logger } from '@/platform/logger';
import { isMakerPage } from '@/platform/services/service-settings';
import { postMessageToMain } from '@/platform/view-messages';
import { runWebCommand } from '@/platform/web-commands';
import { ALL_VIEW_EVENT, COMMON_VIEW_EVENT, EMBED_PAGE_EVENT } from '@/protocol/view-events';

/** The frame with the web page. */
interface Panel {
  refresh(): void;
  getHistory(): void;
  stopInnerOpenModal(message: { action: string; key: string; origin: string }): void;
}

const commands = [
  'webCommandOpenProject',
  'webCommandOpenUrl',
  'webCommandOpenImage',
  'webCommandSelectMaterial',
] as const;

/** Joins a web page with the application: its login, and the projects that it asks for. */
export const createMessageTable = (panel: () => Panel | null, show: (query?: string) => void): MessageHandlers => ({
  [EMBED_PAGE_EVENT.openUrl]: ({ data }) => show(data?.data),
  [ALL_VIEW_EVENT.LoginResult]: ({ data }) => {
    panel()?.refresh();
    if (data?.userInfo?.uid) gtmLoginWithKey(data.userInfo.uid);
  },
  [ALL_VIEW_EVENT.LogoutResult]: () => {
    panel()?.refresh();
    gtmLogout();
  },
  'route-change': ofWebPage(() => panel()?.getHistory()),
  'qarro-login': ofWebPage(async ({ action, key, platform, from, data }, { origin }) => {
    await postMessageToMain(COMMON_VIEW_EVENT.Login, { platform, from, data, origin });
    panel()?.stopInnerOpenModal({ action, key, origin });
  }),
  'qarro-logout': ofWebPage((_, { origin }) =>
    isMakerPage(origin) ? postMessageToMain(COMMON_VIEW_EVENT.Logout, { origin: location.origin }) : undefined,
  ),
  ...Object.fromEntries(
    commands.map(type => [
      type,
      ofWebPage(message => {
        logger.info(`===>${type}`);
        return runWebCommand({ ...message, type });
      }),
    ]),
  ),
});
