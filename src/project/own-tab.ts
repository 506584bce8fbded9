import { postMessageToMain } from '@/platform/view-messages';
import { COMMON_VIEW_EVENT } from '@/protocol/view-events';
import { useProjectStore } from './stores/project-store';

/** Broadcasts reach every project; each does what is meant for it. */
export const isOwn = (id: unknown): boolean => id === useProjectStore().projectID;

export const isActiveTab = async (): Promise<boolean> =>
  (await postMessageToMain(COMMON_VIEW_EVENT.IsActiveTab, { tabId: useProjectStore().projectID })) === true;
