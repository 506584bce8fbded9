/*
 * Lets pages move, resize and close the main window through `shell.window`, and open the
 * application menu. The window's state is read afresh for each decision and never kept here.
 */
import type { AppManager } from '../app-manager';
import type { MessageHandlers, SyncRequestHandlers } from '../request-server';

export const windowSyncHandlers = ({ shell }: AppManager): SyncRequestHandlers => ({
  async getMainWinBounds() {
    const { x, y, width, height } = await shell.window.read();
    return { x, y, width, height };
  },
});

export const windowRequests = (app: AppManager): MessageHandlers => {
  const { shell, menuManager } = app;
  const { viewManager } = app.winManager;
  return {
    ShowAppContextMenu: (_, { x = 0, y = 0 } = {}) => void menuManager.popUp(viewManager, x, y),
    async ViewResized() {
      // A maximized window is set to maximized again; any other goes back to the last normal size.
      if ((await shell.window.read()).state === 'maximized') await shell.window.setState('maximized');
      else await shell.window.setContentSize(viewManager.lastNormalSize);
    },
    async MaximizeWindow() {
      const { state } = await shell.window.read();
      // Only a maximized window becomes normal; a minimized or full-screen one is maximized too.
      await shell.window.setState(state === 'maximized' ? 'normal' : 'maximized');
    },
    MinimizeWindow: () => shell.window.setState('minimized'),
    CloseWindow: () => void app.closeMainWindow(),
    QuitApp: () => void app.quit(),
  };
};
