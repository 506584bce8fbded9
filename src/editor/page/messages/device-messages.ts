import { ALL_PROJECT_VIEW_EVENT, ALL_VIEW_EVENT, BROWSER_VIEW_EVENT, PROJECT_VIEW_EVENT } from '@/protocol/view-events';
import type { MessageHandlers } from '@/platform/event-manager';

const ignored = [
  BROWSER_VIEW_EVENT.ChangeTab,
  ALL_VIEW_EVENT.AddNewViewProject,
  ALL_VIEW_EVENT.UpdateUsedDevice,
  ALL_VIEW_EVENT.UpdateLocalMaterial,
  ALL_VIEW_EVENT.UpdateUsingMaterial,
  ...Object.values(ALL_PROJECT_VIEW_EVENT),
];

/** Answers of a project without a machine. The machine's side puts its own in their place. */
export const devicePlaceholders: MessageHandlers = {
  ...Object.fromEntries(ignored.map(name => [name, () => undefined])),
  [PROJECT_VIEW_EVENT.ReconnectDevice]: () => false,
  [PROJECT_VIEW_EVENT.CheckIsProcessingDevice]: () => false,
  [PROJECT_VIEW_EVENT.isCurrentExtProcessing]: () => false,
  getBatchFillSupport: () => false,
};
