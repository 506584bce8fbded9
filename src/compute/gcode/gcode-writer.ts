import type { JobMeasure } from '../measure/job-measure';
import type { TextOutput } from './text-output';

/** Draws with the machine's head: over a flat bed, over a curved surface or around a body. */
export interface Plotter {
  /** To a place as fast as the machine can, with the beam off. */
  travel(x: number, y: number): void;
  /** In a straight line at working speed; power from 0 to 1000. */
  burn(x: number, y: number, power: number): void;
  /** So many moves follow along one scan line: many are written shorter. */
  expectMoves?(count: number): void;
  /** What burns now holds the part in its sheet. */
  hold?(isHolding: boolean): void;
  /** Where the drawing has got to, the machine's origin at first. */
  readonly position: { x: number; y: number };
}

export const GCODE_HEADER = { id: -1, rm: 1, size: { w: 400, h: 300 }, keys: ['x', 'y'] };

const [G, F, S] = [71, 70, 83];
/** From so many moves on, relative ones save more than it costs to change over to them. */
const MANY = 8;
const thousandths = (value: number) => Math.round(value * 1000);

/** One command a line, and only the words that change. */
export class GCodeWriter implements Plotter {
  private readonly letters: number[];
  /** What the machine knows, in thousandths; nothing before the first move. */
  private readonly known: number[];
  /** Where the head stood before someone else's G-code. */
  private before = { x: 0, y: 0 };
  /** NaN before anything is told, Infinity when it has to be told again. */
  private power = NaN;
  private feed = NaN;
  private speed = 0;
  /** Whether the machine takes numbers as steps, and whether it may. */
  private isRelative = false;
  private mayStep = false;

  constructor(
    private readonly output: TextOutput,
    axes = 'XY',
    private readonly measure?: JobMeasure,
  ) {
    this.letters = [...axes].map(letter => letter.charCodeAt(0));
    this.known = this.letters.map(() => NaN);
  }

  get position(): { x: number; y: number } {
    const [x, y] = this.known;
    return Number.isNaN(x + y) ? this.before : { x: x / 1000, y: y / 1000 };
  }

  setSpeed(millimetresPerMinute: number): void {
    if (!(millimetresPerMinute > 0)) throw new Error('A part of the job has no speed.');
    this.speed = Math.max(1, Math.round(millimetresPerMinute));
  }

  settings(name: 'gc' | 'blockConfig', record: object): void {
    this.output.text(`# ${name}=${JSON.stringify(record)}\n`);
  }

  /** The beam never stays on where a drawing ends, and whoever goes on finds absolute places. */
  switchOff(): void {
    if (this.power > 0) {
      this.output.text('G0S0\n');
      this.power = 0;
    }
    if (this.isRelative) this.setRelative(false);
  }

  end(): void {
    this.switchOff();
    this.output.text('# END\n');
  }

  /** G-code of someone else. Nothing is taken for known after it. */
  insert(text: string | undefined): void {
    if (!text) return;
    this.switchOff();
    this.output.text(text.endsWith('\n') ? text : `${text}\n`);
    this.before = this.position;
    this.known.fill(NaN);
    this.power = NaN;
    this.feed = NaN;
  }

  /** Before a flat drawing: a job over something higher may have left the head up there. */
  setHeight(height: number | undefined): void {
    if (height !== undefined) this.insert(`G90\nG0Z${height}S0`);
  }

  expectMoves(count: number): void {
    this.mayStep = count >= MANY;
  }

  /** Viewers show these stretches as gaps, and take their power for 0 until they read another. */
  hold(isHolding: boolean): void {
    this.output.text(`# breakPoint ${isHolding ? 'Start' : 'End'}\n`);
    this.power = Infinity;
  }

  travel(x: number, y: number, z?: number): void {
    this.mayStep = false;
    const { x: fromX, y: fromY } = this.position;
    if (!this.begin(0, x, y, z)) return;
    this.measure?.travel(fromX, fromY, this.known[0] / 1000, this.known[1] / 1000);
    // Not every firmware switches the beam off by itself.
    if (this.power !== 0) this.setPower(0);
    this.output.endLine();
  }

  /** Straight up or down, wherever the head stands. */
  lift(z: number): void {
    const height = thousandths(z);
    if (height === this.known[2]) return;
    this.output.makeRoom();
    if (Number.isNaN(this.known[2]) || this.isRelative) this.setRelative(false);
    this.output.text('G0');
    this.axis(2, height);
    if (this.power !== 0) this.setPower(0);
    this.output.endLine();
  }

  burn(x: number, y: number, power: number, z?: number): void {
    const [fromX, fromY] = [this.known[0] / 1000, this.known[1] / 1000];
    if (!this.begin(1, x, y, z)) return;
    this.measure?.burn(fromX, fromY, this.known[0] / 1000, this.known[1] / 1000, power, this.speed);
    if (this.feed !== this.speed) {
      this.output.byte(F);
      this.output.integer((this.feed = this.speed));
    }
    if (this.power !== power) this.setPower(power);
    this.output.endLine();
  }

  /** Begins a line with the axes that change; a move to where the head stands yields none. */
  private begin(command: number, x: number, y: number, z: number | undefined): boolean {
    const { known, mayStep } = this;
    // Steps of hundredths are exact enough, since each begins where the head really is, and shorter.
    const nextX = mayStep ? known[0] + Math.round(x * 100 - known[0] / 10) * 10 : thousandths(x);
    const nextY = thousandths(y);
    const nextZ = z === undefined ? known[2] : thousandths(z);
    if (nextX === known[0] && nextY === known[1] && nextZ === known[2]) return false;
    this.output.makeRoom();
    // Someone may have moved the head by hand before, in relative steps.
    if (Number.isNaN(known[known.length - 1]) || this.isRelative !== mayStep) this.setRelative(mayStep);
    this.output.byte(G);
    this.output.byte(48 + command);
    if (nextX !== known[0]) this.axis(0, nextX);
    if (nextY !== known[1]) this.axis(1, nextY);
    if (nextZ !== undefined && nextZ !== known[2]) this.axis(2, nextZ);
    return true;
  }

  private setRelative(isRelative: boolean): void {
    this.output.text(isRelative ? 'G91\n' : 'G90\n');
    this.isRelative = isRelative;
  }

  private axis(index: number, value: number): void {
    this.output.byte(this.letters[index]);
    this.output.thousandths(this.isRelative ? value - this.known[index] : value);
    this.known[index] = value;
  }

  private setPower(power: number): void {
    this.power = power;
    this.output.byte(S);
    this.output.integer(power);
  }
}

/** Percent of a job to the machine's scale. */
export const machinePower = (percent: number): number => {
  if (!(percent >= 0)) throw new Error('A part of the job has no power.');
  return Math.round(Math.min(100, percent) * 10);
};
