/*
 * Turns the requests of pages about tabs, floating views and tips into calls on the shared
 * `viewManager`, which holds all the state. Addresses for new or redirected views pass through
 * `ownPage` first. Where the tab bar has to follow a change, `commonView` is told as well, and
 * nothing happens there if it doesn't exist.
 */
import type { AppManager } from '../app-manager';
import { ownPage, PAGES } from '../page-table';
import type { MessageHandlers, RequestHandlers, SyncRequestHandlers } from '../request-server';

export const viewHandlers = ({ winManager: { viewManager } }: AppManager): RequestHandlers => ({
  createExternalView(_, { isBV: isEmbedded = true, ...given }) {
    // The order matters: a given `id` replaces the name as the default, while the checked address
    // comes last and replaces the given one.
    const options = { id: given.name, ...given, url: ownPage(given.url) };
    // Names are unique: a second request for the same one leaves the existing view as it is.
    if (viewManager.findByName(given.name)) return;
    if (isEmbedded) viewManager.createPageView(options);
    else viewManager.createFloatingView(options);
  },
});

export const viewSyncHandlers = ({ winManager: { viewManager } }: AppManager): SyncRequestHandlers => ({
  redirectWebViewUrl(_, { name, url }) {
    // The address may carry the login.
    console.log('=> redirectWebViewUrl', name);
    viewManager.redirectWebViewUrl({ name, url: ownPage(url) });
  },
  toggleExternalViewVisible: (_, payload) => viewManager.toggleExternalViewVisible(payload),
});

export const viewRequests = ({ winManager: { viewManager }, i18nManager, shell }: AppManager): MessageHandlers => ({
  async ShowTabContextMenu(_, { id, name, x, y }) {
    const chosen = await shell.showMenu(x, y, [
      { id: 'close', label: i18nManager.t('common.menu.close') ?? 'Close tab' },
      { id: 'rename', label: i18nManager.t('common.menu.rename') ?? 'Rename' },
    ]);
    // Looked up only after the menu has been answered, since the tab may have gone while it was
    // open. Closing needs just the id; renaming needs the project.
    const project = viewManager.getProjectViewById(id);
    if (chosen === 'close') viewManager.commonView?.tell('MenuCloseTab', id);
    if (chosen !== 'rename' || !project) return;
    // The project comes to the front before it is told to show its rename form.
    viewManager.changeCurrentView(id);
    project.tell('UpdateProjectRenameData', { visible: true, name });
  },
  // With a `pageUrl` the tab embeds that page; without one it becomes a project tab.
  AddNewView: (_, { id, pageUrl }) =>
    viewManager.createView(
      pageUrl ? { id, name: 'embed-page', url: ownPage(pageUrl) } : { id, name: 'project', url: PAGES.project },
    ),
  PrepareView: (_, { id }) => (id ? viewManager.prepared.prepare(id) : viewManager.prepared.discard()),
  DeleteView(_, { deleteId, targetId }) {
    // The same result goes to the tab bar and back to the asking page.
    const result = viewManager.deleteView(deleteId, targetId);
    viewManager.commonView?.tell('DeleteTab', result);
    return result;
  },
  GetProjectViewId({ viewId }) {
    console.log('GetProjectViewId', viewId);
    return viewId;
  },
  GetOpenProjects: () => [...viewManager.projectsViews.keys()],
  ChangeView: (_, { id, needInitDeviceInfo }) => viewManager.changeCurrentView(id, needInitDeviceInfo),
  ToggleCommonView: (_, { type }) => viewManager.toggleCommonView(type),
  ShowTip: (_, tip) => viewManager.showTip(tip),
  ToggleMessageView: (_, { type, size }) => viewManager.toggleMessageView(type, size),
  ReloadProjectView: (_, tab) => viewManager.reloadTab(typeof tab === 'string' ? tab : tab.id),
  ENABLE_CUSTOM_HMR(_, { enable }) {
    viewManager.enableCustomHMR = enable;
  },
});
