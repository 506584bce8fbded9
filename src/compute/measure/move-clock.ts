import { Pace } from './pace';

/** How the machine moves: mm/s², and millimetres a minute where nothing burns. */
export interface Drive {
  acceleration?: number;
  travelSpeed?: number;
}

/** How far the head may cut a corner short, in millimetres: so fast it goes round. */
const CORNER = 0.02;
/** Moves that are held until it is known what follows them. */
const HELD = 4096;

/** Tells how long moves take when the head gains and loses speed as fast as it can, and slows down for corners. */
export class MoveClock {
  private readonly acceleration: number;
  private readonly travelSpeed: number;
  private time = 0;
  /** The move under way; what goes on straight and as fast belongs to it. Its direction has the length 1. */
  private length = 0;
  private speed = 0;
  private dx = 0;
  private dy = 0;
  private dz = 0;
  /** Of the moves before it; speeds are squared, `entries` hold the most that the corner before a move allows. */
  private readonly lengths = new Float64Array(HELD);
  private readonly speeds = new Float64Array(HELD);
  private readonly entries = new Float64Array(HELD + 1);
  private readonly lines = new Float64Array(HELD);
  private held = 0;
  private readonly marks = new Pace();

  constructor(
    { acceleration = 0, travelSpeed = 0 }: Drive,
    /** A move is told before its line is written. */
    private readonly job: { lines: number },
  ) {
    this.acceleration = acceleration > 0 ? acceleration : Infinity;
    this.travelSpeed = travelSpeed > 0 ? travelSpeed / 60 : Infinity;
  }

  /** By these distances; without a speed, in millimetres a minute, as fast as the machine travels. */
  move(dx: number, dy: number, speed?: number, dz = 0): void {
    const next = speed === undefined ? this.travelSpeed : speed / 60;
    if (next === this.speed && dz === 0 && this.dz === 0) {
      if (dy === 0 && this.dy === 0 && dx * this.dx > 0) {
        this.length += Math.abs(dx);
        return;
      }
      const isStraight = Math.abs(dx * this.dy - dy * this.dx) < 1e-6 && dx * this.dx + dy * this.dy > 0;
      if (isStraight) {
        this.length += Math.hypot(dx, dy);
        return;
      }
    }
    const length = dz === 0 ? Math.hypot(dx, dy) : Math.hypot(dx, dy, dz);
    if (length === 0) return;
    const [x, y, z] = [dx / length, dy / length, dz / length];
    const corner = this.length > 0 ? this.cornerSpeed(x * this.dx + y * this.dy + z * this.dz) : 0;
    const slower = Math.min(this.speed, next);
    this.finishMove();
    this.entries[this.held] = Math.min(corner, slower * slower);
    [this.length, this.speed, this.dx, this.dy, this.dz] = [length, next, x, y, z];
  }

  /** In seconds; the head stands at the end. */
  get seconds(): number {
    this.finishMove();
    this.plan(this.held);
    return this.time;
  }

  /** How the job's lines share its time. */
  get pace(): number[] {
    const { seconds } = this;
    return this.marks.until(this.job.lines, seconds);
  }

  /** Squared. */
  private cornerSpeed(cosine: number): number {
    const half = Math.sqrt(Math.max(0, (1 + cosine) / 2));
    return half > 0.999999 ? Infinity : (this.acceleration * CORNER * half) / (1 - half);
  }

  private finishMove(): void {
    if (this.length === 0) return;
    if (this.held === HELD) this.plan(HELD / 2);
    this.lines[this.held] = this.job.lines;
    this.lengths[this.held] = this.length;
    this.speeds[this.held] = this.speed * this.speed;
    this.held++;
    this.length = 0;
  }

  /** Adds the time of the first moves and forgets them. */
  private plan(count: number): void {
    if (this.acceleration === Infinity) this.addSteady(count);
    else {
      this.slowInTime();
      this.addWithRamps(count);
    }
    const { lengths, speeds, entries, lines } = this;
    // The move under way has its entry already.
    for (const list of [lengths, speeds, entries, lines]) list.copyWithin(0, count, this.held + 1);
    this.held -= count;
  }

  /** Of a head that is as fast as it is told at once. */
  private addSteady(count: number): void {
    const { lengths, speeds, lines, marks } = this;
    for (let at = 0; at < count; at++) {
      this.time += lengths[at] / Math.sqrt(speeds[at]);
      marks.note(lines[at], this.time);
    }
  }

  /** Lets no move begin so fast that the head couldn't slow down for what follows. */
  private slowInTime(): void {
    const { lengths, entries, acceleration } = this;
    for (let at = this.held - 1, after = 0; at >= 0; at--)
      after = entries[at] = Math.min(entries[at], after + 2 * acceleration * lengths[at]);
  }

  private addWithRamps(count: number): void {
    const { lengths, speeds, entries, lines, marks, acceleration } = this;
    for (let at = 0; at < count; at++) {
      const [length, entry] = [lengths[at], entries[at]];
      // No faster than the head can become by then.
      const reach = entry + 2 * acceleration * length;
      const exit = at + 1 < this.held ? Math.min(entries[at + 1], reach) : 0;
      if (at + 1 < this.held) entries[at + 1] = exit;
      const top = Math.min(speeds[at], (reach + exit) / 2);
      const ramps = (2 * top - entry - exit) / (2 * acceleration);
      const fastest = Math.sqrt(top);
      this.time += (2 * fastest - Math.sqrt(entry) - Math.sqrt(exit)) / acceleration;
      if (length > ramps) this.time += (length - ramps) / fastest;
      marks.note(lines[at], this.time);
    }
  }
}
