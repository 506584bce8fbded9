import type { ViewMessageName } from '@/protocol/view-messages';
import { logger } from './logger';
import { classifySender, type MessageSender } from './message-senders';
import type { HandlerAnswer, MessageOf } from './view-messages';

export type ActionHandler = (data: any, event: MessageEvent, sender: MessageSender) => unknown;

export type MessageHandler<Name extends ViewMessageName> = (
  message: MessageOf<Name>,
  event: MessageEvent,
  sender: MessageSender,
) => HandlerAnswer<Name>;
/** What a page does with the messages that it hears. Only the application itself is heard, unless `from` names others. */
export type MessageHandlers = {
  [Name in ViewMessageName]?: MessageHandler<Name> | { from: readonly MessageSender[]; handle: MessageHandler<Name> };
};

/** For what a web page asks that is shown in this one. */
export const ofWebPage = (handle: ActionHandler): { from: readonly MessageSender[]; handle: ActionHandler } => ({
  from: ['registered'],
  handle,
});

type KeyRule = (data: any) => string;

const defaultKey: KeyRule = data => data?.action || data?.name || data?.eventName || data?.type || '';

interface Hearer {
  from: readonly MessageSender[];
  handle: ActionHandler;
}

/** All run, also when one fails; the answer is the last one's. */
async function runAll(hearers: Hearer[], ...message: Parameters<ActionHandler>): Promise<unknown> {
  const answers = await Promise.allSettled(hearers.map(async ({ handle }) => handle(...message)));
  const last = answers.pop()!;
  for (const answer of answers) if (answer.status === 'rejected') logger.error('=> message event', answer.reason);
  if (last.status === 'rejected') throw last.reason;
  return last.value;
}

/** The page's single dispatcher of window messages to handlers by name. Several areas may hear the same one. */
export class EventManager {
  private static instance: EventManager | undefined;
  private readonly hearers = new Map<string, Hearer[]>();

  static getInstance(getKey?: KeyRule): EventManager {
    EventManager.instance ??= new EventManager(getKey);
    return EventManager.instance;
  }

  private constructor(private readonly getKey: KeyRule = defaultKey) {
    window.addEventListener('message', this.dispatch);
  }

  registerActionHandler(name: string, handle: ActionHandler, from: readonly MessageSender[] = ['view']): void {
    this.hearers.set(name, [...(this.hearers.get(name) ?? []), { from, handle }]);
  }

  registerActionHandlers(...tables: MessageHandlers[]): void {
    for (const [name, entry] of tables.flatMap(table => Object.entries(table) as [string, ActionHandler | Hearer][]))
      if (typeof entry === 'function') this.registerActionHandler(name, entry);
      else this.registerActionHandler(name, entry.handle, entry.from);
  }

  unregisterActionHandler(name: string): void {
    this.hearers.delete(name);
  }

  sendMessage(message: unknown): void {
    window.postMessage(message, '*');
  }

  /** The next `getInstance` starts afresh. */
  dispose(): void {
    window.removeEventListener('message', this.dispatch);
    if (EventManager.instance === this) EventManager.instance = undefined;
  }

  private readonly dispatch = async (event: MessageEvent): Promise<void> => {
    const sender = classifySender(event);
    if (!sender) return;
    const key = this.getKey(event.data);
    const hearers = this.hearers.get(key)?.filter(({ from }) => from.includes(sender)) ?? [];
    if (!hearers.length) {
      logger.warn('=> message event', `No handler found for action: ${key}`);
      return;
    }
    logger.debug('=> message event', key, event.data);
    const port = event.ports[0];
    try {
      const result = await runAll(hearers, event.data, event, sender);
      port?.postMessage(result);
    } catch (error) {
      logger.error('=> Error in wrapper', error, location.pathname);
      if (!port) throw error;
      // The bridge takes an error for a failure, which reaches the asker as one.
      port.postMessage(error instanceof Error ? error : new Error(String(error)));
    }
  };
}
