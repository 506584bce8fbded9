import { shallowReactive } from 'vue';
import type { Contexts } from '@/devices/extension/contexts';
import { PROCESSING_EVENT } from '@/protocol/processing';
import { JOB_STATES } from './jobs';

type Service = Contexts['appContext']['batchTemplateService'];
type Row = ReturnType<NonNullable<Service['getCompleteRows']>>[number];

/** What a job makes: one row of the table, as it was when the job was built. */
export interface JobRow {
  templateId: string;
  canvasId: string;
  made?: Record<string, string>;
  /** The row's last job by then. */
  before?: string;
  /** All were made before: with this one they begin anew. */
  isRestart: boolean;
  /** Settles when other computers know of its job. */
  shared?: Promise<void>;
}

/**
 * One piece after another: each complete row of the batch table is a job of its own, and somebody changes the material.
 * The canvas keeps how far they have come.
 */
export class RowJobs {
  /** Machines of one project share its tables: none makes a piece that another one has or gets. */
  private static readonly all: RowJobs[] = [];
  /** Jobs that machines are making now, as far as anybody hears them. */
  private static readonly atWork = shallowReactive(new Set<string>());
  /** Jobs that others have begun, such as an earlier run, and of which the list has told by now. */
  private static readonly known = shallowReactive(new Set<string>());

  readonly state = shallowReactive({
    /** Of the canvas that is shown; while a job is, of the job's own. */
    canvasId: '',
    rows: [] as Row[],
    /** The numbers of those that have an empty cell. */
    leftOut: '',
    /** Columns that no piece can show. */
    lost: '',
    /** All were to be made once more, and none has been since. */
    restarted: undefined as { canvasId: string; takeBack: () => void } | undefined,
    /** The job that is on its way to this machine, which takes minutes over a cable. */
    sending: '',
    /** The job that this machine had when it was last heard. */
    running: '',
  });

  constructor(
    private readonly contexts: Contexts,
    private readonly rowOf: (job: string) => JobRow | undefined,
  ) {
    RowJobs.all.push(this);
  }

  private get service(): Service {
    return this.contexts.appContext.batchTemplateService;
  }

  // ---- the table

  private read(canvasId = this.state.canvasId): void {
    const { service } = this;
    const rows = service.getCompleteRows?.(canvasId) ?? [];
    const leftOut = service.getRowsLeftOut?.(canvasId) ?? '';
    Object.assign(this.state, { canvasId, rows, leftOut, lost: service.getColumnsLost?.(canvasId) ?? '' });
  }

  /** The table may have changed, or a job have ended while this page was away. */
  async refresh(): Promise<void> {
    this.read(this.contexts.appContext.canvasId);
    const { postMessageToMain, commonEventNames } = this.contexts.deviceContext;
    for (const { job } of this.state.rows) {
      if (!job?.id || job.isFinished) continue;
      const asking = postMessageToMain(commonEventNames.GetTaskDetail, job.id);
      const { currentStatus = '' } = (await asking.catch(() => undefined)) ?? {};
      RowJobs.known.add(job.id);
      if (currentStatus === PROCESSING_EVENT.FINISH_PROCESS) this.finish(job.id);
      // The list may hear later of a job than this page.
      else if (JOB_STATES.includes(currentStatus) || job.id === this.state.running) RowJobs.atWork.add(job.id);
      else RowJobs.atWork.delete(job.id);
    }
    this.read(this.contexts.appContext.canvasId);
  }

  get finished(): number {
    return this.state.rows.filter(({ job }) => job?.isFinished).length;
  }

  /** After the last row comes the first one again. Nothing while the last one is being made. */
  get next(): Row | undefined {
    const { rows, canvasId } = this.state;
    const sending = RowJobs.all.flatMap(({ state, rowOf }) =>
      rowOf(state.sending)?.canvasId === canvasId ? state.sending : [],
    );
    const open = rows.filter(({ job }) => !job?.isFinished);
    if (open.length === 0) return sending.length > 0 ? undefined : rows[0];
    const isTaken = (job: string) => sending.includes(job) || RowJobs.atWork.has(job);
    // Somebody may press before the list has answered, and the piece be made already.
    const isKnown = (job: string) => RowJobs.known.has(job) || RowJobs.all.some(({ rowOf }) => rowOf(job));
    const free = open.filter(
      ({ job, isElsewhere }) => !job?.id || (!isTaken(job.id) && (isElsewhere || isKnown(job.id))),
    );
    // A machine that is out of reach, or belongs to another computer, may still be making its piece.
    const isUnheard = ({ job, isElsewhere }: Row) =>
      isElsewhere || (job?.id && RowJobs.all.some(({ state }) => state.running === job.id));
    return free.find(row => !isUnheard(row)) ?? free[0];
  }

  /** In their order, without those that are made already: a mended list has some of them among the others. */
  get left(): Row[] {
    return this.state.rows.filter(row => this.isAtWork(row) || !row.job?.isFinished || !row.job.id);
  }
  get status(): { processing: number[]; lastTimeTemplateOrder: number } {
    const order = this.state.rows.find(row => this.isAtWork(row))?.order;
    return { processing: order === undefined ? [] : [order], lastTimeTemplateOrder: (order ?? 0) - 1 };
  }
  /**
   * On this machine. Meanwhile the list may have been mended: its rows are new, but know the job. A piece that is made once
   * more keeps its first job.
   */
  private isAtWork({ templateId, job }: Row): boolean {
    const { running } = this.state;
    return Boolean(running) && (job?.id === running || templateId === this.rowOf(running)?.templateId);
  }

  // ---- what people want of it

  /** A row that isn't wanted as it is. */
  pass(order: number): void {
    const { rows, canvasId } = this.state;
    const row = rows.find(known => known.order === order);
    if (!row) return;
    const made = this.service.readRow?.(row.templateId, canvasId);
    this.service.noteRowJob?.(row.templateId, { id: '', isFinished: true, made }, canvasId);
    this.read();
  }
  /** The places of such rows, until all are made once more. */
  get passed(): number[] {
    return this.state.rows.flatMap(({ order, job }) => (job?.isFinished && !job.id ? order : []));
  }

  restart(): void {
    const { canvasId } = this.state;
    const takeBack = this.service.restartRows?.(canvasId);
    this.state.restarted = takeBack && { canvasId, takeBack };
    this.read();
  }

  /** Some rows were passed over, or all would be made once more. */
  get canTakeBack(): boolean {
    const { restarted, canvasId } = this.state;
    return restarted?.canvasId === canvasId || this.passed.length > 0;
  }
  takeBack(): void {
    const { restarted, canvasId, rows } = this.state;
    if (restarted?.canvasId === canvasId) restarted.takeBack();
    else
      for (const { templateId, order } of rows)
        if (this.passed.includes(order)) this.service.noteRowJob?.(templateId, { id: '', isFinished: false }, canvasId);
    this.state.restarted = undefined;
    this.read();
  }

  // ---- the way of a job

  /** Of the canvas that is shown. */
  takeNext(): string | undefined {
    this.read(this.contexts.appContext.canvasId);
    return this.next?.templateId;
  }
  /** Called before anything waits: rows may change meanwhile. */
  describe(templateId: string, canvasId: string): JobRow {
    const made = this.service.readRow?.(templateId, canvasId);
    const before = this.find(templateId)?.job?.id;
    return { templateId, canvasId, made, before, isRestart: this.finished === this.state.rows.length };
  }
  private find(templateId: string): Row | undefined {
    return this.state.rows.find(row => row.templateId === templateId);
  }

  send(jobId: string, isRepeated = false): void {
    const row = this.rowOf(jobId);
    this.state.sending = row ? jobId : '';
    if (!row) return;
    this.read(row.canvasId);
    // One more of the same is wanted, whoever has made it.
    if (isRepeated) row.before = this.find(row.templateId)?.job?.id;
    if (this.isTaken(row)) return;
    this.note(jobId, row);
    row.shared = this.service.shareRows?.();
  }
  /** Another computer has begun with the row since this job was built. */
  private isTaken({ templateId, before }: JobRow): boolean {
    const { job, isElsewhere = false } = this.find(templateId) ?? {};
    return isElsewhere && job?.id !== before;
  }
  /** Whether the job may begin. Who can't ask other computers goes on without them. */
  async isFree(jobId: string): Promise<boolean> {
    const row = this.rowOf(jobId);
    if (!row) return true;
    await row.shared;
    this.read(row.canvasId);
    return !this.isTaken(row);
  }
  endSending(): void {
    this.state.sending = '';
  }
  /** From now on no other machine makes this piece, even if its list is read anew. */
  private note(jobId: string, { templateId, canvasId, made }: JobRow): void {
    this.read(canvasId);
    // One more of a piece that is made already may be called off: the row stays made.
    const isMade = this.find(templateId)?.job?.isFinished;
    if (!isMade) this.service.noteRowJob?.(templateId, { id: jobId, isFinished: false, made }, canvasId);
    this.read(canvasId);
  }

  begin(jobId: string): void {
    const row = this.rowOf(jobId);
    this.state.restarted = undefined;
    if (row?.isRestart) {
      this.service.restartRows?.(row.canvasId);
      // Whoever makes the same piece once more doesn't begin anew again.
      row.isRestart = false;
      this.note(jobId, row);
    }
    this.follow(jobId);
    this.read(row?.canvasId);
  }
  /** Nothing when the machine has no job. */
  follow(jobId: string): void {
    const { running } = this.state;
    if (running !== jobId) RowJobs.atWork.delete(running);
    this.state.running = jobId;
    if (jobId) RowJobs.atWork.add(jobId);
  }
  finish(jobId: string): void {
    this.service.finishRowJob?.(jobId);
    if (this.state.running === jobId) this.follow('');
    this.read();
  }
}
