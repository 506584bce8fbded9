import type { Bounds } from '@/protocol/shell-page';
import { COMMON_VIEW_EVENT, PROJECT_VIEW_EVENT } from '@/protocol/view-events';
import type { AppManager } from '../app-manager';
import { ownPage, PAGES } from '../page-table';
import type { HandlerTable } from '../request-server';
import type { CreateViewOptions, ToggleMessageType, ToggleType } from '../views/view-manager';

const idOf = (payload: unknown) => (typeof payload === 'string' ? payload : (payload as { id: string }).id);

export const viewHandlers = ({ winManager: { viewManager } }: AppManager): HandlerTable => ({
  createExternalView(_, options: CreateViewOptions & { name: string }) {
    viewManager.createExternalView({ ...options, url: ownPage(options.url) });
  },
});

export const viewSyncHandlers = ({ winManager: { viewManager } }: AppManager): HandlerTable => ({
  redirectWebViewUrl(_, { name, url }: { name: string; url: string }) {
    console.log('=> redirectWebViewUrl', { name, url });
    viewManager.redirectWebViewUrl({ name, url: ownPage(url) });
  },
  toggleExternalViewVisible: (_, payload: { name: string }) => viewManager.toggleExternalViewVisible(payload),
});

export const viewRequests = ({ winManager: { viewManager }, i18nManager, shell }: AppManager): HandlerTable => ({
  async ShowTabContextMenu(_, { id, name, x, y }: { id: string; name: string; x: number; y: number }) {
    const chosen = await shell.showMenu(x, y, [
      { id: 'close', label: i18nManager.t('common.menu.close') ?? 'Close tab' },
      { id: 'rename', label: i18nManager.t('common.menu.rename') ?? 'Rename' },
    ]);
    const project = viewManager.getProjectViewById(id);
    if (chosen === 'close') viewManager.commonView?.send({ eventName: COMMON_VIEW_EVENT.MenuCloseTab, data: id });
    if (chosen !== 'rename' || !project) return;
    viewManager.changeCurrentView(id);
    project.send({ eventName: PROJECT_VIEW_EVENT.UpdateProjectRenameData, data: { visible: true, name } });
  },
  AddNewView: (_, { id, pageUrl }: { id?: string; pageUrl?: string } = {}) =>
    viewManager.createView(
      pageUrl ? { id, name: 'embed-page', url: ownPage(pageUrl) } : { id, name: 'project', url: PAGES.project },
    ),
  DeleteView(_, { deleteId, targetId }: { deleteId: string; targetId?: string }) {
    const result = viewManager.deleteView(deleteId, targetId);
    viewManager.commonView?.send({ eventName: COMMON_VIEW_EVENT.DeleteTab, data: result });
    return result;
  },
  GetProjectViewId({ viewId }) {
    console.log('GetProjectViewId', viewId);
    return viewId;
  },
  ChangeView: (_, { id, needInitDeviceInfo }: { id: string; needInitDeviceInfo?: boolean }) =>
    viewManager.changeCurrentView(id, needInitDeviceInfo),
  ToggleCommonView: (_, { type }: { type: ToggleType }) => viewManager.toggleCommonView(type),
  ToggleMessageView: (_, { type, size }: { type: ToggleMessageType; size?: Partial<Bounds> }) =>
    viewManager.toggleMessageView(type, size),
  ReloadProjectView: (_, payload: unknown) => viewManager.reloadTab(idOf(payload)),
  ENABLE_CUSTOM_HMR(_, { enable }: { enable: boolean }) {
    viewManager.enableCustomHMR = enable;
  },
});
