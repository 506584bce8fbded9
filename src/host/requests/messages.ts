import type { ViewMessage } from '@/protocol/channels';
import type { AppManager } from '../app-manager';
import type { HandlerTable } from '../request-server';
import type { PageView } from '../views/page-view';

interface ProjectData {
  projectId?: string;
}

/** Messages from page to page. The target's answer is the answer; a target that isn't there answers nothing. */
export const messageRequests = ({ winManager: { viewManager } }: AppManager): HandlerTable => {
  const forward =
    (find: (data: ProjectData | undefined) => PageView | undefined) =>
    (_: unknown, eventName: string, data?: ProjectData, timeout?: number) =>
      find(data)?.sendToWebContent({ eventName, data }, timeout);
  return {
    SentToCommonView: forward(() => viewManager.commonView),
    SentToHomeView: forward(() => viewManager.homeView),
    SentToMessageView: forward(() => viewManager.messageView),
    SentToProjectView: forward(data => viewManager.projectsViews.get(data?.projectId ?? '')),
    SentToEmbedPage: forward(data => viewManager.embedViews.get(data?.projectId ?? '')),
    SentToAllProjectView(_, eventName: string, data: unknown) {
      for (const [id, view] of viewManager.projectsViews) {
        console.log('key: ', id);
        view.send({ eventName, data });
      }
      return true;
    },
    MessageToAllView: (_, message: ViewMessage) => viewManager.messageToAllView(message),
  };
};
