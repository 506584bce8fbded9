import { shallowReactive } from 'vue';
import type { Contexts } from '@/devices/extension/contexts';
import { PROCESSING_EVENT } from '@/protocol/processing';
import { JOB_STATES } from './jobs';

type Service = Contexts['appContext']['batchTemplateService'];
type Row = ReturnType<NonNullable<Service['getCompleteRows']>>[number];

/** Of which a job was built. */
interface BuiltRow {
  templateId: string;
  canvasId: string;
  made?: Record<string, string>;
  /** The row's last job by then. */
  before?: string;
  isRestart: boolean;
}

/** Where the piece of a row stands. */
type Step =
  | 'left'
  /** Its job is on its way to a machine. */
  | 'sending'
  | 'at work'
  /** A machine that is out of reach, or belongs to another computer, may still be making it. */
  | 'unheard'
  | 'made';

/**
 * One piece after another: each complete row of the batch table is a job of its own, and somebody changes the material.
 * The canvas keeps how far they have come.
 */
export class RowJobs {
  /** Machines of one project share its tables: none makes a piece that another one has or gets. */
  private static readonly all: RowJobs[] = [];

  readonly state = shallowReactive({
    /** Of the canvas that is shown; while a job is, of the job's own. */
    canvasId: '',
    rows: [] as Row[],
    /** The numbers of those that have an empty cell. */
    leftOut: '',
    /** Columns that no piece can show. */
    lost: '',
    /** The job that is on its way to the machine, which takes minutes over a cable. */
    sending: '',
    /** The job that the machine has, as it says itself. Lists of jobs may hear later of it, and of a lost connection. */
    running: '',
    /** Jobs that some machine is making now: nobody has to prepare their rows again. */
    underWay: new Set<string>() as ReadonlySet<string>,
    /** All were to be made once more, and none has been since. */
    restarted: undefined as { canvasId: string; takeBack: () => void } | undefined,
  });
  /** The row that the built job makes. */
  private prepared?: BuiltRow;
  /** By job: what is made once more isn't always what was sent last. */
  private readonly sent = new Map<string, BuiltRow>();
  /** By job: settles when other computers know of it. */
  private readonly shared = new Map<string, Promise<void> | undefined>();

  constructor(private readonly contexts: Contexts) {
    RowJobs.all.push(this);
  }

  private get service(): Service {
    return this.contexts.appContext.batchTemplateService;
  }

  private read(canvasId = this.state.canvasId): void {
    const { service } = this;
    const rows = service.getCompleteRows?.(canvasId) ?? [];
    const leftOut = service.getRowsLeftOut?.(canvasId) ?? '';
    Object.assign(this.state, { canvasId, rows, leftOut, lost: service.getColumnsLost?.(canvasId) ?? '' });
  }

  /** The table may have changed, or a job have ended while this page was away. */
  async refresh(): Promise<void> {
    this.read(this.contexts.appContext.canvasId);
    const underWay = new Set<string>();
    const { postMessageToMain, commonEventNames } = this.contexts.deviceContext;
    for (const { job } of this.state.rows) {
      if (!job?.id || job.isFinished) continue;
      const known = await postMessageToMain(commonEventNames.GetTaskDetail, job.id);
      if (known?.currentStatus === PROCESSING_EVENT.FINISH_PROCESS) this.finish(job.id);
      else if (JOB_STATES.includes(known?.currentStatus ?? '')) underWay.add(job.id);
    }
    if (this.state.running) underWay.add(this.state.running);
    this.state.underWay = underWay;
    this.read(this.contexts.appContext.canvasId);
  }

  /** Of the canvas that is shown. */
  takeNext(): string | undefined {
    this.read(this.contexts.appContext.canvasId);
    return this.next?.templateId;
  }

  /** Called before anything waits: rows may change meanwhile. */
  describe(templateId: string, canvasId: string): BuiltRow {
    const made = this.service.readRow?.(templateId, canvasId);
    const before = this.find(templateId)?.job?.id;
    return { templateId, canvasId, made, before, isRestart: this.finished === this.state.rows.length };
  }
  private find(templateId: string): Row | undefined {
    return this.state.rows.find(row => row.templateId === templateId);
  }
  prepare(row?: BuiltRow): void {
    this.prepared = row;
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

  /** Jobs of this canvas that are on their way to any machine. */
  private get sending(): string[] {
    const { canvasId } = this.state;
    return RowJobs.all.flatMap(({ state: { sending }, sent }) =>
      sent.get(sending)?.canvasId === canvasId ? sending : [],
    );
  }
  private stepOf({ job, isElsewhere }: Row): Step {
    if (job?.isFinished) return 'made';
    if (!job?.id) return 'left';
    if (this.sending.includes(job.id)) return 'sending';
    if (this.state.underWay.has(job.id)) return 'at work';
    if (isElsewhere) return 'unheard';
    return RowJobs.all.some(({ state }) => state.running === job.id) ? 'unheard' : 'left';
  }

  /** After the last row comes the first one again. Nothing while the last one is being made. */
  get next(): Row | undefined {
    const { rows } = this.state;
    const steps = rows.map(row => this.stepOf(row));
    const find = (step: Step): Row | undefined => rows[steps.indexOf(step)];
    if (steps.some(step => step !== 'made')) return find('left') ?? find('unheard');
    return this.sending.length ? undefined : rows[0];
  }
  get finished(): number {
    return this.state.rows.filter(({ job }) => job?.isFinished).length;
  }

  /** A row that isn't wanted as it is. */
  pass(order: number): void {
    const { rows, canvasId } = this.state;
    const row = rows.find(known => known.order === order);
    if (!row) return;
    const made = this.service.readRow?.(row.templateId, canvasId);
    this.service.noteRowJob?.(row.templateId, { id: '', isFinished: true, made }, canvasId);
    this.read();
  }

  /** In their order, without those that are made already: a mended list has some of them among the others. */
  get left(): Row[] {
    return this.state.rows.filter(row => this.isAtWork(row) || !row.job?.isFinished || !row.job.id);
  }
  /**
   * On this machine. Meanwhile the list may have been mended: its rows are new, but know the job. A piece that is made once
   * more keeps its first job.
   */
  private isAtWork({ templateId, job }: Row): boolean {
    const { running } = this.state;
    return Boolean(running) && (job?.id === running || templateId === this.sent.get(running)?.templateId);
  }

  /** The places of such rows, until all are made once more. */
  get passed(): number[] {
    return this.state.rows.flatMap(({ order, job }) => (job?.isFinished && !job.id ? order : []));
  }

  /** A job gets on its way to the machine: what was prepared last, or the one that is `repeated`. */
  send(jobId: string, repeated?: string): void {
    const row = repeated === undefined ? this.prepared : this.sent.get(repeated);
    this.state.sending = row ? jobId : '';
    if (!row) return;
    this.sent.set(jobId, row);
    this.read(row.canvasId);
    // One more of the same is wanted, whoever has made it.
    if (repeated !== undefined) row.before = this.find(row.templateId)?.job?.id;
    if (this.isTaken(row)) return;
    this.note(jobId, row);
    this.shared.set(jobId, this.service.shareRows?.());
  }
  /** Another computer has begun with the row since this job was built. */
  private isTaken({ templateId, before }: BuiltRow): boolean {
    const { job, isElsewhere = false } = this.find(templateId) ?? {};
    return isElsewhere && job?.id !== before;
  }
  /** Whether the job may begin. Who can't ask other computers goes on without them. */
  async isFree(jobId: string): Promise<boolean> {
    const row = this.sent.get(jobId);
    if (!row) return true;
    await this.shared.get(jobId);
    this.read(row.canvasId);
    return !this.isTaken(row);
  }
  /** From now on no other machine makes this piece, even if its list is read anew. */
  private note(jobId: string, { templateId, canvasId, made }: BuiltRow): void {
    this.read(canvasId);
    // One more of a piece that is made already may be called off: the row stays made.
    const isMade = this.find(templateId)?.job?.isFinished;
    if (!isMade) this.service.noteRowJob?.(templateId, { id: jobId, isFinished: false, made }, canvasId);
    this.read(canvasId);
  }
  endSending(): void {
    this.state.sending = '';
  }

  begin(jobId: string): void {
    const row = this.sent.get(jobId);
    this.state.restarted = undefined;
    if (row?.isRestart) {
      this.service.restartRows?.(row.canvasId);
      // Whoever makes the same piece once more doesn't begin anew again.
      row.isRestart = false;
      this.note(jobId, row);
    }
    this.state.running = jobId;
    for (const machine of RowJobs.all) machine.noteAtWork(jobId);
    this.read(row?.canvasId);
  }
  /** Nothing when the machine has no job. */
  follow(jobId: string): void {
    this.state.running = jobId;
    if (jobId) this.noteAtWork(jobId);
  }
  private noteAtWork(jobId: string): void {
    if (!this.state.underWay.has(jobId)) this.state.underWay = new Set([...this.state.underWay, jobId]);
  }
  finish(jobId: string): void {
    this.service.finishRowJob?.(jobId);
    if (this.state.running === jobId) this.state.running = '';
    this.read();
  }

  get status(): { processing: number[]; lastTimeTemplateOrder: number } {
    const order = this.state.rows.find(row => this.isAtWork(row))?.order;
    return { processing: order === undefined ? [] : [order], lastTimeTemplateOrder: (order ?? 0) - 1 };
  }
}
