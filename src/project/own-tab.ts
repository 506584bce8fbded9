import { omit } from 'lodash-es';
import { postMessageToMain } from '@/platform/view-messages';
import type { TabRecord } from '@/protocol/tabs';
import { COMMON_VIEW_EVENT } from '@/protocol/view-events';
import { useProjectState } from './stores/project-state';
import { tellTab } from './tell-tab';

/** Right after the start the tab bar may be busy for a while. */
const TAB_TIMEOUT = 90_000;

export const readOwnTab = (): Promise<TabRecord | undefined> =>
  postMessageToMain(COMMON_VIEW_EVENT.GetTabInfo, { id: useProjectState().projectID }, TAB_TIMEOUT);

let tab: Promise<unknown> | undefined;

/**
 * The page may be loaded before anybody has asked for a project: then this settles with its tab. Until then it may show
 * an empty window, and nothing that belongs to a project, takes a machine or tells of a user.
 */
export const tabIsThere = (): Promise<unknown> => (tab ??= readOwnTab().catch(() => undefined));

/**
 * What the tab was opened for besides its project, if any of these wishes is among it. Each counts once: a page that
 * begins anew would place a picture a second time, or put a material in the place of what the user has set since.
 */
export async function takeWishes(names: readonly string[]): Promise<Record<string, any>> {
  const { id, payload = {} } = (await readOwnTab()) ?? {};
  if (!id || !names.some(name => name in payload)) return {};
  await tellTab({ id, payload: omit(payload, names) });
  return payload;
}

/** Broadcasts reach every project; each does what is meant for it. */
export const isOwn = (id: unknown): boolean => id === useProjectState().projectID;

export const isActiveTab = async (): Promise<boolean> =>
  (await postMessageToMain(COMMON_VIEW_EVENT.IsActiveTab, { tabId: useProjectState().projectID })) === true;
