import { shallowReactive } from 'vue';
import type { Contexts } from '@/devices/extension/contexts';
import { PROCESSING_EVENT } from '@/protocol/processing';

type Service = Contexts['appContext']['batchTemplateService'];
/** Of a job that a machine has and that wasn't interrupted. */
export const JOB_STATES: string[] = [
  PROCESSING_EVENT.BEFORE_START,
  PROCESSING_EVENT.START_PROCESS,
  PROCESSING_EVENT.PAUSE_PROCESS,
];

type Row = ReturnType<NonNullable<Service['getCompleteRows']>>[number];

/**
 * One piece after another: each complete row of the batch table is a job of its own, and somebody changes the material.
 * The canvas keeps how far they have come.
 */
export class RowJobs {
  readonly state = shallowReactive({
    /** Of the canvas that is shown; while a job is, of the job's own. */
    canvasId: '',
    rows: [] as Row[],
    /** The numbers of those that have an empty cell. */
    leftOut: '',
    working: '',
    /** Its job is on the way to the machine, which takes minutes over a cable. */
    sending: '',
    /** Jobs that some machine is making now: nobody has to prepare their rows again. */
    underWay: new Set<string>() as ReadonlySet<string>,
  });
  /** The row that the built job makes. */
  private prepared?: { templateId: string; canvasId: string; made?: Record<string, string>; isRestart: boolean };
  /** The row of the job that was sent last. */
  private sent?: RowJobs['prepared'];

  constructor(private readonly contexts: Contexts) {}

  private get service(): Service {
    return this.contexts.appContext.batchTemplateService;
  }

  private read(canvasId = this.state.canvasId): void {
    const rows = this.service.getCompleteRows?.(canvasId) ?? [];
    Object.assign(this.state, { canvasId, rows, leftOut: this.service.getRowsLeftOut?.(canvasId) ?? '' });
  }

  /** The table may have changed, or a job have ended while this page was away. */
  async refresh(): Promise<void> {
    this.read(this.contexts.appContext.canvasId);
    const underWay = new Set<string>();
    const { postMessageToMain, commonEventNames } = this.contexts.deviceContext;
    for (const { job } of this.state.rows) {
      if (!job || job.isFinished) continue;
      const known = await postMessageToMain(commonEventNames.GetTaskDetail, job.id);
      if (known?.currentStatus === PROCESSING_EVENT.FINISH_PROCESS) this.finish(job.id);
      else if (JOB_STATES.includes(known?.currentStatus ?? '')) underWay.add(job.id);
    }
    this.state.underWay = underWay;
    this.read(this.contexts.appContext.canvasId);
  }

  /** Of the canvas that is shown. */
  takeNext(): string | undefined {
    this.read(this.contexts.appContext.canvasId);
    return this.next?.templateId;
  }

  /** Called before anything waits: meanwhile somebody may change the row. */
  describe(templateId: string, canvasId: string): NonNullable<RowJobs['prepared']> {
    const made = this.service.readRow?.(templateId, canvasId);
    return { templateId, canvasId, made, isRestart: this.finished === this.state.rows.length };
  }
  prepare(row: RowJobs['prepared']): void {
    this.prepared = row;
  }

  restart(): void {
    this.service.restartRows?.(this.state.canvasId);
    this.read();
  }

  /** After the last row comes the first one again. Nothing while the last one is being made. */
  get next(): Row | undefined {
    const { rows, underWay, sending } = this.state;
    const left = rows.filter(({ job }) => !job?.isFinished);
    const isFree = ({ templateId, job }: Row) => templateId !== sending && !underWay.has(job?.id ?? '');
    if (left.length) return left.find(isFree);
    return sending ? undefined : rows[0];
  }
  get finished(): number {
    return this.state.rows.filter(({ job }) => job?.isFinished).length;
  }

  /** A row that isn't wanted. */
  pass(order: number): void {
    const { rows, canvasId } = this.state;
    const row = rows.find(known => known.order === order);
    if (row) this.service.noteRowJob?.(row.templateId, { id: '', isFinished: true }, canvasId);
    this.read();
  }

  /** The numbers of such rows, until all are made once more. */
  get passed(): number[] {
    return this.state.rows.flatMap(({ order, job }) => (job?.isFinished && !job.id ? order : []));
  }

  /** `isAgain`: the last job once more. Until it ends, another row may be prepared. */
  async whileSending(isAgain: boolean, send: () => Promise<void>): Promise<void> {
    if (!isAgain) this.sent = this.prepared;
    this.state.sending = this.sent?.templateId ?? '';
    try {
      await send();
    } finally {
      this.state.sending = '';
    }
  }

  begin(jobId: string): void {
    const { templateId = '', canvasId, made, isRestart } = this.sent ?? {};
    this.state.working = templateId;
    if (isRestart) {
      this.service.restartRows?.(canvasId);
      // Whoever makes the same piece once more doesn't begin anew again.
      this.sent!.isRestart = false;
    }
    if (templateId) this.service.noteRowJob?.(templateId, { id: jobId, isFinished: false, made }, canvasId);
    this.state.underWay = new Set([...this.state.underWay, jobId]);
    this.read(canvasId);
  }
  finish(jobId: string): void {
    this.service.finishRowJob?.(jobId);
    this.state.working = '';
    this.read();
  }

  get status(): { processing: number[]; lastTimeTemplateOrder: number } {
    const { rows, working } = this.state;
    const order = rows.find(({ templateId }) => templateId === working)?.order;
    return { processing: order === undefined ? [] : [order], lastTimeTemplateOrder: (order ?? 0) - 1 };
  }
}
