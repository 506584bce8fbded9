import { shallowReactive } from 'vue';
import type { Contexts } from '@/devices/extension/contexts';
import { PROCESSING_EVENT } from '@/protocol/processing';

type Service = Contexts['appContext']['batchTemplateService'];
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
  });
  /** The row that the built job makes. */
  prepared?: { templateId: string; canvasId: string };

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
    this.takeNext();
    const { postMessageToMain, commonEventNames } = this.contexts.deviceContext;
    for (const { job } of this.state.rows) {
      if (!job || job.isFinished) continue;
      const known = await postMessageToMain(commonEventNames.GetTaskDetail, job.id);
      if (known?.currentStatus === PROCESSING_EVENT.FINISH_PROCESS) this.finish(job.id);
    }
    this.takeNext();
  }

  /** Of the canvas that is shown. After its last row all begins anew. */
  takeNext(): string | undefined {
    this.read(this.contexts.appContext.canvasId);
    if (this.state.rows.length && !this.next) this.restart();
    return this.next?.templateId;
  }

  restart(): void {
    this.service.restartRows?.(this.state.canvasId);
    this.read();
  }

  get next(): Row | undefined {
    return this.state.rows.find(({ job }) => !job?.isFinished);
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

  begin(jobId: string): void {
    const { templateId = '', canvasId } = this.prepared ?? {};
    this.state.working = templateId;
    if (templateId) this.service.noteRowJob?.(templateId, { id: jobId, isFinished: false }, canvasId);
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
