import { COMMON_VIEW_EVENT, postMessageToMain } from '@/platform';
import { useProjectStore } from './stores/project-store';

/** Broadcasts reach every project; each does what is meant for it. */
export const isOwn = (id: unknown): boolean => id === useProjectStore().projectID;

export const isActiveTab = async (): Promise<boolean> =>
  (await postMessageToMain(COMMON_VIEW_EVENT.IsActiveTab, { tabId: useProjectStore().projectID })) === true;
