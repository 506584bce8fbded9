/*
 * Connects the message client to the rest of the application. `tellOthers` subscribes once to the
 * client's events and passes them on as view messages, analytics or log entries, while
 * `btnClickCb` carries the action of a message to the views. Sending isn't awaited, so callers
 * don't learn whether a view has reacted.
 */
import { gtmAppearCentralPop, gtmReadAll } from '@/platform/analytics/application-events';
import { getBridge } from '@/platform/get-bridge';
import { logger } from '@/platform/logger';
import { postMessageToAllView, postMessageToMain } from '@/platform/view-messages';
import type { MessageAction } from '@/protocol/message-record';
import { COMMON_VIEW_EVENT } from '@/protocol/view-events';
import type { MessageClient } from './client/message-client';

const DESIGNS = { pageKey: 'embedPage', title: 'v2_3.qarro_sketchwell' };

function openLink(url: string, target: string): void {
  if (target === 'home') {
    // The home tab is brought forward first, then told which page to embed.
    void postMessageToAllView({ action: 'activeHomeTab' });
    void postMessageToAllView({ action: 'openHomeEmbedPage', payload: { url } });
  } else if (target === 'projects') {
    // Encodes the address, so an "&" inside it doesn't split it into further parameters.
    const query = new URLSearchParams({ u: url, t: DESIGNS.title }).toString();
    void postMessageToMain(COMMON_VIEW_EVENT.PrepareAddEmbedTab, { ...DESIGNS, query });
  } else window.open(url, '_blank');
}

/** A message names what shall happen; the view that knows the name does it. */
export function btnClickCb(uuid: string, action?: MessageAction): void {
  if (!action?.name) return;
  // The round trip through JSON leaves plain data, without reactive proxies or functions, that can
  // be sent between views. Undefined must skip it, because `JSON.stringify` gives undefined for it
  // and `JSON.parse` would throw.
  const payload: unknown = action.payload === undefined ? undefined : JSON.parse(JSON.stringify(action.payload));
  void getBridge()?.postMessageToAllView({ action: action.name, uuid, payload } as never);
}

/** Passes on what the rest of the application wants to know of the client. */
export function tellOthers(client: MessageClient): void {
  client.on('unreadCount', count => void postMessageToAllView({ action: 'updateUnreadCount', count }));
  client.on('mqttMessage', payload => void postMessageToAllView({ action: 'MqttMessage', payload }));
  client.on('openLink', openLink);
  client.on('gtmReadAll', counts => gtmReadAll({ ...counts }));
  client.on('gtmXMessageModalCount', counts => gtmAppearCentralPop({ ...counts }));
  client.on('logger', entry => logger.info('=> messageClientLogger', ...entry));
}
