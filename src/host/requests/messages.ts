import type { AppManager } from '../app-manager';
import type { ChannelHandlers, RequestContext } from '../request-server';
import type { PageView } from '../views/page-view';

interface ProjectData {
  projectId?: string;
}

/**
 * Messages from page to page. The target's answer is the answer; a target that isn't there answers nothing. What a page
 * says before it has a tab goes out when it has one.
 */
export const messageRequests = ({ winManager: { viewManager } }: AppManager): ChannelHandlers => {
  const { prepared } = viewManager;
  const forward =
    (find: (data: ProjectData | undefined) => PageView | undefined) =>
    ({ viewId }: RequestContext, eventName: string, data?: unknown, timeout?: number) =>
      prepared.whenInTab(viewId, () =>
        find(data as ProjectData | undefined)?.sendToWebContent({ eventName, data }, timeout),
      );
  return {
    SentToCommonView: forward(() => viewManager.commonView),
    SentToHomeView: forward(() => viewManager.homeView),
    SentToMessageView: forward(() => viewManager.messageView),
    SentToProjectView: forward(data => viewManager.projectsViews.get(data?.projectId ?? '')),
    SentToEmbedPage: forward(data => viewManager.embedViews.get(data?.projectId ?? '')),
    SentToAllProjectView: ({ viewId }, eventName, data) =>
      prepared.whenInTab(viewId, () => {
        for (const view of viewManager.projectsViews.values()) view.send({ eventName, data });
        return true;
      }),
    MessageToAllView: ({ viewId }, message) =>
      prepared.whenInTab(viewId, () => {
        for (const view of viewManager.views.values()) view.send(message);
      }),
  };
};
