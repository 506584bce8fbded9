interface Request {
  type: string;
  reqId?: string;
}

/** What it gives is the reply's data, what it throws the reply's error. */
// Each handler states the request of its own type.
// eslint-disable-next-line @typescript-eslint/no-explicit-any
export type ChildHandler = (request: any) => unknown;

/** An error loses all but its words on the way to another process; whoever tells the user why needs its `code`. */
const describe = (error: unknown): { message: string } => {
  if (!(error instanceof Error)) return { message: String(error) };
  const { message } = error;
  try {
    return structuredClone({ ...error, message });
  } catch {
    // It holds something that can't travel.
    return { message };
  }
};

/** The other end of `ProcessBasic`: answers the host's requests in a process of its own, and goes with the host. */
export class ChildProcess {
  constructor(handlers?: Record<string, ChildHandler>, end: () => void = () => process.exit()) {
    // A machine's odd answer must not take the connection along.
    process.on('uncaughtException', error => console.error('=> process error', error));
    process.on('disconnect', end);
    if (handlers) this.setup(handlers);
  }

  setup(handlers: Record<string, ChildHandler>): void {
    process.on('message', (request: Request) => void this.answer(handlers, request));
  }

  /** A message that nobody has asked for; it has no `reqId`. */
  send(message: object): void {
    if (process.connected) process.send?.(message);
  }

  private async answer(handlers: Record<string, ChildHandler>, request: Request): Promise<void> {
    const { type, reqId } = request;
    if (!Object.hasOwn(handlers, type)) return;
    try {
      const data = await handlers[type](request);
      if (reqId !== undefined) this.send({ type, reqId, data });
    } catch (error) {
      console.error('=> process handler error', type, error);
      if (reqId !== undefined) this.send({ type, reqId, error: describe(error) });
    }
  }
}
