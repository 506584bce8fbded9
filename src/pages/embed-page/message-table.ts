import { gtmLoginWithKey, gtmLogout } from '@/platform/analytics/usage-client';
import type { ActionHandler, MessageHandlers } from '@/platform/event-manager';
import { logger } from '@/platform/logger';
import { isMakerPage } from '@/platform/services/service-settings';
import { postMessageToMain } from '@/platform/view-messages';
import { runWebCommand } from '@/platform/web-commands';
import { COMMON_VIEW_EVENT, EMBED_PAGE_EVENT, HOME_VIEW_EVENT } from '@/protocol/view-events';

/** The frame with the web page. */
interface Panel {
  refresh(): void;
  getHistory(): void;
  stopInnerOpenModal(message: { action: string; key: string; origin: string }): void;
}

/** Only what a view of ours has sent counts. */
const ofView =
  (handle: (message: any) => unknown): ActionHandler =>
  (message, _, sender) =>
    sender === 'view' ? handle(message) : undefined;

/** Only what the framed page has sent, while it is at the address that is shown. */
const ofPage =
  (handle: (message: any, event: MessageEvent) => unknown): ActionHandler =>
  (message, event, sender) =>
    sender === 'registered' ? handle(message, event) : undefined;

const commands = [
  'webCommandOpenProject',
  'webCommandOpenUrl',
  'webCommandOpenImage',
  'webCommandSelectMaterial',
] as const;

/** Joins a web page with the application: its login, and the projects that it asks for. */
export const createMessageTable = (panel: () => Panel | null, show: (query?: string) => void): MessageHandlers => ({
  [EMBED_PAGE_EVENT.openUrl]: ofView(({ data }) => show(data?.data)),
  [HOME_VIEW_EVENT.LoginResult]: ofView(({ data }) => {
    panel()?.refresh();
    if (data?.userInfo?.uid) gtmLoginWithKey(data.userInfo.uid);
  }),
  [HOME_VIEW_EVENT.LogoutResult]: ofView(() => {
    panel()?.refresh();
    gtmLogout();
  }),
  'route-change': ofPage(() => panel()?.getHistory()),
  'qarro-login': ofPage(async ({ action, key, platform, from, data }, { origin }) => {
    await postMessageToMain(COMMON_VIEW_EVENT.Login, { platform, from, data, origin });
    panel()?.stopInnerOpenModal({ action, key, origin });
  }),
  'qarro-logout': ofPage((_, { origin }) =>
    isMakerPage(origin) ? postMessageToMain(COMMON_VIEW_EVENT.Logout, { origin: location.origin }) : undefined,
  ),
  ...Object.fromEntries(
    commands.map(type => [
      type,
      ofPage(message => {
        logger.info(`===>${type}`);
        return runWebCommand({ ...message, type });
      }),
    ]),
  ),
});
