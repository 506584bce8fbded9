import type EventEmitter from 'eventemitter3';

interface Message {
  eventName: string;
  data?: unknown;
  source?: unknown;
}

/** Posts messages to the canvas, which answers before the post returns. */
export class PluginMessenger {
  constructor(
    readonly emitter: EventEmitter,
    /** Event on which the messages go out. */
    readonly receiver: string,
    /** Event on which the answers come back. */
    readonly sender?: string,
  ) {}

  post<T = unknown>(message: Message, { needReply = false } = {}): T | undefined {
    let result: T | undefined;
    const listener = (reply: { eventName: string; result: T }) => {
      if (reply?.eventName === message.eventName) result = reply.result;
    };
    const listens = needReply && this.sender;
    if (listens) this.emitter.on(this.sender, listener);
    try {
      this.emitter.emit(this.receiver, message);
    } finally {
      if (listens) this.emitter.off(this.sender, listener);
    }
    return result;
  }
}
