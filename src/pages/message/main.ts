import '@/platform/console-redirect';
import { EventManager } from '@/platform/event-manager';
import { MESSAGE_VIEW_EVENT } from '@/protocol/view-events';

/** Takes notices, so that nobody waits for an answer; nothing shows them yet. */
EventManager.getInstance().registerActionHandlers({
  [MESSAGE_VIEW_EVENT.SendToMessageCenter]: () => undefined,
  LanguageChange: () => undefined,
});
