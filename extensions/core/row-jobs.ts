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
    rows: [] as Row[],
    /** The row that the built job makes. */
    prepared: '',
    working: '',
  });

  constructor(private readonly contexts: Contexts) {}

  private get service(): Service {
    return this.contexts.appContext.batchTemplateService;
  }

  private read(): void {
    this.state.rows = this.service.getCompleteRows?.() ?? [];
  }

  /** The table may have changed, or a job have ended while this page was away. After the last row all begins anew. */
  async refresh(): Promise<void> {
    this.read();
    const { postMessageToMain, commonEventNames } = this.contexts.deviceContext;
    for (const { job } of this.state.rows) {
      if (!job || job.isFinished) continue;
      const known = await postMessageToMain(commonEventNames.GetTaskDetail, job.id);
      if (known?.currentStatus === PROCESSING_EVENT.FINISH_PROCESS) this.service.finishRowJob?.(job.id);
    }
    this.read();
    if (this.state.rows.length && !this.next) this.restart();
  }

  restart(): void {
    this.service.restartRows?.();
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
    const row = this.state.rows.find(known => known.order === order);
    if (row) this.service.noteRowJob?.(row.templateId, { id: '', isFinished: true });
    this.read();
  }

  begin(jobId: string): void {
    const { prepared } = this.state;
    this.state.working = prepared;
    if (prepared) this.service.noteRowJob?.(prepared, { id: jobId, isFinished: false });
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
