import { MESSAGE_FROM_MAIN, SHELL_CHANNELS, type ViewMessage } from '@/protocol/channels';
import type { HostChannel } from '@/protocol/host-channels';
import type { HxApi } from './types';
import { invoke, invokeAny, on, type HostEvent } from './transport';

const MESSAGE_TO_ALL = 'MessageToAllView';

/** Which host channel passes a message on to which view. */
const CHANNELS: Record<string, HostChannel> = {
  COMMON_VIEW: 'SentToCommonView',
  HOME_VIEW: 'SentToHomeView',
  PROJECT_VIEW: 'SentToProjectView',
  EMBED_PAGE: 'SentToEmbedPage',
  MESSAGE_VIEW: 'SentToMessageView',
  ALL_PROJECT_VIEW: 'SentToAllProjectView',
};

export const postMessageToMain: HxApi['postMessageToMain'] = (target, data, timeout = 10_000) => {
  const colon = target.indexOf(':');
  const [prefix, eventName] = colon < 0 ? [target, ''] : [target.slice(0, colon), target.slice(colon + 1)];
  const channel = Object.hasOwn(CHANNELS, prefix) ? CHANNELS[prefix] : undefined;
  return channel ? invokeAny(channel, eventName, data, timeout) : invokeAny(eventName, data);
};

export const postMessageToAllView = (message: ViewMessage): Promise<void> => invoke(MESSAGE_TO_ALL, message);

const print = (_: HostEvent, ...args: unknown[]) => console.info(...args);

/** Hands what the host sends to the page's own scripts, as a message of its window. */
export const relayHostMessages = (): void => {
  const relay = ({ ports }: HostEvent, message: ViewMessage) => window.postMessage(message, '*', [...ports]);
  on(MESSAGE_FROM_MAIN, relay);
  on(MESSAGE_TO_ALL, relay);
  on('CONSOLE_LOG', print);
  on('CONSOLE_ERROR', print);
};

let currentFile = '';
let openHandler: ((path: string) => void) | undefined;

on(SHELL_CHANNELS.OPEN_FILE, (_, path: string) => {
  currentFile = path;
  openHandler?.(path);
});

export const openFile: HxApi['openFile'] = {
  getFile: () => currentFile,
  setOpenFileHandle: handler => {
    openHandler = handler;
  },
  getOpenUrl: () => '',
};
