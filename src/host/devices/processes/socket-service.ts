import type { Socket } from 'node:net';
import WebSocket from 'ws';

const OPEN_LIMIT = 3000;
const HEADER = 10;
/** How often it looks at the clock, and what tells that the computer has slept meanwhile. */
const [LOOK, ASLEEP] = [250, 30_000];
/** Of every close that we begin. */
export const OWN_CLOSE = 3001;

class SocketTimeoutError extends Error {
  override readonly name = 'SocketTimeoutError';
}

/** A machine's socket that notices when the machine falls silent. */
export class SocketService {
  socket!: WebSocket;
  /** What we closed it with; a socket that is torn down doesn't know. */
  closedWith: { code: number; reason: string } | undefined;
  private line?: Socket;
  /** It was asked whether it is there, and hasn't answered yet. */
  private isInDoubt = false;
  private stopPingPong = () => {};

  /** `prepare` gets the socket before anything can arrive. */
  async open(url: string, prepare?: (socket: WebSocket) => void): Promise<WebSocket> {
    const socket = new WebSocket(url, { maxPayload: 64 << 20 });
    this.socket = socket;
    socket.once('upgrade', ({ socket: line }) => (this.line = line));
    prepare?.(socket);
    await new Promise<void>((resolve, reject) => {
      const timer = setTimeout(() => {
        reject(new SocketTimeoutError('Socket connect timeout.'));
        socket.terminate();
      }, OPEN_LIMIT);
      socket.once('open', () => {
        clearTimeout(timer);
        resolve();
      });
      socket.on('error', error => {
        clearTimeout(timer);
        reject(error);
      });
    });
    return socket;
  }

  get isOpen(): boolean {
    return this.socket?.readyState === WebSocket.OPEN;
  }

  /** False when there is nobody to hear it. */
  send(data: string | Uint8Array): boolean {
    if (this.isOpen) this.socket.send(data);
    return this.isOpen;
  }

  /** Asks again and again whether the machine still answers, and closes the socket when it doesn't. */
  setupPingPong({ timeout = 1500, interval = 1000 } = {}): () => void {
    let timer: NodeJS.Timeout | undefined;
    const ping = () => {
      this.isInDoubt = true;
      this.send('ping');
      timer = setTimeout(() => this.close(OWN_CLOSE, 'Timeout not received pong active disconnect.'), timeout);
    };
    const onMessage = (data: WebSocket.RawData) => {
      if (data.toString().slice(HEADER) !== 'pong') return;
      this.isInDoubt = false;
      clearTimeout(timer);
      timer = setTimeout(ping, interval);
    };
    this.socket.on('message', onMessage);
    ping();
    // What was said before the computer slept would arrive as soon as the network is back.
    let looked = Date.now();
    const look = setInterval(() => {
      const now = Date.now();
      if (now - looked > ASLEEP) {
        this.isInDoubt = true;
        this.close(OWN_CLOSE, 'The computer has slept.');
      }
      looked = now;
    }, LOOK);
    this.stopPingPong = () => {
      clearInterval(look);
      clearTimeout(timer);
      this.socket.off('message', onMessage);
    };
    return this.stopPingPong;
  }

  /** The machine needn't agree: it may be gone. */
  close(code: number, reason: string): void {
    this.stopPingPong();
    const { socket } = this;
    if (!socket || socket.readyState === WebSocket.CLOSED) return;
    if (this.isOpen) {
      // The system would deliver what is still on its way once the network is back: a laser that was told to begin would
      // light up minutes after everybody has given it up.
      if (this.isInDoubt) this.line?.resetAndDestroy();
      else socket.close(code, reason);
      this.closedWith = { code, reason };
    }
    socket.terminate();
  }

  /** Nothing that is still on its way may arrive once its program has ended. */
  leave(): void {
    this.line?.resetAndDestroy();
  }
}
