import { ASKED_MESSAGES, TOLD_MESSAGES } from '@/protocol/view-messages';
import type {
  AnswerOf,
  AskedData,
  AskedMessageName,
  DataOf,
  OpenMessageName,
  ViewMessageName,
} from '@/protocol/view-messages';
import { getBridge } from './get-bridge';
import { logger } from './logger';

const receivers = new Map(
  Object.entries(ASKED_MESSAGES).flatMap(([receiver, messages]) => Object.keys(messages).map(name => [name, receiver])),
);

/** "RECEIVER:name", by which the bridge finds the receiver. */
export function routeViewEvent(eventName: string): string {
  // Extensions also send what all views hear to a single project.
  const isForAll = Object.hasOwn(TOLD_MESSAGES.EVERY_VIEW, eventName);
  return `${receivers.get(eventName) ?? (isForAll ? 'PROJECT_VIEW' : '')}:${eventName}`;
}

/** The form that extensions get: neither name nor data are checked. */
function postAnyMessage<Result = any>(eventName: string, data?: unknown, timeout = 10000) {
  const target = routeViewEvent(eventName);
  const [eventPrefix] = target.split(':');
  logger.debug('=> post message to main', { eventPrefix, eventName, data }, globalThis.location?.pathname);
  const bridge = getBridge();
  return bridge ? bridge.postMessageToMain<Result>(target, data, timeout) : Promise.resolve(undefined);
}

type Arguments<Data> = undefined extends Data ? [data?: Data, timeout?: number] : [data: Data, timeout?: number];

/**
 * Asks the view, or the host, that `protocol/view-messages` names as the receiver, and gives its answer. Rejects when
 * the receiver's handler fails, is gone or is silent; a `timeout` of 0 waits without limit. Nothing without a bridge or
 * a receiver.
 */
export function postMessageToMain<Name extends AskedMessageName>(
  eventName: Name,
  ...[data, timeout]: Arguments<AskedData<Name>>
): Promise<AnswerOf<Name> | undefined> {
  return postAnyMessage<AnswerOf<Name>>(eventName, data, timeout);
}

/** A message to all views is known by its `eventName`; older ones by their `action` or `type`. */
type NamedBy<Name> = { action: Name } | { eventName: Name } | { type: Name };
type Broadcast =
  | { [Name in OpenMessageName]: NamedBy<Name> & DataOf<Name> }[OpenMessageName]
  /** The answer to a request to sign in, under the key that the asker made up. */
  | { eventName: `login-${string}`; data: unknown; status: string };

/** Posts the message, unchanged, to the window of every view, this one included. */
export function postMessageToAllView(message: Broadcast): Promise<void> | undefined {
  return getBridge()?.postMessageToAllView(message as never);
}

/** How a message reaches the window of its receiver. */
export type MessageOf<Name extends ViewMessageName> = Name extends OpenMessageName
  ? DataOf<Name>
  : { eventName: Name; data: DataOf<Name> };
/** A handler whose answer nobody reads may return what it likes. */
export type HandlerAnswer<Name extends ViewMessageName> = [AnswerOf<Name>] extends [void]
  ? unknown
  : AnswerOf<Name> | Promise<AnswerOf<Name>>;
