import { INK, type GCodePath } from './gcode-path';
import { PathRaster } from './path-raster';

/** How far the drawing has come: earlier tasks are whole, later ones have not begun. */
export interface Progress {
  task: number;
  length: number;
}

/** Where the drawing lies on the picture. */
export interface PictureView {
  width: number;
  height: number;
  /** Pixels for a millimetre. */
  scale: number;
  /** The drawing's origin, in pixels. */
  left: number;
  top: number;
  /** Thickness of a thin line, in pixels. */
  thin: number;
  /** Dots fade when they are seen from afar. */
  dotAlpha: number;
}

/** A state of the picture on its way, to go back to. */
interface Saved extends Progress {
  entry: number;
  pixels: Uint8Array;
}

/** How much a way without the beam hides of what lies below it. */
const FAINT = 0.3;
/** Entries between two looks at the clock. */
const PORTION = 2048;
/** Entries that are drawn again faster than anyone notices; after so many a state is saved. */
const QUICK = 100_000;
const MOST_SAVED = 8;

/** Draws paths piece by piece onto the picture that is there already. */
export class PathPicture {
  raster = new PathRaster(1, 1);
  private view?: PictureView;
  private paths: GCodePath[] = [];
  private done = { task: 0, length: 0, entry: 0 };
  private goal: Progress = { task: 0, length: 0 };
  private readonly saved: Saved[] = [];
  private sinceSaved = 0;

  setView(view: PictureView): void {
    this.view = view;
    const { width, height } = this.raster;
    if (width !== view.width || height !== view.height) this.raster = new PathRaster(view.width, view.height);
    this.restart();
  }

  setPaths(paths: GCodePath[]): void {
    this.paths = paths;
    this.restart();
  }

  /** Forward costs only what is new. True when the picture had to go back. */
  setGoal(goal: Progress): boolean {
    this.goal = goal;
    const isPast = (state: Progress) =>
      state.task > goal.task || (state.task === goal.task && state.length > goal.length);
    if (!isPast(this.done)) return false;
    while (this.saved.length > 0 && isPast(this.saved.at(-1)!)) this.saved.pop();
    const last = this.saved.at(-1);
    if (last) {
      this.raster.restore(last.pixels);
      this.done = { task: last.task, length: last.length, entry: last.entry };
    } else {
      this.raster.clear();
      this.done = { task: 0, length: 0, entry: 0 };
    }
    this.sinceSaved = 0;
    return true;
  }

  /** Draws for about so long; true when nothing is left to draw. */
  draw(milliseconds: number): boolean {
    const { done, goal, paths } = this;
    if (!this.view) return true;
    const end = performance.now() + milliseconds;
    const whole = Math.min(goal.task, paths.length - 1);
    while (done.task <= whole) {
      const path = paths[done.task];
      const limit = done.task < goal.task ? Infinity : goal.length;
      while (this.drawPortion(path, limit)) {
        this.keepState();
        if (performance.now() > end) return false;
      }
      if (done.task === whole) return true;
      this.done.task++;
      this.done.entry = this.done.length = 0;
    }
    return true;
  }

  private restart(): void {
    this.saved.length = 0;
    this.sinceSaved = 0;
    this.done = { task: 0, length: 0, entry: 0 };
    this.raster.clear();
  }

  /** Only who moves along the path comes back. */
  private keepState(): void {
    this.sinceSaved += PORTION;
    const total = this.paths.reduce((sum, { count }) => sum + count, 0);
    const isWhole =
      this.goal.task >= this.paths.length - 1 && this.goal.length >= (this.paths.at(-1)?.totalDistance ?? 0);
    if (isWhole || this.sinceSaved < Math.max(QUICK, total / MOST_SAVED)) return;
    this.saved.push({ ...this.done, pixels: this.raster.save() });
    this.sinceSaved = 0;
  }

  /** True when there is more. */
  private drawPortion(path: GCodePath, limit: number): boolean {
    const { done } = this;
    const { distances, inks, widths, count } = path;
    let range = widths.findLastIndex(({ from }) => from <= done.entry);
    const last = Math.min(count, done.entry + PORTION);
    for (; done.entry < last; done.entry++) {
      const at = done.entry;
      while (range + 1 < widths.length && widths[range + 1].from <= at) range++;
      const isCut = distances[at] > limit;
      if (inks[at] >>> 24 !== INK.none)
        this.drawEntry(path, at, Math.min(limit, distances[at]), widths[range]?.width ?? 0);
      done.length = isCut ? Math.max(done.length, limit) : distances[at];
      if (isCut) return false;
    }
    return done.entry < count;
  }

  /** From where the drawing has got to, up to a length. */
  private drawEntry({ x, y, distances, inks }: GCodePath, at: number, end: number, width: number): void {
    const { raster, done } = this;
    const { scale, left, top, thin, dotAlpha } = this.view!;
    const kind = inks[at] >>> 24;
    const colour = inks[at] & 0xffffff;
    const [toX, toY] = [left + x[at] * scale, top + y[at] * scale];
    if (kind === INK.dot) {
      if (end === distances[at]) raster.line(toX - thin / 2, toY, toX + thin / 2, toY, thin, colour, dotAlpha);
      return;
    }
    const start = distances[at - 1];
    const whole = distances[at] - start;
    const first = Math.max(0, (done.length - start) / whole);
    const last = (end - start) / whole;
    if (!(last > first)) return;
    const [fromX, fromY] = [left + x[at - 1] * scale, top + y[at - 1] * scale];
    const [dx, dy] = [toX - fromX, toY - fromY];
    const isScan = kind === INK.scan || kind === INK.gap;
    const thickness = kind === INK.wide ? width * scale : isScan ? Math.min(thin, width * scale) : thin;
    const isWay = kind === INK.travel || kind === INK.gap || kind === INK.solidTravel;
    raster.line(
      fromX + dx * first,
      fromY + dy * first,
      fromX + dx * last,
      fromY + dy * last,
      thickness,
      isWay ? undefined : colour,
      isWay && kind !== INK.solidTravel ? FAINT : 1,
    );
  }
}
