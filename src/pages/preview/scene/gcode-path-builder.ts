import { INK, inkOf, type GCodePath } from './gcode-path';
import { FIRST_COLOUR, FULL_POWER } from './gcode-parser';

const START = 1 << 16;
const ARC_STEPS = 360;
/** Ends of an arc that are so close, in millimetres, make it a circle. */
const SAME = 0.001;
const RED = 0xff0000;

/** Greys for powers from 0, white, to 1000, black; more is a colour. */
const colourOf = (power: number): number => {
  if (power > FULL_POWER) return Number.isFinite(power) ? (power - FIRST_COLOUR) & 0xffffff : 0;
  const grey = Math.floor((1 - Math.max(0, power) / FULL_POWER) * 255);
  return grey * 0x010101;
};

const enlarge = <T extends Float32Array | Float64Array | Uint32Array>(list: T, length: number): T => {
  const larger = new (list.constructor as new (length: number) => T)(length);
  larger.set(list);
  return larger;
};

/** Gathers the moves of one file. Each takes its power and the number of its command. */
export class GCodePathBuilder {
  private x = new Float32Array(START);
  private y = new Float32Array(START);
  private distances = new Float64Array(START);
  private inks = new Uint32Array(START);
  private readonly widths: GCodePath['widths'] = [];
  private count = 0;
  totalDistance = 0;

  /** With a pitch it is one of many lines that fill an area. */
  addLine(x: number, y: number, power: number, command: number, pitch = 0): void {
    if (pitch > 0) this.setWidth(pitch);
    if (command === 0) {
      const isGap = pitch > 0 && this.count > 0 && Math.abs(y - this.y[this.count - 1]) < 2 * pitch;
      this.go(x, y, inkOf(isGap ? INK.gap : INK.travel, 0));
    } else if (power === 0) this.go(x, y, INK.none);
    else this.go(x, y, inkOf(pitch > 0 ? INK.scan : INK.line, colourOf(power)));
  }

  addArc(
    x: number,
    y: number,
    { i, j }: { i: number; j: number },
    isClockwise: boolean,
    power: number,
    command: number,
  ): void {
    // An arc that begins the file has no start.
    if (this.count === 0) return this.addLine(x, y, power, command);
    const [startX, startY] = [this.x[this.count - 1], this.y[this.count - 1]];
    const [centreX, centreY, radius] = [startX + i, startY + j, Math.hypot(i, j)];
    const start = Math.atan2(startY - centreY, startX - centreX);
    const turn = isClockwise ? 2 * Math.PI : -2 * Math.PI;
    let end = Math.atan2(y - centreY, x - centreX);
    const isCircle = Math.abs(startX - x) < SAME && Math.abs(startY - y) < SAME;
    if (isCircle) end = start + turn;
    else if (isClockwise ? end < start : end > start) end += turn;
    for (let step = 0; step <= ARC_STEPS; step++) {
      const angle = start + ((end - start) * step) / ARC_STEPS;
      this.addLine(centreX + radius * Math.cos(angle), centreY + radius * Math.sin(angle), power, command);
    }
  }

  /** The way to the first of several dots isn't counted. */
  addPoint(x: number, y: number, power: number, isFirst: boolean): void {
    this.go(x, y, inkOf(INK.dot, colourOf(Math.min(FULL_POWER, power))), isFirst);
  }

  addLine2(x: number, y: number, power: number, command: number, width: number): void {
    this.setWidth(width);
    if (command === 0) this.go(x, y, inkOf(INK.travel, 0));
    else if (command === 2 || command === 3) this.go(x, y, inkOf(INK.solidTravel, RED));
    else this.go(x, y, inkOf(command === 1 && power === 0 ? INK.none : INK.wide, colourOf(power)));
  }

  finish(): GCodePath {
    const { count, widths, totalDistance } = this;
    const cut = <T extends Float32Array | Float64Array | Uint32Array>(list: T) => list.subarray(0, count) as T;
    const [x, y, distances, inks] = [cut(this.x), cut(this.y), cut(this.distances), cut(this.inks)];
    return { count, x, y, distances, inks, widths, totalDistance };
  }

  private go(x: number, y: number, ink: number, isJump = false): void {
    const { count } = this;
    if (count === this.x.length) {
      const length = Math.ceil(count * 1.5);
      [this.x, this.y] = [enlarge(this.x, length), enlarge(this.y, length)];
      [this.distances, this.inks] = [enlarge(this.distances, length), enlarge(this.inks, length)];
    }
    if (count > 0 && !isJump) {
      const [dx, dy] = [x - this.x[count - 1], y - this.y[count - 1]];
      this.totalDistance += dy === 0 ? Math.abs(dx) : Math.sqrt(dx * dx + dy * dy);
    }
    this.x[count] = x;
    this.y[count] = y;
    this.distances[count] = this.totalDistance;
    // No way leads to the first place, but a dot stands there.
    this.inks[count] = count === 0 && ink >>> 24 !== INK.dot ? 0 : ink;
    this.count = count + 1;
  }

  private setWidth(width: number): void {
    if (this.widths.at(-1)?.width !== width) this.widths.push({ from: this.count, width });
  }
}
