import { PendingRequests } from '@/protocol/correlation';
import type { ChannelAnswer, ChannelArguments, HostChannel } from '@/protocol/host-channels';
import { HOST_PATHS, type HostMessage, type PageMessage, type StorageChange } from '@/protocol/shell';
import { decode, encode } from '@/protocol/shell-codec';
import { config, isInnerPage } from './config';

/** What a listener gets first. A page answers a message that waits for a reply on `ports[0]`. */
export interface HostEvent {
  channel: string;
  ports: readonly MessagePort[];
}

// Arguments and answers are as free as those of a function call; typed wrappers stand above this.
// eslint-disable-next-line @typescript-eslint/no-explicit-any
type Anything = any;
export type HostListener = (event: HostEvent, ...args: Anything[]) => void;

const requests = new PendingRequests<Anything>();
const listeners = new Map<string, Set<HostListener>>();
type StorageListener = (change: StorageChange, isEarlier?: boolean) => void;
const storageListeners = new Set<StorageListener>();

const query = new URLSearchParams({ secret: config.secret, inner: isInnerPage ? '1' : '' });
const socket = new WebSocket(`ws://${location.host}${HOST_PATHS.socket}?${query}&storage=${config.storageVersion}`);
socket.binaryType = 'arraybuffer';

const waiting: Uint8Array<ArrayBuffer>[] = [];
socket.addEventListener('open', () => waiting.splice(0).forEach(message => socket.send(message)));
socket.addEventListener('close', () => requests.rejectAll(new Error('Loomwork’s host has ended.')));

export const send = (message: PageMessage): void => {
  const bytes = encode(message);
  if (socket.readyState === WebSocket.CONNECTING) waiting.push(bytes);
  else if (socket.readyState === WebSocket.OPEN) socket.send(bytes);
};

const deliver = (channel: string, args: unknown[], replyId?: string) => {
  const ports: MessagePort[] = [];
  if (replyId) {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = ({ data }) => {
      port1.close();
      send([data instanceof Error ? 'failure' : 'reply', replyId, data]);
    };
    ports.push(port2);
  }
  for (const listener of [...(listeners.get(channel) ?? [])]) {
    try {
      listener({ channel, ports }, ...args);
    } catch (error) {
      reportError(error);
    }
  }
};

/** What the host sends while the page still loads waits until the page's own scripts can hear it. */
let early: (() => void)[] | undefined = document.readyState === 'loading' ? [] : undefined;
document.addEventListener('DOMContentLoaded', () => {
  const calls = early ?? [];
  early = undefined;
  calls.forEach(call => call());
});

const fetchAnswer = async (name: string): Promise<unknown> => {
  const answer = await fetch(HOST_PATHS.answer + name);
  if (!answer.ok) throw new Error(`The host’s answer has gone (${answer.status}).`);
  const [, result] = decode(new Uint8Array(await answer.arrayBuffer())) as ['result', unknown];
  return result;
};

socket.addEventListener('message', ({ data }: MessageEvent<ArrayBuffer>) => {
  const message = decode(new Uint8Array(data)) as HostMessage;
  switch (message[0]) {
    case 'result':
      requests.resolve(message[1], message[2]);
      break;
    case 'error':
      requests.reject(message[1], message[2]);
      break;
    case 'held': {
      const [, id, name] = message;
      fetchAnswer(name).then(
        result => requests.resolve(id, result),
        (error: unknown) => requests.reject(id, error),
      );
      break;
    }
    case 'message': {
      const [, channel, args, replyId] = message;
      if (early) early.push(() => deliver(channel, args, replyId));
      else deliver(channel, args, replyId);
      break;
    }
    case 'ping':
      send(['reply', message[1], undefined]);
      break;
    case 'storage':
      storageListeners.forEach(listener => listener(message[1], message[2]));
  }
});

/** For messages, whose channels are known only when they are sent. */
export const invokeAny = <T = Anything>(channel: string, ...args: unknown[]): Promise<T> => {
  if (socket.readyState > WebSocket.OPEN) return Promise.reject(new Error('Loomwork’s host has ended.'));
  const { id, reply } = requests.add();
  try {
    send(['invoke', id, channel, args]);
  } catch (error) {
    requests.reject(id, error);
  }
  return reply;
};

/** Asks the host; settles with its answer or its failure. */
export const invoke = <Name extends HostChannel>(
  channel: Name,
  ...args: ChannelArguments<Name>
): Promise<ChannelAnswer<Name>> => invokeAny(channel, ...args);

/** Tells the host something without waiting. */
export const post = <Name extends HostChannel>(channel: Name, ...args: ChannelArguments<Name>): void =>
  send(['post', channel, args]);

/** Asks the host and blocks the page until it answers, about 3 ms: never in a loop. */
export const sendSync = <Name extends HostChannel>(
  channel: Name,
  ...args: ChannelArguments<Name>
): ChannelAnswer<Name> => {
  const request = new XMLHttpRequest();
  request.open('POST', `${HOST_PATHS.sync}?${query}`, false);
  request.overrideMimeType('text/plain; charset=x-user-defined');
  request.send(encode([channel, args]));
  if (request.status !== 200) throw new Error(`The host refused "${channel}" (${request.status}).`);
  const text = request.responseText;
  const bytes = new Uint8Array(text.length);
  for (let index = 0; index < text.length; index++) bytes[index] = text.charCodeAt(index);
  const [kind, value] = decode(bytes) as ['result' | 'error', unknown];
  if (kind === 'error') throw value;
  return value as ChannelAnswer<Name>;
};

/** Has the host write a picture's data address into a file, as JSON. The picture doesn't pass through the page. */
export const sendPicture = async (path: string, picture: Blob): Promise<void> => {
  const { ok, status } = await fetch(`${HOST_PATHS.picture}?${query}&path=${encodeURIComponent(path)}`, {
    method: 'POST',
    body: picture,
  });
  if (!ok) throw new Error(`The host couldn't write the picture (${status}).`);
};

/** Hears what the host sends on a channel. */
export const on = (channel: string, listener: HostListener): void => {
  const known = listeners.get(channel);
  if (known) known.add(listener);
  else listeners.set(channel, new Set([listener]));
};

export const off = (channel: string, listener: HostListener): void => {
  listeners.get(channel)?.delete(listener);
};

export const onStorageChange = (listener: StorageListener): void => {
  storageListeners.add(listener);
};
