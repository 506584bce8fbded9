import { setPriority } from 'node:os';
import type { HostOperations } from '@/protocol/file-requests';
import { ProcessBasic } from '../devices/processes/process-basic';
import { HeldAnswer } from '../held-answer';
import type { RequestContext } from '../request-server';

/** Each file that doesn't answer keeps a thread. The usual four would be gone at once. */
const THREADS = 128;
/** With so many questions a process counts as full: some need more than one thread. */
const FULL = THREADS / 2;

/**
 * On Linux, each thread would keep the memory of the last picture that it worked on: 1.5 GB after forty small ones. What
 * they share stays below 200 MB.
 */
const SHARED_MEMORY = { MALLOC_ARENA_MAX: '2' };

/** They go on for as long as the other side likes, and end with the page. */
const TRANSFERS = new Set<keyof HostOperations>(['download', 'downloadVerified', 'upload']);

export interface OperationRequest {
  /** Names this request to all that follows it. */
  call: string;
  name: keyof HostOperations;
  args: unknown[];
}

export type OperationAnswer = { answer: unknown } | { heldSize: number };

/** What the process tells the asking page meanwhile. */
export interface OperationNews {
  call: string;
  channel: string;
  told: unknown[];
}

/** As the system says it of a drive that it has given up itself. */
const noAnswer = (name: string, patience: number) =>
  Object.assign(new Error(`"${name}" had no answer within ${patience / 1000} s.`), { code: 'ETIMEDOUT' });

let lastCall = 0;

/** The host's end of a process that does operations on files. */
class FilesProcess extends ProcessBasic {
  private readonly askers = new Map<string, RequestContext>();
  /** What runs, also for those who have given up waiting. */
  private running = 0;
  private awaited = 0;
  private isRetired = false;

  constructor(
    priority: number,
    private readonly ended: () => void,
  ) {
    super('files', { UV_THREADPOOL_SIZE: String(THREADS), ...SHARED_MEMORY });
    this.on('message', ({ call, channel, told }: OperationNews) => this.askers.get(call)?.send(channel, ...told));
    try {
      // Its threads come later and inherit it.
      setPriority(this.worker.pid!, priority);
    } catch (error) {
      console.warn('=> priority of a process for files', error);
    }
  }

  get isFull(): boolean {
    return this.running >= FULL;
  }

  /** Answers within the patience, in milliseconds, if there is any. */
  async run(context: RequestContext, name: keyof HostOperations, args: unknown[], patience: number): Promise<unknown> {
    const call = String(++lastCall);
    this.askers.set(call, context);
    this.running++;
    this.awaited++;
    if (TRANSFERS.has(name)) context.onGone(() => this.tell({ type: 'gone', call }));
    const request: OperationRequest = { call, name, args };
    const running = this.request<OperationAnswer>({ type: 'run', ...request }).finally(() => {
      this.running--;
      this.askers.delete(call);
    });
    let timer: NodeJS.Timeout | undefined;
    const limit = new Promise<never>((_, reject) => {
      if (patience) timer = setTimeout(() => reject(noAnswer(name, patience)), patience);
    });
    let isHeld = false;
    try {
      const answer = await Promise.race([running, limit]);
      if ('answer' in answer) return answer.answer;
      isHeld = true;
      return this.fetchLater(call, answer.heldSize);
    } finally {
      clearTimeout(timer);
      if (!isHeld) this.release();
    }
  }

  /** Ends a transfer. */
  cancel(ticket: string): void {
    this.tell({ type: 'cancel', ticket });
  }

  /** Takes no more questions. It goes when nobody waits for it any more. */
  retire(): void {
    this.isRetired = true;
    if (!this.awaited) this.destroy();
  }

  /** It ends by itself, and takes half-written files along. */
  protected override stop(): void {
    if (this.worker.connected) this.worker.disconnect();
    this.ended();
  }

  private tell(message: object): void {
    if (this.worker.connected) this.worker.send(message);
  }

  private release(): void {
    this.awaited--;
    if (this.isRetired && !this.awaited) this.destroy();
  }

  private fetchLater(call: string, size: number): HeldAnswer {
    const read = (start: number, end: number) => this.request<Uint8Array>({ type: 'piece', call, start, end });
    return new HeldAnswer(size, read, () => {
      this.tell({ type: 'drop', call });
      this.release();
    });
  }
}

/** Keeps one such process ready from the first question on, and replaces it before its threads are taken, or when it is lost. */
export class FilesCrew {
  private current: FilesProcess | undefined;
  private readonly all = new Set<FilesProcess>();

  constructor(private readonly priority: number) {}

  run(context: RequestContext, name: keyof HostOperations, args: unknown[], patience = 0): Promise<unknown> {
    if (this.current?.isFull) {
      this.current.retire();
      this.current = undefined;
    }
    this.current ??= this.start();
    return this.current.run(context, name, args, patience);
  }

  cancel(ticket: string): void {
    for (const process of this.all) process.cancel(ticket);
  }

  private start(): FilesProcess {
    const process = new FilesProcess(this.priority, () => {
      this.all.delete(process);
      if (this.current === process) this.current = undefined;
    });
    this.all.add(process);
    return process;
  }
}
