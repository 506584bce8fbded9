/*
 * Handles messages that rename, save, close or query the project, and passes them to the project
 * and editor stores. The answer to the closing question arrives as a word, which a lookup table
 * turns into one store call. Handlers that save or close wait for that work, so their promise
 * settles only once it is done.
 */
import { gtmTabContext } from '@/platform/analytics/application-events';
import { logger } from '@/platform/logger';
import { PROJECT_VIEW_EVENT } from '@/protocol/view-events';
import { reportProjectStatus } from '@/project/document/live-document';
import { hasOtherContent } from '@/project/document/own-file';
import { keepWork } from '@/project/keep-work';
import { neighbours } from '@/project/neighbours';
import { useEditorStore } from '@/project/stores/editor-store';
import { useProjectStore } from '@/project/stores/project-store';
import type { MessageHandlers } from '@/platform/event-manager';
import { isOwn } from '@/project/own-tab';

/** What the tab bar's question before closing was answered with. */
const closing: Record<string, () => unknown> = {
  local: () => useProjectStore().closeWinSaveConfirmYes(),
  no: () => useProjectStore().closeWinSaveConfirmNo(),
  cancel: () => useProjectStore().closeWinSaveConfirmClose(),
  noChange: () => useProjectStore().closeUnchanged(),
  cloud: () => useProjectStore().projectSaveToCloud(),
};

/** Naming, saving and closing the project. */
export const projectMessages: MessageHandlers = {
  [PROJECT_VIEW_EVENT.UpdateProjectRenameData]({ data }) {
    const { visible, name } = data ?? {};
    useEditorStore().updateProjectRenameData({ visible, name });
    gtmTabContext({ type: 'rename' });
  },
  async ProjectRename({ data }) {
    // An id that isn't this tab's own, or an empty name, leaves the project's name as it is.
    if (isOwn(data?.id) && data.name) await useProjectStore().projectUpdateName(data.name);
  },
  async [PROJECT_VIEW_EVENT.ExitCanvasEditing]() {
    logger.info('=> start exit canvas editing');
    useEditorStore().exitCanvasAllEditing();
    // Without a device extension or a batch fill there is nothing to cancel, and the exit goes on.
    neighbours.device.ext?.batchFill?.cancel?.();
    // Comes after editing has ended, so the report isn't made in the middle of an edit.
    await reportProjectStatus();
    gtmTabContext({ type: 'close' });
    logger.info('=> end exit canvas editing');
  },
  [PROJECT_VIEW_EVENT.HasOtherContent]: () => hasOtherContent(),
  [PROJECT_VIEW_EVENT.KeepWork]: () => keepWork(),
  async [PROJECT_VIEW_EVENT.SaveConfirm]({ data }) {
    const answer = String(data?.data ?? '');
    logger.info('=> SaveConfirm', answer);
    // A missing answer matches no key and does nothing. The own-key check also keeps inherited
    // names such as toString from being called.
    if (Object.hasOwn(closing, answer)) await closing[answer]();
  },
};
