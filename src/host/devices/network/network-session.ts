import { EventEmitter } from 'node:events';
import type { MachineMessage } from '../machine-commands';
import type { MachineViews } from '../machine-views';
import type { SocketCommand } from '../processes/machine-socket';
import { SocketProcessClient } from './socket-process-client';

type SocketMessage =
  | { type: 'open'; data: true }
  | { type: 'message'; data: MachineMessage }
  | { type: 'close'; data: { reason: string; code: number } }
  | { type: 'error'; data: unknown };

const CLOSE_LIMIT = 2000;

const localTime = (now = new Date()): string => {
  const two = (value: number) => String(value).padStart(2, '0');
  const date = [now.getFullYear(), two(now.getMonth() + 1), two(now.getDate())].join('-');
  return `${date} ${[now.getHours(), now.getMinutes(), now.getSeconds()].map(two).join(':')}`;
};

/** The open connection to one machine. Emits "close" once, whoever ended it. */
export class NetworkDeviceSession extends EventEmitter<{ close: [] }> {
  private client: SocketProcessClient | undefined;
  private isClosed = false;

  constructor(
    readonly connectIdentity: string,
    private readonly views: MachineViews,
    private readonly clientId = '',
  ) {
    super();
  }

  get socketUrl(): string {
    const address = `ws://${this.connectIdentity}:8081`;
    if (!this.clientId) return address;
    const query = { clientId: this.clientId, time: localTime(), type: 'kvx' };
    return `${address}?${Object.entries(query)
      .map(([key, value]) => `${key}=${encodeURIComponent(value)}`)
      .join('&')}`;
  }

  /** Without a socket it only holds the place. */
  async setup(useSocket: boolean, newHeartBeat: boolean): Promise<void> {
    if (!useSocket) return;
    const client = new SocketProcessClient();
    this.client = client;
    client.on('message', (message: SocketMessage) => this.receive(message));
    client.on('exit', () => this.end('socket close, the process has ended'));
    try {
      await client.create(this.socketUrl, newHeartBeat);
      // It may have closed again before we got here.
      if (this.isClosed) throw new Error('The machine has closed the socket.');
    } catch (cause) {
      console.error('Failed to create socket.', cause);
      throw new Error(`创建 socket 失败${(cause as Error).message}`, { cause });
    }
  }

  execCmd(command: SocketCommand): Promise<unknown> {
    if (!this.client) return Promise.reject(new Error('The machine has no socket.'));
    return this.client.execCmd(command);
  }

  /** Settles when the machine can be connected anew: until then whoever asks would be told that it is open. */
  async close(): Promise<void> {
    this.views.disconnect(this.connectIdentity, 'Send socket disconnection message');
    if (this.isClosed) return;
    if (!this.client) return this.leave();
    const left = new Promise<void>(resolve => this.once('close', resolve));
    const limit = setTimeout(() => this.end('its process doesn’t close the socket'), CLOSE_LIMIT);
    this.client.close();
    await left;
    clearTimeout(limit);
  }

  /** At quit nobody waits for the machine to agree. */
  destroy(): void {
    this.client?.destroy();
    this.leave();
  }

  private receive({ type, data }: SocketMessage): void {
    const { connectIdentity, views } = this;
    if (type === 'message') views.message(connectIdentity, data);
    else if (type === 'error') views.error(connectIdentity, data);
    else if (type === 'close') this.end(`socket close ${data.code} ${data.reason}`);
  }

  private end(reason: string): void {
    if (this.isClosed) return;
    console.log('=> machine', this.connectIdentity, reason);
    this.leave();
    this.views.disconnect(this.connectIdentity, reason);
    this.client?.destroy();
  }

  private leave(): void {
    if (this.isClosed) return;
    this.isClosed = true;
    this.emit('close');
  }
}
