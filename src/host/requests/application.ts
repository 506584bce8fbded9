import type { AppManager } from '../app-manager';
import { moduleVersion } from '../compute/module-file';
import { exportKvxJSON, kvxPcLocalPathExists, removeKvxJson } from '../developer-configuration';
import { openLink } from '../open-externally';
import { paths } from '../paths';
import { type ReportedUser, setSentryTags, setSentryUser } from '../reporting';
import type { HandlerTable } from '../request-server';

/** Folders by the names that pages know them by. */
const folders: Record<string, string> = {
  home: paths.home,
  appData: paths.appData,
  userData: paths.userData,
  temp: paths.temp,
  desktop: paths.desktop,
  documents: paths.documents,
  downloads: paths.downloads,
  logs: paths.logs,
};

const deprecated = (name: string) => () => {
  console.warn(`get open ${name} is deprecated. please use getOpenAppArgs instead.`);
  return '';
};

export const reportHandlers: HandlerTable = {
  setSentryTags(_, tags: Record<string, string | undefined>) {
    console.log('=> setSentryTags', tags);
    setSentryTags(tags);
  },
  setSentryUser: (_, user: ReportedUser) => setSentryUser(user),
};

export const applicationRequests = (app: AppManager): HandlerTable => ({
  OPEN_LINK: (_, address: string) => openLink(address),
  UpdateLanguage(_, { i18nData }: { i18nData: unknown }) {
    app.i18nManager.updateLanguage(i18nData);
    app.updateMenu();
  },
});

export const applicationSyncRequests = (app: AppManager): HandlerTable => ({
  RESTART: () => void app.restart(),
  CLOSE_WINDOW: () => void app.closeMainWindow(),
  APP_VERSION: () => app.version,
  ALGORITHM_VERSION: moduleVersion,
  APP_PATH: (_, name: string) => (Object.hasOwn(folders, name) ? folders[name] : paths.root),
  GET_OPEN_FILE: deprecated('file'),
  GET_OPEN_URL: deprecated('url'),
  getOpenAppArgs: () => app.getOpenAppArgs(),
  EXPORT_KVX_JSON: (_, options: { type: number; input: string }) => exportKvxJSON(options),
  KVX_PC_LOCAL_PATH_EXIST: kvxPcLocalPathExists,
  REMOVE_KVX_JSON: removeKvxJson,
  GET_DESKTOP_PATH: () => paths.desktop,
  OVERRIDE_CONSOLE: () => undefined,
});
