import { ALL_VIEW_EVENT } from '@/protocol/view-events';
import type { MessageHandlers } from '@/platform/event-manager';
import { useProcessingParamStore } from '@/project/stores/processing-param-store';

/** What the tab bar tells of the user's sets of parameters. */
export const schemeMessages: MessageHandlers = {
  [ALL_VIEW_EVENT.NotifyUpdateParamSchemeList]({ value }) {
    useProcessingParamStore().updateParamSchemeList(value);
  },
  [ALL_VIEW_EVENT.NotifySetMaterialTypeCustomize]({ value }) {
    useProcessingParamStore().setMaterialTypeCustomizeByDevice(value);
  },
};
