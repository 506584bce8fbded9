import { EventEmitter } from 'node:events';
import type { Readable, Writable } from 'node:stream';
import { PendingRequests } from '@/protocol/correlation';

// The browser's protocol is a large world of its own; the few answers that we read are typed where they are read.
// eslint-disable-next-line @typescript-eslint/no-explicit-any
type Anything = any;

interface Incoming {
  id?: number;
  method?: string;
  params?: Anything;
  result?: Anything;
  error?: { message: string };
  sessionId?: string;
}

/** A thin client of the browser's debugging protocol over a pipe: JSON texts, each ended by a zero byte. */
export class BrowserConnection {
  private readonly requests = new PendingRequests<Anything>();
  private readonly events = new EventEmitter();
  private lastId = 0;
  private closed = false;

  constructor(
    private readonly output: Writable,
    input: Readable,
  ) {
    let parts: Buffer[] = [];
    input.on('data', (chunk: Buffer) => {
      let start = 0;
      for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, start)) {
        const text = Buffer.concat([...parts, chunk.subarray(start, end)]).toString();
        parts = [];
        start = end + 1;
        // A failing listener must not cost the messages behind it.
        try {
          this.receive(JSON.parse(text) as Incoming);
        } catch (error) {
          console.error('=> browser message error', error);
        }
      }
      if (start < chunk.length) parts.push(chunk.subarray(start));
    });
    const close = () => this.close();
    input.on('close', close).on('error', close);
    output.on('error', close);
  }

  send<T = Anything>(method: string, params: object = {}, sessionId?: string): Promise<T> {
    if (this.closed) return Promise.reject(new Error('The browser has ended.'));
    const id = ++this.lastId;
    const { reply } = this.requests.add({ id: String(id) });
    this.output.write(`${JSON.stringify({ id, method, params, sessionId })}\0`);
    return reply as Promise<T>;
  }

  /** Gives the function that ends it. */
  on(method: string, listener: (params: Anything, sessionId?: string) => void): () => void {
    this.events.on(method, listener);
    return () => this.events.off(method, listener);
  }

  close(): void {
    this.closed = true;
    this.requests.rejectAll(new Error('The browser has ended.'));
  }

  private receive({ id, method, params, result, error, sessionId }: Incoming) {
    if (method) this.events.emit(method, params, sessionId);
    else if (error) this.requests.reject(String(id), new Error(error.message));
    else this.requests.resolve(String(id), result);
  }
}
