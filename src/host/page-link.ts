/*
 * Carries messages between the host and one page over a WebSocket. `receive` sorts what arrives by
 * its first element: requests go to the request server with this link as their context, replies
 * and failures to the two callbacks, storage changes to the function given for them. Everything
 * outgoing passes through `transmit`, which drops it once the connection is gone. A link without a
 * socket is just a context for requests and sends nothing.
 */
import type { WebSocket } from 'ws';
import type { HostMessage, PageMessage, StorageChange } from '@/protocol/shell';
import { decode, encode } from '@/protocol/shell-codec';
import { HeldAnswer, offerAnswer } from './held-answer';
import type { ServedView } from './page-server';
import type { RequestContext, RequestServer } from './request-server';

const asError = (reason: unknown) => (reason instanceof Error ? reason : new Error(String(reason)));

/** The connection to one page of a view. Each request that comes over it is bound to that view. */
export class PageLink implements RequestContext {
  onReply: (id: string, value: unknown) => void = () => {};
  onFailure: (id: string, error: Error) => void = () => {};

  private readonly goneListeners = new Set<() => void>();
  private gone = false;

  constructor(
    readonly view: ServedView,
    private readonly socket?: WebSocket,
    private readonly ipc?: RequestServer,
    private readonly storageChanged?: (change: StorageChange) => void,
  ) {
    socket?.on('message', data => this.receive(decode(data as Buffer) as PageMessage));
    socket?.on('error', error => console.warn(`=> connection of "${view.name}"`, error.message));
    socket?.on('close', () => {
      // Set before the listeners run: what they still send is dropped, and a listener that is
      // added meanwhile runs at once instead of waiting in a set about to be cleared.
      this.gone = true;
      for (const listener of this.goneListeners) listener();
      this.goneListeners.clear();
    });
  }

  get viewId(): string {
    return this.view.id;
  }

  get viewName(): string {
    return this.view.name;
  }

  send(channel: string, ...args: unknown[]): void {
    this.transmit(['message', channel, args]);
  }

  /** The page's answer comes to `onReply`. */
  ask(replyId: string, channel: string, ...args: unknown[]): void {
    // The id as fourth element is what sets a question apart from `send`. The page gives it back
    // with its reply, or with the error that goes to `onFailure`.
    this.transmit(['message', channel, args, replyId]);
  }

  /**
   * Also right for a link that has closed already: the listener then runs at once, before this
   * returns.
   */
  onGone(listener: () => void): void {
    if (this.gone) listener();
    else this.goneListeners.add(listener);
  }

  close(): void {
    this.socket?.terminate();
  }

  transmit(message: HostMessage): void {
    if (!this.gone) this.socket?.send(encode(message));
  }

  private receive(message: PageMessage) {
    switch (message[0]) {
      case 'invoke':
        void this.answer(message[1], message[2], message[3]);
        break;
      case 'post':
        void this.ipc?.handleMessage(this, message[1], message[2]);
        break;
      case 'reply':
        this.onReply(message[1], message[2]);
        break;
      case 'failure':
        this.onFailure(message[1], message[2]);
        break;
      case 'storage':
        this.storageChanged?.(message[1]);
    }
  }

  /**
   * Each answer carries the id of its request: `['invoke', '7', channel, args]` leads to
   * `['result', '7', value]`, or to `['error', '7', error]` if the handler throws. For a
   * `HeldAnswer` only what `offerAnswer` returns goes over the socket, not the answer itself.
   */
  private async answer(id: string, channel: string, args: unknown[]) {
    try {
      const answer = await this.ipc?.handle(this, channel, args);
      this.transmit(answer instanceof HeldAnswer ? ['held', id, offerAnswer(answer, this)] : ['result', id, answer]);
    } catch (error) {
      this.transmit(['error', id, asError(error)]);
    }
  }
}
