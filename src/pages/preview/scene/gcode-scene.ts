/*
 * Turns G-code files and pictures into one view and keeps the drawing, the playback and a marker
 * in step. Each file is parsed line by line into a flat path, which goes both to a player in the
 * motion list and to the renderer; pictures go to the renderer alone. Position events of the list
 * then move the marker and tell the renderer how far to draw. A shared counter lets the request
 * begun last win over a slower one.
 */
import type { JobBounds } from '@/protocol/job-manifest';
import type { FitOptions, Size } from './gcode-camera';
import { GCodeLineReader } from './gcode-line-reader';
import { GCodeMotionList } from './gcode-motion-list';
import { GCodeMotionPlayer, type MarkerPoint } from './gcode-motion-player';
import { GCodeDrawMode, GCodeParser } from './gcode-parser';
import type { GCodePath } from './gcode-path';
import { GCodePathBuilder } from './gcode-path-builder';
import { GCodeRenderer, type Placement } from './gcode-renderer';

/** A G-code file by its address, or pictures. */
export type SceneSource = string | File | Placement[];

const readPath = async (source: string | File): Promise<GCodePath> => {
  const parser = new GCodeParser();
  const builder = new GCodePathBuilder();
  // NaN equals nothing, so the first move is kept wherever it leads, even to 0, 0.
  let [lastX, lastY] = [NaN, NaN];
  let wasPoint = false;
  await new GCodeLineReader().read(source, text => {
    if (!parser.parseLine(text)) return;
    const { x, y, mode, curPower, gcmd } = parser;
    // A circle begins and ends at the same place.
    if (x === lastX && y === lastY && mode !== GCodeDrawMode.ARC) return;
    if (mode === GCodeDrawMode.ARC) builder.addArc(x, y, parser.arcCenter, parser.isClockwise, curPower, gcmd);
    else if (mode === GCodeDrawMode.POINT) builder.addPoint(x, y, curPower, !wasPoint);
    else if (mode === GCodeDrawMode.LINE2) builder.addLine2(x, y, curPower, gcmd, parser.lineWidth);
    else builder.addLine(x, y, curPower, gcmd, parser.blockConfig.scanPitch ?? 0);
    // Only kept moves get here. A dot repeated in place leaves the run of dots unbroken, so the
    // way from it to the next dot still counts towards the length.
    [lastX, lastY, wasPoint] = [x, y, mode === GCodeDrawMode.POINT];
  });
  return builder.finish();
};

/**
 * The smallest box around all entries, travels included, and all pictures. Entries at (10, 5) and
 * (30, 25) give x 10, y 5, width 20, height 20; a single dot gives a box of no size, and nothing
 * at all gives undefined.
 */
const boundsOf = (paths: GCodePath[], placements: Placement[]): JobBounds | undefined => {
  let [left, top, right, bottom] = [Infinity, Infinity, -Infinity, -Infinity];
  const take = (x: number, y: number) => {
    if (x < left) left = x;
    if (x > right) right = x;
    if (y < top) top = y;
    if (y > bottom) bottom = y;
  };
  // A plain loop, since millions of numbers spread into Math.min would be too many arguments for
  // one call.
  for (const { x, y, count } of paths) for (let at = 0; at < count; at++) take(x[at], y[at]);
  for (const { x, y, width, height } of placements) {
    take(x, y);
    take(x + width, y + height);
  }
  return left === Infinity ? undefined : { x: left, y: top, width: right - left, height: bottom - top };
};

/** What the viewer shows: the paths of a job's files, pictures, and how far the playback has come. */
export class GCodeScene {
  readonly motions = new GCodeMotionList();
  readonly renderer: GCodeRenderer;
  /** Place of the marker, in millimetres. */
  private mark: [number, number] = [0, 0];
  private bounds?: JobBounds;
  /** How the view was filled, until the user has chosen another. */
  private fitted?: FitOptions;
  /** Counts what was begun, so that a reading that was overtaken notices. */
  private turn = 0;

  constructor(
    canvas: OffscreenCanvas,
    options: { size: Size; ratio: number; bgColor: number },
    private readonly onMark: (left: number, top: number) => void,
  ) {
    this.renderer = new GCodeRenderer(canvas, options);
    this.motions.on('updatedPosition', point => {
      this.moveMark(point);
      this.renderer.setGoal(this.motions.drawn);
    });
  }

  /** Settles when everything is drawn, with false when something else was asked for meanwhile. */
  async renderFiles(sources: SceneSource[]): Promise<boolean> {
    // Taken before the first await, so that a later call is sure to have a higher number.
    const turn = ++this.turn;
    const paths: GCodePath[] = [];
    for (const source of sources) if (!Array.isArray(source)) paths.push(await readPath(source));
    // Asked before the list is touched: an overtaken reading adds no players.
    if (turn !== this.turn) return false;
    // The players come before the drawing, because show asks the list how far it has come.
    for (const path of paths) this.motions.add(new GCodeMotionPlayer(path));
    this.motions.init();
    const placements = sources.filter(source => Array.isArray(source)).flat();
    this.show(paths, placements);
    this.moveMark(this.motions.getMarkPosition());
    await this.renderer.render();
    // Asked once more, as something else may have begun during the drawing.
    return turn === this.turn;
  }

  async renderImage(placement: Placement, options: FitOptions = {}): Promise<void> {
    // Makes a renderFiles that is still at work settle with false.
    this.turn++;
    this.show([], [placement], options);
    await this.renderer.render();
  }

  /**
   * Without bounds it does nothing. The options are kept, so that a new size or cover fits the
   * view again in the same way; zoom and pan drop them.
   */
  fitToCenter(options?: FitOptions): void {
    if (!this.bounds) return;
    this.fitted = options ?? {};
    this.renderer.camera.fitToCenter(this.bounds, options);
    this.changeView();
  }

  /** What fills the view goes on filling it; what the user has chosen stays. */
  resize(size: Size, ratio: number): void {
    // The camera needs the new size before the view is fitted to it.
    this.renderer.resize(size, ratio);
    if (this.fitted) this.fitToCenter(this.fitted);
    else this.changeView();
  }

  cover(covered: Size): void {
    this.renderer.camera.covered = covered;
    // A view that the user has chosen isn't redrawn here; the covered size is just noted.
    if (this.fitted) this.fitToCenter(this.fitted);
  }

  zoom(factor: number, at?: { left: number; top: number }): void {
    this.fitted = undefined;
    this.renderer.camera.zoom(factor, at);
    this.changeView();
  }

  pan(left: number, top: number): void {
    this.fitted = undefined;
    this.renderer.camera.pan(left, top);
    this.changeView();
  }

  /** After the camera has moved. */
  changeView(): void {
    this.renderer.changeView();
    this.tellMark();
  }

  /** After other tasks are shown. */
  updateShownTasks(): void {
    // Called without placements, the renderer keeps the pictures it has.
    this.renderer.setContent(this.motions.list.filter(({ visible }) => visible).map(({ path }) => path));
    this.renderer.setGoal(this.motions.drawn);
  }

  sceneDispose(): void {
    this.turn++;
    this.motions.dispose();
    this.bounds = undefined;
    // The empty second list matters: it makes the renderer close the images it lets go, where
    // leaving it out would keep them.
    this.renderer.setContent([], []);
  }

  private show(paths: GCodePath[], placements: Placement[], options?: FitOptions): void {
    // Bounds come first, since fitToCenter reads them. All steps run in one turn, and the renderer
    // waits for its end, so they cost one drawing.
    this.bounds = boundsOf(paths, placements);
    this.renderer.setContent(paths, placements);
    this.renderer.setGoal(this.motions.drawn);
    this.fitToCenter(options);
  }

  private moveMark([x, y]: MarkerPoint): void {
    if (x === undefined || y === undefined) return;
    this.mark = [x, y];
    this.tellMark();
  }

  /**
   * From millimetres to pixels of the view, without the canvas ratio: with the origin at 10 and a
   * scale of 2, a mark at 30 lies at 70.
   */
  private tellMark(): void {
    const { scale, origin } = this.renderer.camera;
    this.onMark(origin.left + this.mark[0] * scale, origin.top + this.mark[1] * scale);
  }
}
