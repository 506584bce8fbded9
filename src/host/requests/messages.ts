import type { ViewMessage } from '@/protocol/channels';
import type { AppManager } from '../app-manager';
import type { HandlerTable, RequestContext } from '../request-server';
import type { PageView } from '../views/page-view';

interface ProjectData {
  projectId?: string;
}

/**
 * Messages from page to page. The target's answer is the answer; a target that isn't there answers nothing. What a page
 * says before it has a tab goes out when it has one.
 */
export const messageRequests = ({ winManager: { viewManager } }: AppManager): HandlerTable => {
  const { prepared } = viewManager;
  const forward =
    (find: (data: ProjectData | undefined) => PageView | undefined) =>
    ({ viewId }: RequestContext, eventName: string, data?: ProjectData, timeout?: number) =>
      prepared.whenInTab(viewId, () => find(data)?.sendToWebContent({ eventName, data }, timeout));
  return {
    SentToCommonView: forward(() => viewManager.commonView),
    SentToHomeView: forward(() => viewManager.homeView),
    SentToMessageView: forward(() => viewManager.messageView),
    SentToProjectView: forward(data => viewManager.projectsViews.get(data?.projectId ?? '')),
    SentToEmbedPage: forward(data => viewManager.embedViews.get(data?.projectId ?? '')),
    SentToAllProjectView: ({ viewId }, eventName: string, data: unknown) =>
      prepared.whenInTab(viewId, () => {
        for (const [id, view] of viewManager.projectsViews) {
          console.log('key: ', id);
          view.send({ eventName, data });
        }
        return true;
      }),
    MessageToAllView: ({ viewId }, message: ViewMessage) =>
      prepared.whenInTab(viewId, () => viewManager.messageToAllView(message)),
  };
};
