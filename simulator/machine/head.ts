import type { MachineLimits } from '../../src/protocol/machine-commands';
import { GcodePlanner, type PlannedMove } from './gcode-planner';
import { MoveRecord } from './move-record';

const sleep = (delay: number) => new Promise<void>(done => setTimeout(done, delay));

/** Longer waits are taken in pieces, so that stop and pause act at once. */
const PIECE = 10;

/** Moves over the bed in real time, or faster, and remembers everything. */
export class Head {
  readonly record = new MoveRecord();
  readonly planner: GcodePlanner;
  x = 0;
  y = 0;
  z = 0;
  /** Machine time since the start. */
  seconds = 0;
  /** Of its file, the last one that is done. */
  line = 0;
  private due = 0;
  private underway?: { move: PlannedMove; length: number };
  private isHeld = false;
  #speed: number;
  /** Counts what was ended, so that whatever ran before notices. */
  private run = 0;

  constructor(limits: MachineLimits, speed = 1) {
    this.planner = new GcodePlanner(limits);
    this.#speed = speed;
  }

  /** How many times faster than a real machine; Infinity takes no time. */
  get speed(): number {
    return this.#speed;
  }
  set speed(speed: number) {
    const { underway } = this;
    const factor = this.#speed / speed;
    this.#speed = speed;
    if (!underway) return;
    const now = performance.now();
    this.due = now + (this.due - now) * factor;
    underway.length *= factor;
  }

  pause(): void {
    this.isHeld = true;
  }

  resume(): void {
    this.isHeld = false;
  }

  /** Stands still where it is, with the beam off; whatever it does ends with false. */
  stop(): void {
    if (this.underway) this.go(this.underway.move, this.partOf(this.underway));
    this.run++;
    this.due = 0;
    this.isHeld = false;
    this.planner.reset();
    this.planner.stand(this.x, this.y, this.z);
  }

  /** The lines and seconds behind it, with a part of the move under way. */
  get behind(): { lines: number; seconds: number } {
    const { line, seconds, underway } = this;
    if (!underway) return { lines: line, seconds };
    const { move } = underway;
    const part = this.partOf(underway);
    return { lines: line + (move.line - line) * part, seconds: seconds + move.seconds * part };
  }

  /** How much of a move is done by now. */
  private partOf({ length }: { length: number }): number {
    return length > 0 ? Math.min(1, Math.max(0, 1 - (this.due - performance.now()) / length)) : 1;
  }

  /** Carries moves out. False when it was stopped on the way. */
  async follow(moves: Iterable<PlannedMove>): Promise<boolean> {
    const { run } = this;
    for (const move of moves) {
      const length = (move.seconds * 1000) / this.speed;
      this.due = Math.max(this.due, performance.now() - PIECE) + length;
      this.underway = length > 0 ? { move, length } : undefined;
      while (this.run === run && (this.due > performance.now() + 2 || this.isHeld)) {
        const before = performance.now();
        await sleep(Math.min(PIECE, Math.max(1, this.due - before)));
        if (this.isHeld) this.due += performance.now() - before;
      }
      if (this.run !== run) return false;
      this.go(move, 1);
    }
    return true;
  }

  /** The head stood, and perhaps the beam was on. */
  rest(milliseconds: number, power: number): void {
    const { x, y, z } = this;
    const seconds = (milliseconds / 1000) * (Number.isFinite(this.speed) ? this.speed : 1);
    this.record.add({ fromX: x, fromY: y, x, y, z, power, start: this.seconds, seconds });
    this.seconds += seconds;
  }

  private go({ x, y, z, power, seconds, line }: PlannedMove, part: number) {
    this.underway = undefined;
    if (part === 1) this.line = line;
    const { x: fromX, y: fromY, z: fromZ, seconds: start } = this;
    if (part === 1) Object.assign(this, { x, y, z });
    else {
      const between = (from: number, to: number) => from + (to - from) * part;
      Object.assign(this, { x: between(fromX, x), y: between(fromY, y), z: between(fromZ, z) });
    }
    this.record.add({ fromX, fromY, x: this.x, y: this.y, z: this.z, power, start, seconds: seconds * part });
    this.seconds += seconds * part;
    if (part < 1) this.planner.stand(this.x, this.y, this.z);
  }
}
