import type { ActionHandler, MessageSender } from '@/platform';
import { accountMessages } from './account-messages';
import { devicePlaceholders } from './device-messages';
import { projectMessages } from './project-messages';
import { viewMessages } from './view-messages';

export interface ViewMessage {
  /** Who may send it; only the application itself when absent. */
  from?: readonly MessageSender[];
  handle: ActionHandler;
}
export type MessageTable = Record<string, ViewMessage | ActionHandler>;

const tables: MessageTable[] = [devicePlaceholders, accountMessages, viewMessages, projectMessages];

/** Areas with messages of their own add them before the page starts; they take the place of earlier ones. */
export function addProjectMessages(table: MessageTable): void {
  tables.push(table);
}

function guard(entry: ViewMessage | ActionHandler): ActionHandler {
  const { from = ['view'], handle } = typeof entry === 'function' ? { handle: entry } : (entry as ViewMessage);
  return (data, event, sender) => (from.includes(sender) ? handle(data, event, sender) : undefined);
}

/** What the project view does when the host, another view or an embedded page sends it a message. */
export const projectMessageHandler = (): Record<string, ActionHandler> =>
  Object.fromEntries(tables.flatMap(table => Object.entries(table)).map(([name, entry]) => [name, guard(entry)]));
