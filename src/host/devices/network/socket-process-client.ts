import { ProcessBasic } from '../processes/process-basic';
import type { SocketCommand } from '../processes/machine-socket';

const CREATE_LIMIT = 5000;

/** The host's end of the process that holds a machine's socket. */
export class SocketProcessClient extends ProcessBasic {
  constructor() {
    super('socket');
  }

  /** A socket that can't be opened takes its process along. */
  async create(url: string, newHeartBeat: boolean): Promise<void> {
    try {
      await this.request({ type: 'createSocket', url, newHeartBeat }, CREATE_LIMIT);
    } catch (error) {
      console.error('create socket error', error);
      this.destroy();
      throw error;
    }
  }

  execCmd(command: SocketCommand): Promise<unknown> {
    console.log('execCmd', command.cmd, command.timeout);
    return this.request({ type: 'execCmd', data: command });
  }

  close(): void {
    this.request({ type: 'closeSocket' }).catch(() => {});
  }
}
