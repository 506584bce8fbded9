import { postMessageToAllView } from '@/platform/view-messages';
import { PROJECT_VIEW_EVENT } from '@/protocol/view-events';
import { useHeaderStore } from './stores/header-store';

/**
 * A view asks the window to introduce itself and waits for the end. There is nothing to introduce, so the end comes at
 * once, and a machine's own guide follows.
 */
export function answerIntroductions(): void {
  addEventListener('message', ({ data, source }) => {
    if (data?.type !== 'reshowGuide' || (source !== null && source !== window)) return;
    void postMessageToAllView({ type: 'completeGuide' });
    if (data.from !== 'device') return;
    const notice = { projectID: useHeaderStore().currentTabId, fromDevice: true };
    void postMessageToAllView({ action: PROJECT_VIEW_EVENT.CompleteProjectGuide, ...notice });
    if (data.autoShowProjectGuide !== false)
      void postMessageToAllView({ action: PROJECT_VIEW_EVENT.OpenDeviceGuide, ...notice });
  });
}
