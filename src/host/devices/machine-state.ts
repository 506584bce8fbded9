import type { OrderName } from '@/protocol/machine-orders';
import { heldByAlarm, type MachineReport } from '@/protocol/machine-report';
import { followBrake, isBrake, isDue, LATE, type Brake } from './brake';
import { FRAME, hasJob, isAtJob, isFraming, isMoving, runOf, tellsOf, type Run } from './reported-runs';

/** Whoever has pressed hears of it when nothing has come of that after so long. */
export const PATIENCE = 3000;
/** From one tick to the next, at which brakes are said again. The others count ticks without a word from the machine. */
export const TICK = 300;
const UNHEARD = 16;
const SILENT = 7 * UNHEARD;

const QUESTION = { name: 'report', job: FRAME } as const;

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

  // ---- what happens: each event makes another state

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
    const at = performance.now();
    const isStopping = this.brakes.some(brake => brake.job === job && brake.name === 'stop' && isDue(brake));
    // What names its job can't hit another one.
    const isNamed = name === 'start' || (name === 'stop' && this.report?.prints !== undefined);
    const hitsOthers = !isNamed && this.worksForOthers(job);
    if (isBrake(name)) {
      const others = this.brakes.filter(brake => brake.job !== job);
      const run = this.lit ? undefined : this.runOf(job);
      const brake: Brake = { name: isStopping ? 'stop' : name, job, run, obeyedAt: hitsOthers ? at : undefined };
      return this.with({ quiet: 0, brakes: [...others, brake] });
    }
    const mayStillStop = isStopping && this.quiet * TICK < PATIENCE;
    if (hitsOthers || (name === 'resume' && mayStillStop)) return this;
    return this.with({ quiet: 0, brakes: this.brakesBeside(name, job), lit: { name, at, page } });
  }

  /** By now. Their hand may be in it. */
  private worksForOthers(job: string): boolean {
    const { taskId = '' } = this.report ?? {};
    return job !== '' && isAtJob(this.report) && taskId !== '' && taskId !== job;
  }

  /** Those that stand when it begins with this job. */
  private brakesBeside(name: OrderName, job: string): Brake[] {
    const others = this.brakes.filter(brake => brake.job !== job);
    // A laser that begins with something has nothing else to end. It refuses while it has a job.
    const isNew = name === 'frame' || (name === 'start' && !this.report?.prints);
    return isNew ? others.filter(brake => brake.job !== FRAME && isDue(brake) && this.runOf(brake.job)) : others;
  }

  answered(name: OrderName, job: string, isAgreed: boolean): MachineState {
    if (this.lit?.name === name) return this.with({ lit: isAgreed ? { ...this.lit, isAgreed } : undefined });
    const obeyedAt = performance.now();
    const isMeant = (brake: Brake) => isAgreed && isDue(brake) && brake.name === name && brake.job === job;
    return this.with({ brakes: this.brakes.map(brake => (isMeant(brake) ? { ...brake, obeyedAt } : brake)) });
  }

  heard(way: string, told: MachineReport): MachineState {
    const { ways, heardAt, lit } = this;
    const at = performance.now();
    const isBack = heardAt === undefined;
    if (way !== ways[0] && !isBack && at - heardAt < LATE) return this;
    const report = heldByAlarm(told, this.jobThatAnAlarmHolds);
    const heard = { at, report, isBack, isLit: lit !== undefined };
    return this.with({
      ways: [way, ...ways.filter(one => one !== way)],
      report,
      heardAt: at,
      quiet: 0,
      brakes: this.brakes.flatMap(brake => followBrake(brake, heard) ?? []),
      lit: isFraming(report) || this.mayBegin(at) ? lit : undefined,
    });
  }

  /** After an emergency stop it goes on with an alarm, which holds nothing any more. */
  private get jobThatAnAlarmHolds(): string | undefined {
    const { report, brakes } = this;
    const isStopped = brakes.some(brake => brake.name === 'stop' && brake.job === report?.taskId && !isDue(brake));
    return isAtJob(report) && !isStopped ? report?.taskId : undefined;
  }

  /** It was told to a moment ago, and what it says may be older. */
  private mayBegin(now: number): boolean {
    if (!this.lit || this.heardAt === undefined) return false;
    // What it did for somebody else ends before it begins with ours.
    const isOver = isFraming(this.report) && this.lit.isAgreed;
    return !isOver && now - this.lit.at < PATIENCE;
  }

  ticked(): MachineState {
    return this.with({ quiet: this.quiet + 1 });
  }

  // ---- what follows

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
    const isHeard = name === 'start' ? tellsOf(this.report, job) : isLate && isMoving(this.runOf(job));
    if (this.lit?.isAgreed || isHeard) return true;
    return this.lit && this.ways.length > 0 ? undefined : false;
  }

  get rests(): boolean {
    return !this.hasJob && !isFraming(this.report) && !this.lit && !this.brakes.some(isDue);
  }
  /** What it does now has to be heard. */
  get isOpen(): boolean {
    return this.heardAt === undefined || this.brakes.length > 0 || (this.lit !== undefined && !isFraming(this.report));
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
  runOf(job: string): Run | undefined {
    return runOf(this.report, job);
  }
}
