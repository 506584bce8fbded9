/*
 * Joins the handler tables of this folder and registers them on `app.ipc`, in four groups:
 * handlers and channels, each ordinary or synchronous. The tables are built once, at this call,
 * from the same `app`.
 */
import type { AppManager } from '../app-manager';
import { applicationRequests, applicationSyncRequests, reportHandlers } from './application';
import { dialogRequests, fileHandlers } from './dialogs';
import { messageRequests } from './messages';
import { viewHandlers, viewRequests, viewSyncHandlers } from './views';
import { windowRequests, windowSyncHandlers } from './window';

/** Everything that pages may ask of the host itself; services add their own channels. */
export const registerRequests = (app: AppManager): void => {
  const { ipc } = app;
  ipc.registerHandlers({ ...viewHandlers(app), ...fileHandlers(app) });
  ipc.registerSyncHandlers({ ...viewSyncHandlers(app), ...windowSyncHandlers(app), ...reportHandlers });
  // Of two tables with the same channel name, the later one would win silently, so names must
  // differ across them.
  ipc.injectIPCHandler({
    ...messageRequests(app),
    ...viewRequests(app),
    ...windowRequests(app),
    ...dialogRequests(app),
    ...applicationRequests(app),
  });
  ipc.injectSyncIPCHandler(applicationSyncRequests(app));
};
