import type { JobMeasure } from '../measure/job-measure';
import type { GCodeWriter, Plotter } from './gcode-writer';
import { lengthOfMove, type Place, type Projection } from './projection';

/** No stretch is longer than this before its middle has been looked at. */
const LONGEST = 5;
const SHORTEST = 0.1;
/** How far the head may leave the true way, in the units of the axes. */
const DEVIATION = 0.02;

/** Follows a surface: lines are split until the head keeps its distance. */
export class SurfacePlotter implements Plotter {
  private x = NaN;
  private y = NaN;

  constructor(
    private readonly writer: GCodeWriter,
    private readonly projection: Projection,
    /** Over the workpiece, in millimetres a minute. */
    private readonly speed: number,
    private readonly measure?: JobMeasure,
    /** Where the head stands, as far as is known. */
    private head: Place = [0, 0, 0],
  ) {}

  get position(): { x: number; y: number } {
    return { x: this.x || 0, y: this.y || 0 };
  }

  travel(x: number, y: number): void {
    if (Number.isNaN(this.x)) {
      // Nobody knows what stands between here and there.
      this.lift();
      const [a, b] = this.projection.place(x, y);
      this.travelTo([a, b, this.projection.top]);
    }
    this.follow(x, y, to => this.travelTo(to));
  }

  burn(x: number, y: number, power: number): void {
    if (power > 0) this.measure?.area.add(this.x, this.y, x, y);
    this.follow(x, y, (to, from) => {
      // The machine's speed counts degrees like millimetres, so each direction around a body has its own.
      const length = this.projection.distance(from, to);
      const speed = length > 0 ? (this.speed * lengthOfMove(from, to)) / length : this.speed;
      this.writer.setSpeed(speed);
      this.arrive(to, speed);
      this.writer.burn(to[0], to[1], power, to[2]);
    });
  }

  /** Leaves the surface, so that the next drawing can begin anywhere. Tells where the head stands then. */
  finish(): Place {
    if (!Number.isNaN(this.x)) this.lift();
    return this.head;
  }

  private lift(): void {
    const { top } = this.projection;
    this.arrive([this.head[0], this.head[1], top]);
    this.writer.lift(top);
  }

  private travelTo(to: Place): void {
    this.arrive(to);
    this.writer.travel(...to);
  }

  private arrive(to: Place, speed?: number): void {
    const { head } = this;
    this.measure?.clock.move(to[0] - head[0], to[1] - head[1], speed, to[2] - head[2]);
    this.head = to;
  }

  private follow(x: number, y: number, move: (to: Place, from: Place) => void): void {
    const { place } = this.projection;
    const [fromX, fromY] = Number.isNaN(this.x) ? [x, y] : [this.x, this.y];
    const split = (start: number, end: number, first: Place, last: Place) => {
      const length = Math.hypot(x - fromX, y - fromY) * (end - start);
      if (length > SHORTEST) {
        const half = (start + end) / 2;
        const middle = place(fromX + (x - fromX) * half, fromY + (y - fromY) * half);
        const isOff = middle.some((value, axis) => Math.abs(value - (first[axis] + last[axis]) / 2) > DEVIATION);
        if (length > LONGEST || isOff) {
          split(start, half, first, middle);
          split(half, end, middle, last);
          return;
        }
      }
      move(last, first);
    };
    split(0, 1, place(fromX, fromY), place(x, y));
    [this.x, this.y] = [x, y];
  }
}
