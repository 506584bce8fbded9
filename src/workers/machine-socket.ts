/** A command of a machine. "get" waits for the line that begins with its name. */
export interface MachineSocketCommand {
  /**
   * Also the key to the answer: a "get" takes the first message that begins with this text.
   */
  cmd: string;
  /**
   * Sent after the command, with a space between, only when it is a text and not empty.
   */
  args?: unknown;
  type?: string;
  /**
   * Milliseconds to wait for the answer of a "get"; COMMAND_LIMIT when left out.
   */
  timeout?: number;
}

export type MachineSocketMessage =
  | { type: 'open' | 'heartbeat'; data: true }
  | { type: 'message'; data: string }
  | { type: 'error'; data: { url: string } }
  | { type: 'close'; data: { reason: string; code: number } };

const HEARTBEAT = 1000;
const COMMAND_LIMIT = 5000;
/** Before the text of a byte message stands something that nobody reads. */
const HEADER = 10;

/**
 * Six random bytes as hex pairs, such as "0a:ff:..."; the padding keeps the length at 17
 * characters.
 */
const heartbeatId = () =>
  Array.from(crypto.getRandomValues(new Uint8Array(6)), byte => byte.toString(16).padStart(2, '0')).join(':');

const decode = (data: unknown): string => {
  if (typeof data === 'string') return data;
  // A message of 10 bytes or fewer leaves nothing after the header and decodes to an empty text,
  // which the listener drops.
  const bytes = new Uint8Array(data as ArrayBuffer).subarray(HEADER);
  try {
    // Without `fatal`, bad bytes would silently become replacement characters and the fallback
    // would never run.
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes);
  } catch {
    return new TextDecoder('latin1').decode(bytes);
  }
};

/** Holds a page's own socket to a machine, beside the page's thread. */
export class MachineSocket {
  private socket: WebSocket | undefined;
  /**
   * One entry for each "get" still waiting; it leaves the set on its answer or its timeout.
   */
  private readonly hearers = new Set<(message: string) => void>();

  constructor(private readonly tell: (message: MachineSocketMessage) => void) {}

  /** Resolves when the socket is open. */
  createSocket({ url }: { url: string }): Promise<void> {
    const socket = new WebSocket(url);
    const id = heartbeatId();
    let heartbeat: ReturnType<typeof setInterval> | undefined;
    // Must come before the new socket is stored, since it closes and forgets whatever
    // `this.socket` holds.
    this.closeSocket();
    this.socket = socket;
    socket.binaryType = 'arraybuffer';
    socket.addEventListener('message', ({ data }) => {
      const message = decode(data);
      if (message === '') return;
      this.tell({ type: 'message', data: message });
      // A copy, since hearers remove themselves from the set as they are answered.
      for (const hear of [...this.hearers]) hear(message);
    });
    socket.addEventListener('error', () => this.tell({ type: 'error', data: { url } }));
    return new Promise((resolve, reject) => {
      socket.addEventListener('open', () => {
        resolve();
        this.tell({ type: 'open', data: true });
        heartbeat = setInterval(() => {
          socket.send(id);
          this.tell({ type: 'heartbeat', data: true });
        }, HEARTBEAT);
      });
      socket.addEventListener('close', ({ reason, code }) => {
        clearInterval(heartbeat);
        // The close of a replaced socket arrives after its successor is stored, and must not drop
        // that one.
        if (this.socket === socket) this.socket = undefined;
        this.tell({ type: 'close', data: { reason, code } });
        // Has an effect only when the socket never opened; after `resolve` a rejection is ignored.
        // An error needs no handling of its own, as a close follows it.
        reject(new Error(`The machine can't be reached. ${reason}`));
      });
    });
  }

  /** An empty text when there is no answer in time; whatever is no question is answered with itself. */
  async execCmd(command: MachineSocketCommand): Promise<unknown> {
    const { cmd, args, type, timeout = COMMAND_LIMIT } = command;
    const { socket } = this;
    // Commands are not queued: without an open socket the answer is empty at once, whatever the
    // type.
    if (socket?.readyState !== WebSocket.OPEN) return '';
    const line = typeof args === 'string' && args ? `${cmd} ${args}` : cmd;
    // Starts listening before the line is sent, so that no answer can slip by.
    const answer = type === 'get' ? this.answerTo(cmd, timeout) : command;
    socket.send(`${line}\n`);
    return answer;
  }

  closeSocket(): void {
    // Browsers accept only 1000 or 3000 to 4999 as codes here. The "close" message is still told
    // later, from the socket's own listener.
    this.socket?.close(3001, 'active disconnect');
    this.socket = undefined;
  }

  private answerTo(cmd: string, timeout: number): Promise<string> {
    return new Promise(resolve => {
      // Shared by answer and timeout: whichever comes first stops the timer and removes the
      // hearer, so neither outlives the promise.
      const end = (answer: string) => {
        clearTimeout(timer);
        this.hearers.delete(hear);
        resolve(answer);
      };
      // For the command "M5" the message "M5 12" gives "12". Messages that begin otherwise are
      // passed over and the wait goes on.
      const hear = (message: string) => message.startsWith(cmd) && end(message.slice(cmd.length).trim());
      const timer = setTimeout(() => end(''), timeout);
      this.hearers.add(hear);
    });
  }
}
