import type { MachineLimits } from '../../src/protocol/machine-commands';

/** A part of a path, with the time that the head takes for it. */
export interface PlannedMove {
  x: number;
  y: number;
  z: number;
  power: number;
  seconds: number;
  /** The line that it belongs to; several moves make an arc, many lines make none. */
  line: number;
}

interface Step extends PlannedMove {
  length: number;
  /** Direction. */
  dx: number;
  dy: number;
  dz: number;
  /** In mm/s. */
  speed: number;
  /** The most that the corner before it allows. */
  corner: number;
  entry: number;
}

/** How far the path may be cut short at a corner, in millimetres. */
const CORNER = 0.02;
/** Steps that are looked ahead. */
const WINDOW = 256;
const ARC_STEP = 0.5;

const words = /([A-Z])\s*([+-]?(?:\d+\.?\d*|\.\d+))/gi;
/** A turned workpiece has its own names for the second axis. */
const AXES: Record<string, string> = { X: 'X', Y: 'Y', Z: 'Z', U: 'Y', A: 'Y', I: 'I', J: 'J' };

/** The speed at which the head may pass from one direction into another. */
const cornerSpeed = (a: Step, b: Step, acceleration: number): number => {
  const cosine = a.dx * b.dx + a.dy * b.dy + a.dz * b.dz;
  if (cosine > 0.999999) return Infinity;
  const half = Math.sqrt((1 + cosine) / 2);
  return half > 0.999999 ? Infinity : Math.sqrt((acceleration * CORNER * half) / (1 - half));
};

/** Reads G-code as a machine does and tells how long each movement takes, with acceleration. */
export class GcodePlanner {
  x = 0;
  y = 0;
  z = 0;
  /** Set by S; the beam follows it only in G1 to G3. */
  private power = 0;
  private motion = 0;
  private feed = 1000;
  private isRelative = false;
  private isInches = false;
  private beam: 'off' | 'moving' | 'constant' = 'moving';
  /** Lines read so far. */
  line = 0;
  private steps: Step[] = [];

  constructor(private readonly limits: MachineLimits) {}

  /** The power that burns while the head stands, between two lines or in a pause of the G-code. */
  get standingPower(): number {
    return this.beam === 'constant' && this.motion > 0 ? this.power : 0;
  }

  /** The beam off, as whenever a machine doesn't work. */
  reset(): void {
    this.steps = [];
    this.line = 0;
    this.power = 0;
    this.motion = 0;
    this.isRelative = false;
    this.isInches = false;
    this.beam = 'moving';
  }

  /** Where the head stands, when it was stopped on its way. */
  stand(x: number, y: number, z: number): void {
    Object.assign(this, { x, y, z });
  }

  /** Takes a line; gives what can be carried out before more is known. */
  read(text: string): PlannedMove[] {
    this.line++;
    const code = text.replace(/[;#(].*$/, '');
    if (code.trim() === '') return [];
    const axes: Record<string, number> = {};
    let isHome = false;
    let dwell: number | undefined;
    for (const [, name, digits] of code.matchAll(words)) {
      const letter = name.toUpperCase();
      const value = Number(digits);
      const length = value * (this.isInches ? 25.4 : 1);
      if (letter in AXES) axes[AXES[letter]] = length;
      else if (letter === 'F') this.feed = length;
      else if (letter === 'S') this.power = value;
      else if (letter === 'P' && dwell !== undefined) dwell = value;
      else if (letter === 'G' && value === 4) dwell = 0;
      else if (letter === 'G' && value === 28) isHome = true;
      else this.setMode(letter + value);
    }
    if (dwell !== undefined) {
      const { x, y, z, line } = this;
      return [...this.flush(), { x, y, z, line, power: this.standingPower, seconds: dwell }];
    }
    if (isHome) this.go(0, 0, this.z, 0);
    else if (Object.keys(axes).length) this.move(axes);
    return this.steps.length >= 2 * WINDOW ? this.plan(WINDOW) : [];
  }

  /** What holds until another code says otherwise. */
  private setMode(code: string): void {
    switch (code) {
      case 'G0':
      case 'G1':
      case 'G2':
      case 'G3':
        this.motion = Number(code[1]);
        break;
      case 'G20':
      case 'G21':
        this.isInches = code === 'G20';
        break;
      case 'G90':
      case 'G91':
        this.isRelative = code === 'G91';
        break;
      case 'M3':
        this.beam = 'constant';
        break;
      case 'M4':
        this.beam = 'moving';
        break;
      case 'M5':
        this.beam = 'off';
    }
  }

  /** What is left; the head stands at its end. */
  flush(): PlannedMove[] {
    return this.plan(this.steps.length);
  }

  private move(axes: Record<string, number>): void {
    const target = (name: 'X' | 'Y' | 'Z', now: number) =>
      axes[name] === undefined ? now : this.isRelative ? now + axes[name] : axes[name];
    const [x, y, z] = [target('X', this.x), target('Y', this.y), target('Z', this.z)];
    if (this.motion < 2) return this.go(x, y, z, this.motion);
    const [cx, cy] = [this.x + (axes.I ?? 0), this.y + (axes.J ?? 0)];
    const radius = Math.hypot(this.x - cx, this.y - cy);
    const start = Math.atan2(this.y - cy, this.x - cx);
    const turn = this.motion === 2 ? -1 : 1;
    const angle = (Math.atan2(y - cy, x - cx) - start) * turn;
    const sweep = angle <= 1e-9 ? angle + 2 * Math.PI : angle;
    const count = Math.max(1, Math.ceil((sweep * radius) / ARC_STEP));
    for (let at = 1; at < count; at++) {
      const now = start + (turn * sweep * at) / count;
      this.go(cx + radius * Math.cos(now), cy + radius * Math.sin(now), z, 1);
    }
    this.go(x, y, z, 1);
  }

  private go(x: number, y: number, z: number, motion: number): void {
    const [dx, dy, dz] = [x - this.x, y - this.y, z - this.z];
    const length = Math.hypot(dx, dy, dz);
    if (length === 0) return;
    const { travelSpeed, acceleration } = this.limits;
    const speed = motion === 0 ? travelSpeed : Math.min(travelSpeed * 2, Math.max(this.feed, 1) / 60);
    const power = motion === 0 || this.beam === 'off' ? 0 : this.power;
    const direction = { dx: dx / length, dy: dy / length, dz: dz / length };
    const step: Step = {
      x,
      y,
      z,
      power,
      speed,
      length,
      ...direction,
      line: this.line,
      seconds: 0,
      corner: 0,
      entry: 0,
    };
    const last = this.steps.at(-1);
    if (last) step.corner = Math.min(last.speed, speed, cornerSpeed(last, step, acceleration));
    this.steps.push(step);
    Object.assign(this, { x, y, z });
  }

  /** Gives the first steps their times. The head must be able to stop at the last one. */
  private plan(count: number): PlannedMove[] {
    const { steps } = this;
    const { acceleration: a } = this.limits;
    for (let at = steps.length - 1, after = 0; at > 0; at--) {
      const step = steps[at];
      after = step.entry = Math.min(step.corner, Math.sqrt(after * after + 2 * a * step.length));
    }
    for (let at = 0; at < count; at++) {
      const { entry, speed, length } = steps[at];
      const next = steps[at + 1];
      const exit = next ? Math.min(next.entry, Math.sqrt(entry * entry + 2 * a * length)) : 0;
      if (next) next.entry = exit;
      const top = Math.min(speed, Math.sqrt((2 * a * length + entry * entry + exit * exit) / 2));
      const ramps = (2 * top * top - entry * entry - exit * exit) / (2 * a);
      steps[at].seconds = (2 * top - entry - exit) / a + Math.max(0, length - ramps) / top;
    }
    return steps.splice(0, count);
  }
}
