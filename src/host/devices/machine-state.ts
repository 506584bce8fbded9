import { heldByAlarm, type MachineReport, type OrderName } from '@/protocol/machine-orders';
import { PROCESSING_EVENT } from '@/protocol/processing';

const { BEFORE_START, START_PROCESS, PAUSE_PROCESS, FRAME_READY, FRAME_WORKING, PAUSED, PRINTING } = PROCESSING_EVENT;
const JOB: string[] = [BEFORE_START, START_PROCESS, PAUSE_PROCESS];
const FRAMING: string[] = [FRAME_READY, FRAME_WORKING];
const GOES_ON: string[] = [...FRAMING, BEFORE_START, START_PROCESS, PRINTING];
const HELD: string[] = [PAUSE_PROCESS, PAUSED];

/** Whoever has pressed hears of it when nothing has come of that after so long. */
export const PATIENCE = 3000;
/** So old may be what a machine says: it was on its way, or comes by a way that lags behind. */
const LATE = 1000;
/** From one tick to the next, at which brakes are said again. The others count ticks without a word from the machine. */
export const TICK = 300;
const UNHEARD = 16;
const SILENT = 7 * UNHEARD;

/** Stands for the way round a job, which bears the same name on every machine. */
const FRAME = '';
const QUESTION = { name: 'report', job: FRAME } as const;

type Run = Pick<MachineReport, 'status' | 'time'>;

/** A press on Pause or Stop. It stands until the machine obeys, however long that is out of reach. */
interface Brake {
  name: 'pause' | 'stop';
  job: string;
  /** What the job did then, unless it had just been told something else. */
  run?: Run;
  /**
   * It stands a moment longer: what has shown that may be older than the press, and whoever hits the machine's own button at
   * the same time means Pause as well, and not Continue.
   */
  obeyedAt?: number;
}

/** Said again until the machine obeys. Whatever lights the beam is said once. */
export const isBrake = (name: OrderName): name is Brake['name'] => name === 'pause' || name === 'stop';
const isDue = ({ obeyedAt }: Brake) => obeyedAt === undefined;
const isAt = (states: string[], run?: Pick<Run, 'status'>) => run !== undefined && states.includes(run.status);
export const isFraming = (report?: MachineReport): boolean => isAt(FRAMING, report);
/** Also one that is held, or waits in a queue. */
export const hasJob = (report?: MachineReport): boolean =>
  isAt(JOB, report) || Boolean(report?.prints?.some(({ ended }) => !ended));

/** What a machine was heard to do, and what is wanted of it: whatever is wanted and wasn't heard has to be said. */
export class MachineState {
  /** Open connections. The one that was heard last is believed, and all of them brake. */
  readonly ways: readonly string[] = [];
  /** Wherever it has been connected. */
  readonly addresses: readonly string[] = [];
  /** Its last word, kept while it is away. */
  readonly report?: MachineReport;
  /** Nobody knows what it does after it was away. */
  readonly heardAt?: number;
  /** Ticks since it was heard, or told something. */
  readonly quiet: number = 0;
  readonly brakes: readonly Brake[] = [];
  /** It was told to begin, to go on or, for a page, to frame, and hasn't said that this is over. */
  readonly lit?: { name: OrderName; at: number; page?: object; isAgreed?: boolean };

  private with(changes: Partial<MachineState>): MachineState {
    return Object.assign(new MachineState(), this, changes);
  }

  connected(way: string): MachineState {
    const addresses = [...this.addresses.filter(one => one !== way), way];
    return this.with({ ways: [...this.ways, way], addresses, quiet: 0 });
  }

  lost(way: string): MachineState {
    const ways = this.ways.filter(one => one !== way);
    return this.with({ ways, heardAt: ways.length > 0 ? this.heardAt : undefined });
  }

  /** The last press for a job counts, but none takes back a Stop that is still being said. */
  pressed(name: OrderName, job: string, page?: object): MachineState {
    const { report, lit } = this;
    const { taskId = '', prints } = report ?? {};
    const at = performance.now();
    // It works for somebody else by now, whose hand may be in it. What names its job can't hit that.
    const isNamed = name === 'start' || (name === 'stop' && prints);
    const isOthers = job && isAt(JOB, report) && ![job, ''].includes(taskId) && !isNamed;
    // A laser that begins with something has nothing else to end. It refuses while it has a job.
    const isNew = name === 'frame' || (name === 'start' && !prints);
    const isLeft = (brake: Brake) => !isNew || (brake.job !== FRAME && isDue(brake) && this.runOf(brake.job));
    const brakes = this.brakes.filter(brake => brake.job !== job && isLeft(brake));
    const isStopping = this.brakes.some(brake => brake.job === job && brake.name === 'stop' && isDue(brake));
    if (isStopping && name === 'resume' && this.quiet * TICK < PATIENCE) return this;
    if (!isBrake(name)) return isOthers ? this : this.with({ quiet: 0, brakes, lit: { name, at, page } });
    const brake = { name: isStopping ? 'stop' : name, job, run: lit ? undefined : this.runOf(job) } as const;
    return this.with({ quiet: 0, brakes: [...brakes, { ...brake, obeyedAt: isOthers ? at : undefined }] });
  }

  answered(name: OrderName, job: string, isAgreed: boolean): MachineState {
    if (this.lit?.name === name) return this.with({ lit: isAgreed ? { ...this.lit, isAgreed } : undefined });
    const obeyedAt = performance.now();
    const isMeant = (brake: Brake) => isAgreed && isDue(brake) && brake.name === name && brake.job === job;
    return this.with({ brakes: this.brakes.map(brake => (isMeant(brake) ? { ...brake, obeyedAt } : brake)) });
  }

  heard(way: string, told: MachineReport): MachineState {
    const { ways, report: before, heardAt, brakes, lit } = this;
    const now = performance.now();
    if (way !== ways[0] && heardAt !== undefined && now - heardAt < LATE) return this;
    // After an emergency stop it goes on with an alarm, which holds nothing any more.
    const isStopped = brakes.some(brake => brake.name === 'stop' && brake.job === before?.taskId && !isDue(brake));
    const report = heldByAlarm(told, isAt(JOB, before) && !isStopped ? before?.taskId : undefined);
    const heard = this.with({ ways: [way, ...ways.filter(one => one !== way)], report, heardAt: now, quiet: 0 });
    // What it did for somebody else ends before it begins with ours.
    const isOver = isFraming(before) && lit?.isAgreed;
    const mayBegin = heardAt !== undefined && !isOver && lit && now - lit.at < PATIENCE;
    const left = brakes.flatMap(brake => heard.follow(brake, heardAt === undefined));
    return heard.with({ brakes: left, lit: isFraming(report) || mayBegin ? lit : undefined });
  }

  /** What its report leaves of a brake. */
  private follow(brake: Brake, isBack: boolean): Brake[] {
    const { name, job, run: before, obeyedAt } = brake;
    const now = this.heardAt!;
    const run = this.runOf(job);
    if (!run || (name === 'pause' && !isAt(GOES_ON, run)))
      return (isBack && !this.lit) || now - (obeyedAt ?? now) > LATE ? [] : [{ ...brake, obeyedAt: obeyedAt ?? now }];
    // Somebody there has begun it anew, or let it go on.
    const isAnew = before && run.time < before.time;
    const goesOn = isAt(HELD, before) && isAt(GOES_ON, run);
    const isOver = isBack ? isAnew || goesOn || obeyedAt !== undefined : isAnew && obeyedAt !== undefined;
    return isOver ? [] : [{ ...brake, obeyedAt: undefined }];
  }

  ticked(): MachineState {
    return this.with({ quiet: this.quiet + 1 });
  }

  /** What has to be said: brakes, and the question what it does. */
  get due(): { name: 'pause' | 'stop' | 'report'; job: string }[] {
    const { heardAt, brakes, quiet, report } = this;
    // Somebody may have begun with something else there, as a printer does by itself: it is asked before it brakes.
    const isSure = heardAt !== undefined && quiet < (report?.prints ? 1 : PATIENCE / TICK);
    const isAsked = (this.isOpen && quiet < SILENT) || (!this.rests && quiet % UNHEARD === UNHEARD - 1);
    return [...(isSure ? brakes.filter(isDue) : []), ...(isAsked ? [QUESTION] : [])];
  }
  /** Whether it does what it was told, once that is known. */
  outcome(name: OrderName, job: string, isLate: boolean): boolean | undefined {
    if (isBrake(name)) return !this.brakes.some(brake => brake.job === job && isDue(brake)) || undefined;
    // Its answer may have been lost.
    const isHeard = name === 'start' ? this.knows(job) : isLate && isAt(GOES_ON, this.runOf(job));
    if (this.lit?.isAgreed || isHeard) return true;
    return this.lit && this.ways.length > 0 ? undefined : false;
  }

  get rests(): boolean {
    return !this.hasJob && !isFraming(this.report) && !this.lit && !this.brakes.some(isDue);
  }
  /** What it does now has to be heard. */
  get isOpen(): boolean {
    return this.heardAt === undefined || this.brakes.length > 0 || (this.lit && !isFraming(this.report)) === true;
  }
  get hasFallenSilent(): boolean {
    return !this.rests && this.quiet % SILENT === SILENT - 1;
  }
  get hasJob(): boolean {
    return hasJob(this.report);
  }
  /** With a job, or framing for a page. */
  get isAtWork(): boolean {
    return this.hasJob || (isFraming(this.report) && this.lit?.page !== undefined);
  }
  /** The page for which it frames. */
  get framer(): object | undefined {
    return this.hasJob ? undefined : this.lit?.page;
  }

  /** The job that an order is for. */
  jobOf(name: OrderName, job?: string): string {
    const frames = isFraming(this.report) || this.framer;
    return name === 'frame' || (name === 'stop' && frames) ? FRAME : job || this.report?.taskId || FRAME;
  }
  /** Also when it has ended already. */
  private knows(job: string): boolean {
    const { taskId, prints = [] } = this.report ?? {};
    return taskId === job || prints.some(print => print.taskId === job);
  }
  /** What becomes of a job that it has, also of one that waits. */
  runOf(job: string): Run | undefined {
    const { report } = this;
    const isIt = isFraming(report) ? job === FRAME : isAt(JOB, report) && report?.taskId === job;
    return report?.prints?.find(({ taskId, ended }) => taskId === job && !ended) ?? (isIt ? report : undefined);
  }
}
