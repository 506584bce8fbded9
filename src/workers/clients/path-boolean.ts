/*
 * Works off boolean operations on paths by spreading them over the workers of a pool. A run cuts
 * its paths into chunks, sends each chunk as a task and joins the partial results with one more
 * task. In the pool helper `init` must come before `runTask`, and both share the current run and
 * its progress, while `bool` makes runs that touch neither. The last class sends an operation as a
 * single request to one worker.
 */
import { chunk } from 'lodash-es';
import type { BooleanResult, PathInfo } from '../path-boolean';
import { WorkerPool, type WorkerFactory } from '../worker-pool';
import { WorkerBasic } from '../worker-basic';

export type BooleanOperation = 'union' | 'difference' | 'intersection' | 'xor' | 'reverse_difference';

export interface BooleanRequest {
  op: BooleanOperation;
  pathInfos: PathInfo[];
}

const IDENTITY = [1, 0, 0, 0, 1, 0, 0, 0, 1];
/**
 * Limits only the size derived from the paths' weight; the square root in `init` may still ask for
 * larger chunks.
 */
const MOST_PER_CHUNK = 1024;
const toInfo = ({ dPath, fillRule }: BooleanResult): PathInfo => [dPath, IDENTITY, fillRule];

/** One operation over many paths, worked off in chunks. Every run settles: a cancelled one rejects with "cancel". */
class BooleanRun {
  /**
   * Holds the cancel callbacks of tasks in flight; `send` takes each out again once its task
   * settles.
   */
  private readonly cancels = new Set<() => void>();
  private isCancelled = false;

  constructor(
    private readonly pool: WorkerPool,
    private readonly request: BooleanRequest,
    private readonly chunkSize: number,
    private readonly onPart: (result: BooleanResult) => void = () => {},
  ) {}

  /**
   * Union, intersection and xor give the same result when chunks are combined first, but a
   * difference does not, so both differences go through `subtract`.
   */
  run(): Promise<BooleanResult> {
    const { op, pathInfos } = this.request;
    if (op === 'difference') return this.subtract(pathInfos);
    // `reverse` works in place, so the copy keeps the caller's list in order. From a, b, c this
    // makes c minus the union of a and b.
    if (op === 'reverse_difference') return this.subtract([...pathInfos].reverse());
    return this.executeBoolTask(op, pathInfos);
  }

  cancel(): void {
    // The flag is set before the callbacks run, so that no follow-up step of the run can send
    // another task.
    this.isCancelled = true;
    for (const cancel of [...this.cancels]) cancel();
  }

  /** The first path minus all others together. */
  private async subtract([first, ...others]: PathInfo[]): Promise<BooleanResult> {
    // With nothing to subtract, a lone path still goes through a union task, and an empty list
    // gives an empty path without any task.
    if (!first || others.length === 0) return this.executeBoolTask('union', first ? [first] : []);
    const rest = await this.executeBoolTask('union', others);
    return this.send('difference', [first, toInfo(rest)]);
  }

  private async executeBoolTask(op: BooleanOperation, pathInfos: PathInfo[]): Promise<BooleanResult> {
    if (pathInfos.length === 0) return { dPath: '', fillRule: 'nonzero' };
    const chunks = chunk(pathInfos, this.chunkSize);
    const parts: BooleanResult[] = [];
    // Resolves with an empty part as soon as an intersection meets one, otherwise with undefined
    // once all chunks are in. Later calls of `resolve` or `reject` have no effect, so chunks
    // cancelled afterwards cause no unhandled rejection.
    const empty = await new Promise<BooleanResult | undefined>((resolve, reject) => {
      let left = chunks.length;
      chunks.forEach((infos, index) =>
        this.send(op, infos).then(part => {
          // Chunks may finish in any order; the index keeps the parts in the order of the paths.
          parts[index] = part;
          this.onPart(part);
          if (op === 'intersection' && !part.dPath) resolve(part);
          if (--left === 0) resolve(undefined);
        }, reject),
      );
    });
    if (empty) {
      // Nothing can come back into an empty intersection: the other chunks needn't be finished.
      this.cancel();
      return empty;
    }
    // Ten paths in chunks of four give three parts, which one last task combines. A single chunk
    // is already the result.
    return parts.length === 1 ? parts[0] : this.send(op, parts.map(toInfo));
  }

  private async send(op: BooleanOperation, pathInfos: PathInfo[]): Promise<BooleanResult> {
    if (this.isCancelled) throw new Error('cancel');
    // Stays empty if the task settles without ever handing over a cancel callback.
    let forget = () => {};
    const addCallback = (_: string, cancel: () => void) => {
      this.cancels.add(cancel);
      forget = () => this.cancels.delete(cancel);
      // The run may have been cancelled before the callback arrived; `cancel` could not reach it
      // then.
      if (this.isCancelled) cancel();
    };
    try {
      // Without `await`, `finally` would forget the callback while the task is still running.
      return await this.pool.executeTask<BooleanResult>({ type: 'boolOp', params: [{ op, pathInfos }], addCallback });
    } finally {
      forget();
    }
  }
}

/**
 * Estimates the work in a path: two for each character of a text, or for a command list one for
 * each command plus 120 or 6 by its code. Codes 1 and 2 together weigh 2 + 6 + 120 = 128.
 */
const weigh = ([path]: PathInfo): number =>
  typeof path === 'string'
    ? path.length * 2
    : path.reduce((sum, [code]) => sum + (code === 2 || code === 4 ? 120 : 6), path.length);

/** Combines paths on all processor threads. */
export class skPathBoolHelper extends WorkerPool {
  taskInfo = { total: 0, done: 0, percent: 0 };
  private current: BooleanRun | undefined;

  constructor(create: WorkerFactory, size = navigator.hardwareConcurrency || 8) {
    super(create, size);
  }

  /** Prepares the operation that `runTask` runs. */
  init({ pathInfos, op }: BooleanRequest, onProgress: (part: BooleanResult) => void = () => console.log('done')): void {
    this.cancelTask();
    const count = pathInfos.length;
    const weight = pathInfos.reduce((sum, info) => sum + weigh(info), 0);
    // Heavier paths make smaller chunks: a mean weight of 100 gives 0.2, one of 400 gives 0.1. The
    // `|| 1` also catches the NaN of an empty list.
    const factor = 2 / Math.sqrt(weight / count || 1);
    const bySize = Math.min(Math.round((count * factor) / this.maxWorkersSize), MOST_PER_CHUNK);
    // For 10,000 paths of mean weight 100 and a `maxWorkersSize` of 8, `bySize` is 250 and the
    // square root gives 200, so chunks hold 250 and `total` becomes 41.
    const chunkSize = Math.max(2 * Math.ceil(Math.sqrt(count)), bySize, 2);
    this.taskInfo = { total: 1 + Math.ceil(count / chunkSize), done: 0, percent: 0 };
    this.current = new BooleanRun(this, { pathInfos, op }, chunkSize, part => {
      // Stops one short of the total, because the combined result is still to come; `runTask`
      // reports the last step.
      this.report(Math.min(this.taskInfo.done + 1, this.taskInfo.total - 1));
      onProgress(part);
    });
  }

  async runTask(): Promise<BooleanResult> {
    const run = this.current;
    if (!run) throw new Error('Nothing was prepared.');
    const result = await run.run();
    // Another `init` or a cancel may have replaced the run meanwhile; its progress must not be
    // overwritten.
    if (this.current === run) this.report(this.taskInfo.total);
    return result;
  }

  cancelTask(): void {
    this.current?.cancel();
    this.current = undefined;
    this.taskInfo = { total: 0, done: 0, percent: 0 };
  }

  /** An operation of its own, beside the prepared one. */
  bool(request: BooleanRequest): { runTask: () => Promise<BooleanResult>; cancelTask: () => void } {
    // 100 paths make ten chunks of ten. No part callback is given, so `taskInfo` stays as it is,
    // and `cancelTask` of the pool does not stop this run.
    const run = new BooleanRun(this, request, Math.max(2, Math.ceil(Math.sqrt(request.pathInfos.length))));
    return { runTask: () => run.run(), cancelTask: () => run.cancel() };
  }

  private report(done: number): void {
    const { total } = this.taskInfo;
    this.taskInfo = { total, done, percent: (done / total) * 100 };
  }
}

/** Path operations in one worker of their own. */
export class SkPathHelper extends WorkerBasic {
  readonly id = String(Date.now());
  isRunning = false;

  async boolOp(data: BooleanRequest & { matrix?: number[] }): Promise<BooleanResult | null> {
    this.isRunning = true;
    try {
      return await this.request<BooleanResult | null>({ type: 'boolOp', data });
    } finally {
      // Also reached when the request fails, so the flag cannot stay set.
      this.isRunning = false;
    }
  }
}
