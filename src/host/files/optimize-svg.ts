import { WorkerRunner } from './worker-runner';

let runner: WorkerRunner | undefined;
let last: Promise<unknown> = Promise.resolve();
let waiting = 0;

const endRunner = () => {
  void runner?.terminate();
  runner = undefined;
};

/** Large drawings take seconds, so a thread of its own works through them one after the other. */
export const optimizeSvg = (svg: string): Promise<{ data: string }> => {
  waiting++;
  const result = last
    .catch(() => {})
    .then(() => {
      runner ??= new WorkerRunner('file.worker');
      return runner.executeWorkerTask<{ data: string }>({ type: 'optimizeSvg', payload: svg });
    })
    .catch(error => {
      // The drawing may have been too much for the thread; the next one gets another.
      endRunner();
      throw error;
    })
    .finally(() => {
      if (--waiting === 0) endRunner();
    });
  last = result;
  return result;
};
