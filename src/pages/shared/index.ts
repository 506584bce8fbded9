/**
 * What every page stands on: the bridge, messages between views, settings, files, jobs, workers and online services.
 *
 * On their own lie `console-redirect`, which a page's entry loads first, `services/client`, which sets up the page's
 * account client when it is loaded, and `components`.
 */
export * from '@/protocol/canvas-defaults';
export * from '@/protocol/processing';
export * from '@/protocol/settings';
export * from '@/protocol/units';
export * from '@/protocol/view-events';
export * from './analytics';
export * from './async';
export * from './bridge';
export * from './check-ext-update';
export * from './check-login';
export * from './check-update';
export * from './common-view-manager';
export * from './count-by';
export * from './database-names';
export * from './design-requests';
export * from './discovery';
export * from './dom';
export * from './editor-enums';
export { EventManager, registerMessageFrame, type ActionHandler, type MessageSender } from './event-manager';
export * from './files';
export * from './format-time';
export * from './guide';
export * from './layers';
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
export * from './url';
export * from './usb-driver';
export { useNetwork } from './use-network';
export { useUsbDetect } from './use-usb-detect';
export * from './uuid';
export * from './versions';
export { postMessageToMain } from './view-messages';
export * from './workers';
