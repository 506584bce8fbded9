import { fork, type ChildProcess } from 'node:child_process';
import { join } from 'node:path';
import { PendingRequests } from '@/protocol/correlation';
import type { ComputationRequest } from '@/protocol/host-channels';
import { paths } from '../paths';
import { withoutWindow } from '../system-programs';

interface Answer {
  id?: string;
  result?: unknown;
  error?: string;
  type?: string;
}

const scripts: Record<string, string> = { 'kvq-worker': join(paths.dist, 'compute/kvq-worker.js') };

/** Ten minutes. */
export const KILL_TIME = 600_000;

const running = new Set<ComputationWorker>();
process.once('exit', () => running.forEach(worker => worker.destroy()));

/** A child process that computes. Whatever ends it rejects what still waits for it. */
export class ComputationWorker {
  private readonly child: ChildProcess;
  private readonly requests = new PendingRequests();
  private endReason: Error | undefined;

  constructor(key: string, moduleFile: string) {
    const script = scripts[key];
    if (!script) throw new Error(`No script found for key: ${key}`);
    // What the child writes to its error output fails the request, so nobody but the module may write there.
    this.child = fork(script, [moduleFile], {
      ...withoutWindow,
      silent: true,
      execArgv: ['--no-warnings'],
      serialization: 'advanced',
      env: { ...process.env, VIPS_WARNING: '0', NODE_OPTIONS: '' },
    });
    running.add(this);
    const { pid } = this.child;
    this.child.stdout?.on('data', text => console.debug(`=> worker [PID: ${pid}] stdout: ${text}`));
    this.child.stderr?.on('data', text => {
      console.error(`=> worker [PID: ${pid}] stderr: ${text}`);
      this.requests.rejectAll(new Error(String(text)));
    });
    this.child.on('message', (answer: Answer) => this.receive(answer));
    this.child.on('error', error => {
      console.error(`=> worker [PID: ${pid}] error:`, error);
      this.end(error);
    });
    this.child.on('exit', (code, signal) => {
      if (code === 0) console.log(`=> worker [PID: ${pid}] exited successfully.`);
      else if (!this.endReason) console.warn(`=> worker [PID: ${pid}] exited with code ${code} and signal ${signal}`);
      this.end(new Error('worker error exit'));
    });
  }

  get isAlive(): boolean {
    return !this.endReason;
  }

  /** Settles with the answer, the failure or, at the latest, when the time is over. */
  async request({ method, payload }: ComputationRequest, killTime = KILL_TIME): Promise<unknown> {
    if (this.endReason) throw this.endReason;
    // Ids of our own: callers may reuse theirs while a request still runs.
    const { id, reply } = this.requests.add();
    this.child.send({ id, method, payload }, error => error && this.requests.reject(id, error));
    // A child that hangs would hold up every later request as well.
    const timer = setTimeout(() => this.end(new Error('function did not complete within allowed time')), killTime);
    try {
      return await reply;
    } finally {
      clearTimeout(timer);
    }
  }

  destroy(): void {
    this.end(new Error('The computation was stopped.'));
  }

  private receive({ id, result, error, type }: Answer): void {
    if (type) this.end(new Error(error));
    else if (error !== undefined) this.requests.reject(id!, new Error(error));
    else this.requests.resolve(id!, result);
  }

  private end(reason: Error): void {
    if (this.endReason) return;
    this.endReason = reason;
    running.delete(this);
    this.requests.rejectAll(reason);
    this.child.kill('SIGKILL');
  }
}
