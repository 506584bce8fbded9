import {
  type ActionHandler,
  type MessageHandlers,
  type MessageSender,
  type MessageTable,
} from '@/platform/event-manager';
import { logger } from '@/platform/logger';
import { features } from '@/project/feature';
import { accountMessages } from './account-messages';
import { devicePlaceholders } from './device-messages';
import { projectMessages } from './project-messages';
import { viewMessages } from './view-messages';

const ownTables: MessageTable[] = [devicePlaceholders, accountMessages, viewMessages, projectMessages];

type Entry = ActionHandler | { from?: readonly MessageSender[]; handle: ActionHandler };

function guard(entry: Entry): ActionHandler {
  const { from = ['view'], handle } = typeof entry === 'function' ? { from: undefined, handle: entry } : entry;
  return (data, event, sender) => (from.includes(sender) ? handle(data, event, sender) : undefined);
}

/** All run, also when one fails; the answer is the last one's. */
const inTurn =
  (handlers: ActionHandler[]): ActionHandler =>
  async (...message) => {
    const answers = await Promise.allSettled(handlers.map(async handle => handle(...message)));
    const last = answers.at(-1)!;
    if (last.status === 'rejected') throw last.reason;
    for (const answer of answers) if (answer.status === 'rejected') logger.error('=> project message', answer.reason);
    return last.value;
  };

/** What the project view does when the host, another view or an embedded page sends it a message. */
export function projectMessageHandler(): MessageHandlers {
  const handlers = new Map<string, ActionHandler[]>();
  for (const table of [...ownTables, ...features.messages])
    for (const [name, entry] of Object.entries(table))
      handlers.set(name, [...(handlers.get(name) ?? []), guard(entry as Entry)]);
  return Object.fromEntries([...handlers].map(([name, list]) => [name, list.length === 1 ? list[0] : inTurn(list)]));
}
