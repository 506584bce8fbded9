/*
 * Tables of requests about the application itself, each channel name mapped to a function that
 * hands the work to `app`, the reporting module or the known folders. Reports and the second table
 * for `app` answer synchronous requests; opening links and changing the language go through the
 * ordinary ones. The tables hold no state of their own.
 */
import type { AppManager } from '../app-manager';
import { moduleVersion } from '../compute/module-file';
import { openLink } from '../open-externally';
import { paths } from '../paths';
import { setSentryTags, setSentryUser } from '../reporting';
import type { ChannelHandlers, SyncRequestHandlers } from '../request-server';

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

/**
 * The outer call fixes the name while the table is built; the inner function runs, and warns, at
 * each request.
 */
const deprecated = (name: string) => () => {
  console.warn(`get open ${name} is deprecated. please use getOpenAppArgs instead.`);
  return '';
};

export const reportHandlers: SyncRequestHandlers = {
  setSentryTags(_, tags) {
    console.log('=> setSentryTags', tags);
    setSentryTags(tags);
  },
  setSentryUser: (_, user) => setSentryUser(user),
};

export const applicationRequests = (app: AppManager): ChannelHandlers => ({
  OPEN_LINK: (_, address) => openLink(address),
  UpdateLanguage(_, { i18nData }) {
    app.i18nManager.updateLanguage(i18nData);
    app.updateMenu();
  },
});

export const applicationSyncRequests = (app: AppManager): ChannelHandlers => ({
  // `void` drops the result, so the page gets undefined at once.
  RESTART: () => void app.restart(),
  CLOSE_WINDOW: () => void app.closeMainWindow(),
  APP_VERSION: () => app.version,
  ALGORITHM_VERSION: moduleVersion,
  // `hasOwn` keeps inherited names out: `toString` gives the root, as does a name that isn't
  // listed.
  APP_PATH: (_, name) => (Object.hasOwn(folders, name) ? folders[name] : paths.root),
  GET_OPEN_FILE: deprecated('file'),
  GET_OPEN_URL: deprecated('url'),
  getOpenAppArgs: () => app.openRequests.getOpenAppArgs(),
  EXPORT_KVX_JSON: (_, options) => app.developerPages.write(options),
  KVX_PC_LOCAL_PATH_EXIST: () => app.developerPages.areShown,
  REMOVE_KVX_JSON: () => app.developerPages.remove(),
  GET_DESKTOP_PATH: () => paths.desktop,
  OVERRIDE_CONSOLE: () => undefined,
});
