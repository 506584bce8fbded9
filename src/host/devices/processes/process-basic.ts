import { fork, type ChildProcess } from 'node:child_process';
import { EventEmitter } from 'node:events';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { PendingRequests } from '@/protocol/correlation';
import { withoutWindow } from '../../system-programs';

interface Reply {
  reqId?: string;
  data?: unknown;
  /** The error's message, and what else it carries: a `code`, say. */
  error?: { message: string };
}

/** The host's scripts lie together once they are built. */
const scriptFolder = () => process.env.LOOMWORK_HOST_SCRIPTS ?? dirname(fileURLToPath(import.meta.url));

/**
 * A child process of the host that answers requests; what it sends on its own arrives as "message" events. When it ends
 * by itself, there is an "exit" event, and whatever waits for it is rejected.
 */
export class ProcessBasic extends EventEmitter {
  protected readonly worker: ChildProcess;
  private readonly requests = new PendingRequests();
  private isEnded = false;
  private readonly destroyAtExit = () => this.destroy();

  constructor(script: string, environment: NodeJS.ProcessEnv = {}) {
    super();
    try {
      this.worker = fork(join(scriptFolder(), `${script}.js`), [], {
        ...withoutWindow,
        silent: true,
        execArgv: [],
        env: { ...process.env, ...environment },
        // Frames of machines go as bytes.
        serialization: 'advanced',
      });
    } catch (error) {
      console.error('=> Failed to fork worker', error);
      throw error;
    }
    const { pid } = this.worker;
    this.worker.stdout?.on('data', text => console.debug(`=> worker stdout: ${script} [PID: ${pid}] ${text}`));
    this.worker.stderr?.on('data', text => console.error(`=> worker error ${script} [PID: ${pid}] ${text}`));
    this.worker.on('message', (reply: Reply) => this.receive(reply));
    this.worker.on('error', error => {
      console.error(`=> worker error ${script} [PID: ${pid}]`, error);
      this.end(error);
    });
    this.worker.on('exit', (code, signal) => {
      console.log(`=> worker exited ${script} [PID: ${pid}] with code ${code} and signal ${signal}`);
      this.end(new Error('The process has ended.'));
    });
    process.once('exit', this.destroyAtExit);
  }

  async request<Result = unknown>(message: object, timeout = 0): Promise<Result> {
    if (this.isEnded) {
      console.warn('process is not define or can be killed.');
      throw new Error('The process has ended.');
    }
    const { id, reply } = this.requests.add({ timeout, timeoutMessage: 'worker request timeout' });
    this.worker.send({ ...message, reqId: id }, error => error && this.requests.reject(id, error));
    return reply as Promise<Result>;
  }

  destroy(): void {
    this.removeAllListeners();
    this.end(new Error('The process was ended.'));
  }

  private receive(reply: Reply): void {
    const { reqId, data, error } = reply;
    if (reqId === undefined) this.emit('message', reply);
    else if (error !== undefined) this.requests.reject(reqId, Object.assign(new Error(error.message), error));
    else this.requests.resolve(reqId, data);
  }

  private end(reason: Error): void {
    if (this.isEnded) return;
    this.isEnded = true;
    process.off('exit', this.destroyAtExit);
    this.requests.rejectAll(reason);
    this.stop();
    this.emit('exit', reason);
  }

  protected stop(): void {
    this.worker.kill();
  }
}
