import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { Worker, type WorkerOptions } from 'node:worker_threads';
import type { WorkerAnswer, WorkerTask } from './workers/serve-tasks';

/** Where the bundled worker scripts lie: beside the host's own. */
const scripts = () => process.env.LOOMWORK_HOST_SCRIPTS ?? dirname(fileURLToPath(import.meta.url));

/** Runs tasks in a worker thread of its own, one at a time. */
export class WorkerRunner {
  protected readonly worker: Worker;

  constructor(script: string, options?: WorkerOptions) {
    this.worker = new Worker(join(scripts(), `${script}.js`), { ...options, stdout: true, stderr: true });
    // What the thread prints would otherwise pass the log by.
    this.worker.stdout.on('data', text => console.log(String(text).trimEnd()));
    this.worker.stderr.on('data', text => console.error(String(text).trimEnd()));
    // A thread that fails between two tasks must not take the host along.
    this.worker.on('error', error => console.error('=> [worker] error:', error));
  }

  executeWorkerTask<Result>(task: WorkerTask): Promise<Result> {
    const { worker } = this;
    if (worker.threadId < 0) return Promise.reject(new Error('The worker has ended.'));
    return new Promise<Result>((resolve, reject) => {
      const settle = (finish: () => void) => {
        worker.off('message', onMessage).off('error', onError).off('exit', onExit);
        finish();
      };
      const onMessage = (answer: WorkerAnswer) =>
        settle(() => {
          if (answer.success) {
            console.log('=> [Worker] executeWorkerTask success:', answer);
            return resolve(answer.data as Result);
          }
          console.error('=> [Worker] executeWorkerTask failed:', answer);
          reject(new Error(answer.error || 'Unknown error'));
        });
      const onError = (error: Error) => settle(() => reject(error));
      const onExit = (code: number) => settle(() => reject(new Error(`Worker stopped with exit code ${code}`)));
      worker.on('message', onMessage).on('error', onError).on('exit', onExit);
      worker.postMessage(task);
    });
  }

  async terminate(): Promise<void> {
    try {
      await this.worker.terminate();
    } catch (error) {
      console.error('=> [worker][terminate] error:', error);
    }
  }
}

/** One task in a thread that ends with it. */
export const runInWorker = async <Result>(script: string, task: WorkerTask): Promise<Result> => {
  const runner = new WorkerRunner(script);
  try {
    return await runner.executeWorkerTask<Result>(task);
  } finally {
    await runner.terminate();
  }
};
