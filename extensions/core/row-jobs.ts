import { shallowReactive } from 'vue';
import type { Contexts } from '@/project/device-extension';

interface Row {
  templateId: string;
  order: number;
}

/** One piece after another: each complete row of the batch table is a job of its own, and somebody changes the material. */
export class RowJobs {
  readonly state = shallowReactive({
    rows: [] as Row[],
    finished: new Set<string>(),
    /** The row that the built job makes. */
    prepared: '',
    working: '',
  });

  constructor(private readonly appContext: Contexts['appContext']) {}

  /** The table may have changed; after its last row it begins anew. */
  refresh(): void {
    const { state } = this;
    state.rows = this.appContext.batchTemplateService.getCompleteRows?.() ?? [];
    const finished = state.rows.filter(({ templateId }) => state.finished.has(templateId));
    if (finished.length === state.rows.length) state.finished = new Set();
  }

  get next(): Row | undefined {
    return this.state.rows.find(({ templateId }) => !this.state.finished.has(templateId));
  }

  /** Also for a row that isn't wanted. */
  pass(order: number): void {
    const row = this.state.rows.find(known => known.order === order);
    if (row) this.state.finished = new Set([...this.state.finished, row.templateId]);
  }

  begin(): void {
    this.state.working = this.state.prepared;
  }
  finish(): void {
    for (const order of this.status.processing) this.pass(order);
    this.state.working = '';
  }

  get status(): { processing: number[]; lastTimeTemplateOrder: number } {
    const { rows, working } = this.state;
    const order = rows.find(({ templateId }) => templateId === working)?.order;
    return { processing: order === undefined ? [] : [order], lastTimeTemplateOrder: (order ?? 0) - 1 };
  }
}
