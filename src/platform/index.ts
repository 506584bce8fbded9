/**
 * What every page stands on: the bridge, messages between views, settings, files, jobs and online services.
 *
 * On their own lie `console-redirect`, which a page's entry loads first, and `services/client`, which sets up the page's
 * account client when it is loaded.
 */
export * from '@/protocol/canvas-defaults';
export * from '@/protocol/processing';
export * from '@/protocol/settings';
export * from '@/protocol/units';
export * from '@/protocol/view-events';
export * from './analytics';
export * from './async';
export * from './bridge';
export * from './check-login';
export * from './check-update';
export * from './common-view-manager';
export * from './design-requests';
export * from './dom';
export {
  EventManager,
  registerMessageFrame,
  type ActionHandler,
  type MessageHandler,
  type MessageHandlers,
  type MessageSender,
  type MessageTable,
} from './event-manager';
export * from './files';
export * from './format-time';
export * from './guide';
export { logger } from './logger';
export * from './materials';
export * from './message-store';
export { ModalObserver, type ModalObserverOptions } from './modal-observer';
export * from './open-projects';
export * from './recent-projects';
export { ResourceUpdater } from './resource-updater';
export { commonResource } from './resources';
export * from './services';
export * from './settings';
export { showMessageWithLink } from './show-message-with-link';
export * from './tasks';
export * from './transform-material-data';
export * from './url';
export { useNetwork } from './use-network';
export * from './uuid';
export * from './versions';
export { postAnyMessage, postMessageToAllView, postMessageToMain } from './view-messages';
