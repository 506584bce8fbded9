import { IPC_SERVER, IPC_SERVER_SYNC } from '@/protocol/channels';
import type { HostChannel, HostChannels, HostRequests, HostSyncRequests } from '@/protocol/host-channels';
import type { AnswerOf, DataOf, HostMessageName } from '@/protocol/view-messages';

/** Which page asks. `send` answers that page alone, on a channel of its choice. */
export interface RequestContext {
  viewId: string;
  viewName: string;
  send(channel: string, ...args: unknown[]): void;
  /** Runs when the asking page is gone: closed, crashed or loaded anew. */
  onGone(listener: () => void): void;
}

type RequestHandler = (context: RequestContext, ...args: any[]) => unknown;

/** Answers now or later what the list promises; where it promises nothing, the answer is dropped. */
type Handler<Ask extends (...args: any[]) => unknown> = (
  context: RequestContext,
  ...args: Parameters<Ask>
) => [ReturnType<Ask>] extends [void] ? unknown : ReturnType<Ask> | Promise<ReturnType<Ask>>;

export type RequestHandlers = { [Type in keyof HostRequests]?: Handler<HostRequests[Type]> };
export type SyncRequestHandlers = { [Type in keyof HostSyncRequests]?: Handler<HostSyncRequests[Type]> };
/** Messages of views to the host itself. */
export type MessageHandlers = {
  [Name in HostMessageName]?: Handler<(data: DataOf<Name>) => AnswerOf<Name>>;
};
/** Answers to what is asked on a channel of its own. */
export type ChannelHandlers = MessageHandlers & { [Name in HostChannel]?: Handler<HostChannels[Name]> };

interface HostRequest {
  type: string;
  payload?: unknown;
}

/** The host's single entry for requests from pages. */
export class RequestServer {
  private readonly handlers = new Map<string, RequestHandler>();
  private readonly syncHandlers = new Map<string, RequestHandler>();
  private readonly channels = new Map<string, RequestHandler>();
  private readonly syncChannels = new Map<string, RequestHandler>();
  private readonly listeners = new Map<string, Set<RequestHandler>>();

  constructor() {
    this.injectIPCHandler({
      [IPC_SERVER]: (context, { type, payload }: HostRequest) => {
        const handler = this.handlers.get(type);
        if (handler) return handler(context, payload);
        console.warn(`IPCServer: No handler for type: ${type}`);
      },
    });
    this.injectSyncIPCHandler({
      // Pages don't expect these calls to fail.
      [IPC_SERVER_SYNC]: async (context, { type, payload }: HostRequest) => {
        const handler = this.syncHandlers.get(type);
        if (!handler) return console.warn(`SyncIPCServer: No handler for type: ${type}`);
        try {
          return await handler(context, payload);
        } catch (error) {
          console.error(`=> ${type} error`, error);
        }
      },
    });
  }

  registerHandler<Type extends keyof HostRequests>(type: Type, handler: Handler<HostRequests[Type]>): void {
    this.handlers.set(type, handler);
  }

  registerHandlers(table: RequestHandlers): void {
    for (const [type, handler] of Object.entries(table)) this.handlers.set(type, handler);
  }

  registerSyncHandler<Type extends keyof HostSyncRequests>(type: Type, handler: Handler<HostSyncRequests[Type]>): void {
    this.syncHandlers.set(type, handler);
  }

  registerSyncHandlers(table: SyncRequestHandlers): void {
    for (const [type, handler] of Object.entries(table)) this.syncHandlers.set(type, handler);
  }

  /** Channels of their own, answered with the handler's awaited result. */
  injectIPCHandler(table: ChannelHandlers): void {
    for (const [channel, handler] of Object.entries(table)) this.channels.set(channel, handler);
  }

  /** Channels that answer at once while the page waits. */
  injectSyncIPCHandler(table: ChannelHandlers): void {
    for (const [channel, handler] of Object.entries(table)) this.syncChannels.set(channel, handler);
  }

  /** Hears messages that expect no answer. Gives the function that ends it. */
  on<Name extends HostChannel>(channel: Name, listener: Handler<HostChannels[Name]>): () => void {
    const known = this.listeners.get(channel) ?? new Set();
    this.listeners.set(channel, known.add(listener));
    return () => known.delete(listener);
  }

  dispose(): void {
    this.handlers.clear();
    this.syncHandlers.clear();
  }

  async handle(context: RequestContext, channel: string, args: unknown[]): Promise<unknown> {
    const handler = this.channels.get(channel) ?? this.syncChannels.get(channel);
    if (handler) return handler(context, ...args);
    if (!this.listeners.get(channel)?.size) throw new Error(`No handler registered for "${channel}".`);
    await this.handleMessage(context, channel, args);
  }

  /** A promise is awaited all the same: only the page stands still, not the host. */
  async handleSync(context: RequestContext, channel: string, args: unknown[]): Promise<unknown> {
    const handler = this.syncChannels.get(channel);
    if (handler) return handler(context, ...args);
    console.warn(`No synchronous handler for "${channel}".`);
  }

  /**
   * A message that nobody listens to goes to the request handler of that name; its answer is dropped. Whoever takes long
   * over it keeps no other listener waiting.
   */
  async handleMessage(context: RequestContext, channel: string, args: unknown[]): Promise<void> {
    const listeners = this.listeners.get(channel);
    const handlers = listeners?.size ? [...listeners] : [this.channels.get(channel) ?? this.syncChannels.get(channel)];
    const tell = async (handler?: RequestHandler) => {
      try {
        await handler?.(context, ...args);
      } catch (error) {
        console.error(`=> ${channel} error`, error);
      }
    };
    await Promise.all(handlers.map(tell));
  }
}
