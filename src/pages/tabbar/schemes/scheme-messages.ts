/*
 * Builds a table from message names to handlers that pass each request on to the scheme store,
 * fetched once per call and shared by the handlers. Two notices get handlers that do nothing.
 */
import type { MessageHandlers } from '@/platform/event-manager';
import { ALL_VIEW_EVENT, COMMON_VIEW_EVENT } from '@/protocol/view-events';
import { useParamSchemeStore } from './param-scheme-store';

/** What projects want of the user's schemes. */
export function schemeMessages(): MessageHandlers {
  const store = useParamSchemeStore();
  return {
    [COMMON_VIEW_EVENT.UpdateParamSchemeList]: () => store.reload(),
    // True means that at least one scheme was taken, not all of them: three sent and one taken
    // still answers true.
    [COMMON_VIEW_EVENT.SaveLocalParamScheme]: async ({ data }) => (await store.importLocalParamScheme(data)).taken > 0,
    [COMMON_VIEW_EVENT.DeleteParamScheme]: ({ data: { id, isCloud } }) =>
      isCloud ? store.deleteCloudParamScheme([id]) : store.deleteLocalParamScheme([id]),
    showParamSchemeManageModal: () => store.setParamSchemeModalVisible(true),
    // This page has told the others.
    [ALL_VIEW_EVENT.NotifyUpdateParamSchemeList]: () => undefined,
    [ALL_VIEW_EVENT.NotifySetMaterialTypeCustomize]: () => undefined,
  };
}
