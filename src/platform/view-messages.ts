import {
  ALL_PROJECT_VIEW_EVENT,
  COMMON_VIEW_EVENT,
  EMBED_PAGE_EVENT,
  HOME_VIEW_EVENT,
  MAIN_PROCESS_EVENT,
  MESSAGE_VIEW_EVENT,
  PROJECT_VIEW_EVENT,
} from '@/protocol/view-events';
import { getBridge } from './get-bridge';
import { logger } from './logger';

/** In the order in which a name is looked up: the last table that holds it wins. */
const TARGETS: [string, Record<string, string>][] = [
  ['COMMON_VIEW', COMMON_VIEW_EVENT],
  ['HOME_VIEW', HOME_VIEW_EVENT],
  ['PROJECT_VIEW', PROJECT_VIEW_EVENT],
  ['ALL_PROJECT_VIEW', ALL_PROJECT_VIEW_EVENT],
  ['EMBED_PAGE', EMBED_PAGE_EVENT],
  ['MAIN_PROCESS', MAIN_PROCESS_EVENT],
  ['MESSAGE_VIEW', MESSAGE_VIEW_EVENT],
];

/** "PREFIX:name", by which the bridge finds the receiver. */
export function routeViewEvent(eventName: string): string {
  const byName = TARGETS.findLast(([, names]) => Object.hasOwn(names, eventName));
  // Four members are spelled differently from their value; the first table with such a value handles it.
  const target = byName ?? TARGETS.find(([, names]) => Object.values(names).includes(eventName));
  return `${target?.[0] ?? ''}:${eventName}`;
}

/**
 * Sends an event to the view, or to the host, whose table of names holds it, and gives the answer.
 * Project views are found by `data.projectId`. A `timeout` of 0 waits without limit.
 */
export function postMessageToMain<Result = any>(
  eventName: string,
  data?: unknown,
  timeout = 10000,
): Promise<Result | undefined> {
  const target = routeViewEvent(eventName);
  const [eventPrefix] = target.split(':');
  logger.debug('=> post message to main', { eventPrefix, eventName, data }, globalThis.location?.pathname);
  const bridge = getBridge();
  return bridge ? bridge.postMessageToMain<Result>(target, data, timeout) : Promise.resolve(undefined);
}
