import { postMessageToMain } from '@/platform/view-messages';
import { COMMON_VIEW_EVENT } from '@/protocol/view-events';
import { useProjectState } from './stores/project-state';

/** Broadcasts reach every project; each does what is meant for it. */
export const isOwn = (id: unknown): boolean => id === useProjectState().projectID;

export const isActiveTab = async (): Promise<boolean> =>
  (await postMessageToMain(COMMON_VIEW_EVENT.IsActiveTab, { tabId: useProjectState().projectID })) === true;
