import { EventEmitter } from 'node:events';
import { machineSocket, type SocketCommand } from '../processes/machine-socket';
import { type VirtualSocket, world } from './virtual-network';

/** Stands in for the process that holds a machine's socket. */
export class VirtualSocketProcess extends EventEmitter {
  private readonly place = world.time.place;
  private socket?: VirtualSocket;
  private hasEnded = false;
  private readonly waiting = new Set<(reason: Error) => void>();
  private readonly socketOf = machineSocket(message => this.later(() => this.emit('message', message)));

  private later(run: () => void): void {
    world.time.at(this.place, 1, () => this.hasEnded || run());
  }

  private request(type: string, request: object = {}): Promise<unknown> {
    if (this.hasEnded) return Promise.reject(new Error('The process has ended.'));
    return new Promise((resolve, reject) => {
      this.waiting.add(reject);
      const settle = (end: () => void) =>
        this.later(() => {
          this.waiting.delete(reject);
          end();
        });
      this.later(() => {
        const before = new Set(world.network.sockets);
        Promise.resolve(this.socketOf.handlers[type](request)).then(
          answer => settle(() => resolve(answer)),
          (error: Error) => settle(() => reject(error)),
        );
        this.socket ??= [...world.network.sockets].find(socket => !before.has(socket));
      });
    });
  }

  async create(url: string, newHeartBeat: boolean): Promise<void> {
    try {
      await this.request('createSocket', { url, newHeartBeat });
    } catch (error) {
      this.destroy();
      throw error;
    }
  }
  execCmd(data: SocketCommand): Promise<unknown> {
    return this.request('execCmd', { data });
  }
  close(): void {
    this.request('closeSocket').catch(() => {});
  }
  destroy(): void {
    this.removeAllListeners();
    if (this.hasEnded) return;
    this.hasEnded = true;
    for (const reject of this.waiting) reject(new Error('The process was ended.'));
    this.socketOf.leave();
    this.socket?.terminate();
  }
}
