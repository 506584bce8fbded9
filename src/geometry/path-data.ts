/*
 * Keeps a vector path and offers drawing, reading text, mapping, flattening, stroking and
 * measuring on top of it. Text, drawing commands and results of the path library come in through
 * `addCommand`, which writes shorthand types out in full and moves the current point along. The
 * commands sit either in a `CommandList` or, once `commands` has been read or assigned, in an
 * array of records, and code that works on them has to allow for both. Walks pass them to a
 * `PathCommandWalker`, which calls a collector that holds the result. Methods that replace the
 * content read the old commands first and clear or assign afterwards.
 */
import { arcToCurves, isArcCommandDegenerate } from './arc';
import { NODE_TOLERANCE } from './closed';
import { CommandKind, CommandList, commandOf, type CommandVisitor } from './command-list';
import { CommandMapper, type PathMatrixOptions } from './command-mapper';
import type { CurveSettingsOptions } from './curve-settings';
import { fromLibraryCommandList, toLibraryCommand, type LibraryCommand } from './library-commands';
import type { MatrixLike } from './matrix';
import { getPathBounds } from './path-bounds';
import {
  ApproximateBoundsCollector,
  LineCommandsCollector,
  PathCommandStats,
  PointCounter,
  PointsCollector,
} from './path-collectors';
import type { PathCommand, PathConsumer } from './path-command';
import { PathEditData } from './path-edit-data';
import type { PathFillRule } from './path-kit';
import { readPathText, scanPathText } from './path-text';
import { PathCommandWalker } from './path-walker';
import { PathStringWriter, type PathWriterOptions } from './path-writer';
import { addRoundRect } from './round-rect';
import { offsetCommands, strokeCommands, toStrokeOptions, type StrokeSettings } from './stroke-commands';

export interface PathDataOptions {
  /** Arcs become cubic curves when they are added. */
  unArc: boolean;
}

const DEFAULT_PATH_DATA_OPTIONS: Readonly<PathDataOptions> = { unArc: true };

/**
 * Either a walker that the caller has set up, or the settings for a new one.
 */
export type PathWalk = PathCommandWalker | { path: PathConsumer; unArc?: boolean };

/**
 * A vector path: commands with absolute coordinates, of the types M, L, Q, C, Z and, on request, A. The first look at
 * `commands` makes records of them; walks and text need none.
 */
export class PathData {
  readonly options: PathDataOptions;
  private list = new CommandList();
  /** Take the place of the list once somebody has looked at them. */
  private records: PathCommand[] | undefined;
  /**
   * Start of the current contour and current point. The drawing methods move them; `clear` and
   * assigning `commands` leave them as they are.
   */
  private startX = 0;
  private startY = 0;
  private x = 0;
  private y = 0;
  /** How many commands there were after the last arc that became curves. */
  private arcEnd = -1;

  constructor(options?: Partial<PathDataOptions>) {
    this.options = { ...DEFAULT_PATH_DATA_OPTIONS, ...options };
  }

  static fromCommands(commands: Iterable<PathCommand>): PathData {
    const path = new PathData();
    // Goes through `addCommand`, so shorthand is written out, arcs become curves and the current
    // point is known, unlike when `commands` is assigned.
    for (const command of commands) path.addCommand(command);
    return path;
  }

  get commands(): PathCommand[] {
    if (!this.records) {
      const records: PathCommand[] = [];
      // The list uses its arrays of values again, so a record without its own copy could change
      // with the next command.
      this.forEachCommand(({ type, values }) => records.push({ type, values: values.slice() }));
      // From here on the records are the path; the list is emptied so that there is just one place
      // to keep up to date. The array returned is the path's own, and changes to it change the
      // path.
      this.list = new CommandList();
      this.records = records;
    }
    return this.records;
  }

  set commands(commands: PathCommand[]) {
    // Takes over the given array without copying or checking it. Its commands should be of the
    // full types, as iteration reads the last two values as the end point, which H or V cannot
    // provide.
    this.clear();
    this.records = commands;
  }

  get commandCount(): number {
    return (this.records ?? this.list).length;
  }

  get startPoint(): [number, number] {
    return [this.startX, this.startY];
  }

  get currentPoint(): [number, number] {
    return [this.x, this.y];
  }

  /** Visits the stored commands. Their lists of values are used again: copy what has to stay. */
  forEachCommand(visit: CommandVisitor): void {
    if (this.records) this.records.forEach(command => visit(command));
    else this.list.forEach(visit);
  }

  clone(): PathData {
    const path = new PathData(this.options);
    // Adding the commands anew copies their values into the clone and works out its current point.
    this.forEachCommand(command => path.addCommand(command));
    return path;
  }

  clear(): void {
    // Puts a new list in place instead of emptying the old one, since `transform` still reads the
    // old one after this call.
    this.list = new CommandList();
    this.records = undefined;
    this.arcEnd = -1;
  }

  toString(writerOptions?: PathWriterOptions): string {
    const writer = new PathStringWriter(writerOptions);
    this.forEachCommand(command => writer.append(command));
    return writer.toString();
  }

  addString(d: string, matrix?: MatrixLike | null): this {
    parsePathString(d, { matrix, pathData: this });
    return this;
  }

  toPathEditData(): PathEditData {
    return new PathEditData().fromPathData(this);
  }

  /** The last control point of the last command when it is of this type, mirrored; else the current point. */
  private smoothControl(type: 'Q' | 'C'): [number, number] {
    const { records, x, y } = this;
    const last = records ? records[records.length - 1] : this.list.last();
    // The curves of an arc are none that a smooth one goes on from.
    if (last?.type !== type || this.arcEnd === this.commandCount) return [x, y];
    // For Q and C alike the last four values are the last control point and the end. With control
    // 5,10 and end 10,10 the mirrored point is 2·10−5 = 15 and 2·10−10 = 10.
    const [controlX, controlY] = last.values.slice(-4);
    return [2 * x - controlX, 2 * y - controlY];
  }

  addCommand({ type, values: v }: PathCommand): this {
    const { x, y } = this;
    // Expects absolute coordinates in capital types. H, V, T and S are stored as L, L, Q and C,
    // with what they leave out taken from the current point or the last control point, so later
    // code need not know them. A close may lack its values, so they are not touched there.
    switch (type) {
      case 'M':
        this.moveTo(v[0], v[1]);
        break;
      case 'L':
        this.lineTo(v[0], v[1]);
        break;
      case 'H':
        this.lineTo(v[0], y);
        break;
      case 'V':
        this.lineTo(x, v[0]);
        break;
      case 'Q':
        this.quadraticCurveTo(v[0], v[1], v[2], v[3]);
        break;
      case 'T':
        this.quadraticCurveTo(...this.smoothControl('Q'), v[0], v[1]);
        break;
      case 'C':
        this.bezierCurveTo(v[0], v[1], v[2], v[3], v[4], v[5]);
        break;
      case 'S':
        this.bezierCurveTo(...this.smoothControl('C'), v[0], v[1], v[2], v[3]);
        break;
      case 'A':
        this.ellipticalArcTo(v[0], v[1], v[2], v[3], v[4], v[5], v[6]);
        break;
      case 'Z':
        this.closePath();
        break;
      default:
        // An unknown type is reported and left out; the path stays as it was.
        console.error('Invalid Command:', type, v);
    }
    return this;
  }

  private append(kind: number, a = 0, b = 0, c = 0, d = 0, e = 0, f = 0, g = 0): void {
    // Writes to whichever store is in use. An arc fills all seven places; the other kinds leave
    // the rest at 0.
    if (this.records) this.records.push(commandOf(kind, [a, b, c, d, e, f, g]));
    else this.list.push(kind, a, b, c, d, e, f, g);
  }

  moveTo(x: number, y: number): void {
    this.append(CommandKind.Move, x, y);
    // A move sets the start as well, which is where a later close returns to.
    this.startX = this.x = x;
    this.startY = this.y = y;
  }

  lineTo(x: number, y: number): void {
    this.append(CommandKind.Line, x, y);
    this.x = x;
    this.y = y;
  }

  quadraticCurveTo(cpx: number, cpy: number, x: number, y: number): void {
    this.append(CommandKind.Quadratic, cpx, cpy, x, y);
    this.x = x;
    this.y = y;
  }

  bezierCurveTo(cp1x: number, cp1y: number, cp2x: number, cp2y: number, x: number, y: number): void {
    this.append(CommandKind.Cubic, cp1x, cp1y, cp2x, cp2y, x, y);
    this.x = x;
    this.y = y;
  }

  /** `rotation` in degrees, the flags 0 or 1, as in path text. */
  ellipticalArcTo(rx: number, ry: number, rotation: number, large: number, sweep: number, x: number, y: number): void {
    if (this.options.unArc) {
      const arc = { type: 'A', values: [rx, ry, rotation, large, sweep, x, y] };
      // The start of the arc is read before the loop, because each added curve moves the current
      // point.
      for (const command of arcToCurves(arc, this.currentPoint)) this.addCommand(command);
      // Marks the end of the arc by the number of commands. As soon as another command is added
      // the numbers differ, and a smooth curve may mirror again.
      this.arcEnd = this.commandCount;
    } else this.append(CommandKind.Arc, rx, ry, rotation, large, sweep, x, y);
    // Sets the end exactly as given, whichever way was taken above.
    this.x = x;
    this.y = y;
  }

  closePath(): void {
    this.append(CommandKind.Close);
    // What follows without a move goes on from the start of the contour just closed.
    this.x = this.startX;
    this.y = this.startY;
  }

  rect(x: number, y: number, w: number, h: number): void {
    this.moveTo(x, y);
    this.lineTo(x + w, y);
    this.lineTo(x + w, y + h);
    this.lineTo(x, y + h);
    this.closePath();
  }

  roundRect(x: number, y: number, w: number, h: number, r: number | readonly [number, number]): void {
    const [rx, ry] = typeof r === 'number' ? [r, r] : r;
    addRoundRect(this, x, y, w, h, rx, ry);
  }

  circle(cx: number, cy: number, r: number): void {
    this.ellipse(cx, cy, r, r);
  }

  ellipse(cx: number, cy: number, rx: number, ry: number): void {
    // Two half arcs from the leftmost point over the rightmost and back, as a single arc that ends
    // where it starts would draw nothing. For centre 5,5 and radii of 5 they run from 0,5 to 10,5
    // and back to 0,5.
    this.moveTo(cx - rx, cy);
    this.ellipticalArcTo(rx, ry, 0, 1, 1, cx + rx, cy);
    this.ellipticalArcTo(rx, ry, 0, 1, 1, cx - rx, cy);
    this.closePath();
  }

  // Accepted so that a path can stand in for a drawing context; they add nothing.
  arcTo(): void {}
  arc(): void {}
  ellipseArc(): void {}

  *iterateCommands(options?: Partial<PathDataOptions>): Generator<PathCommand> {
    // When options are given they decide alone: an empty object means that arcs stay, even in a
    // path that converts them.
    const unArc = options ? !!options.unArc : this.options.unArc;
    let previous: PathCommand | undefined;
    let from: readonly number[] = [0, 0];
    let start: readonly number[] = [0, 0];
    for (const command of this.commands) {
      // Converting an arc needs its start, so one without a command before it is passed on
      // unchanged.
      if (unArc && command.type === 'A' && previous) yield* arcToCurves(command, from);
      else yield command;
      if (command.type === 'Z') from = start;
      else {
        // The last two values are the end point, for an arc too, so `from` is right whether or not
        // the arc was converted.
        from = command.values.slice(-2);
        if (command.type === 'M') start = from;
      }
      previous = command;
    }
  }

  unArc(): this {
    this.commands = [...this.iterateCommands({ unArc: true })];
    return this;
  }

  transform(matrix?: MatrixLike | null, matrixOptions?: PathMatrixOptions): this {
    const mapper = new CommandMapper(matrix, matrixOptions);
    // Has to be taken before `clear`, which drops the path's own hold on the old commands.
    const source = this.records ?? this.list;
    this.clear();
    source.forEach(({ type, values }: PathCommand) =>
      this.addCommand(mapper.map({ type, values: values?.slice() ?? [] })),
    );
    return this;
  }

  /** Becomes the outline of its stroke. */
  stroke(strokeSettings: StrokeSettings): this {
    // Reads the whole path into library commands before it is cleared.
    const commands = strokeCommands(this.toLibraryCommands(), strokeSettings);
    this.clear();
    for (const command of commands) this.addCommand(command);
    return this;
  }

  /** A new path, grown by a positive offset and shrunk by a negative one. */
  offsetPath(
    offset = 0,
    strokeSettings?: StrokeSettings,
    matrix?: MatrixLike | null,
    fillRule?: PathFillRule,
  ): PathData {
    const strokeOpts = toStrokeOptions(strokeSettings);
    return PathData.fromCommands(offsetCommands(this.toLibraryCommands(), { matrix, offset, strokeOpts, fillRule }));
  }

  toLibraryCommands(): LibraryCommand[] {
    const result: LibraryCommand[] = [];
    for (const command of this.iterateCommands({ unArc: true })) {
      const converted = toLibraryCommand(command);
      // A command for which the library has no counterpart comes back empty and is left out.
      if (converted) result.push(converted);
    }
    return result;
  }

  fromLibraryCommands(commands: readonly LibraryCommand[]): this {
    for (const command of fromLibraryCommandList(commands)) this.addCommand(command);
    return this;
  }

  *iterateContours(options?: Partial<PathDataOptions>): Generator<PathCommand[]> {
    let contour: PathCommand[] = [];
    // A single line or curve may follow a close without a move.
    const isDrawn = () => contour.length > 1 || (contour.length === 1 && !/[MZ]/.test(contour[0].type));
    for (const command of this.iterateCommands(options)) {
      if (command.type === 'M') {
        if (isDrawn()) yield contour;
        // A new array, not an emptied one: the old one may have been handed out.
        contour = [];
      }
      contour.push(command);
      if (command.type === 'Z') {
        if (isDrawn()) yield contour;
        contour = [];
      }
    }
    if (isDrawn()) yield contour;
  }

  *iterateContoursAsPathData(options?: Partial<PathDataOptions>): Generator<PathData> {
    let start: number[] = [0, 0];
    for (const contour of this.iterateContours(options)) {
      const path = new PathData();
      // What follows a close without a move goes on from the closed contour's start.
      if (contour[0].type === 'M') start = contour[0].values;
      else path.moveTo(start[0], start[1]);
      for (const command of contour) path.addCommand(command);
      yield path;
    }
  }

  trimOpenedContour(): this {
    const closed = [...this.iterateContours()].filter(contour => {
      const last = contour[contour.length - 1];
      if (last.type === 'Z') return true;
      // A single line after a close is first and last command at once; it would be compared with
      // itself and pass as closed.
      if (contour.length < 2) return false;
      const [x0, y0] = contour[0].values.slice(-2);
      const [x1, y1] = last.values.slice(-2);
      // Without a close, a contour counts as closed when its ends are within the tolerance on both
      // axes.
      return Math.abs(x0 - x1) <= NODE_TOLERANCE && Math.abs(y0 - y1) <= NODE_TOLERANCE;
    });
    this.commands = closed.flat();
    return this;
  }

  /** A path without width or height becomes one short line, which can be drawn and picked. */
  convertZeroSizePath({ minSize = 0.001, enabled = true, maxCmds = 10 } = {}): this {
    // Longer paths are returned without being measured, so `maxCmds` also limits the work: with
    // the default, 10 commands are already too many.
    if (!enabled || this.commandCount >= maxCmds) return this;
    const { x, y, width, height } = getPathBounds(this, { isTight: true });
    if (width && height) return this;
    this.clear();
    this.moveTo(x, y);
    // Only the missing side is filled, so the line keeps its length: M0,0 L10,0 becomes M0,0
    // L10,0.001 and M0,0 L0,10 becomes M0,0 L0.001,10. A single point or an empty path takes the
    // second branch, with a height of 0.
    if (width) this.lineTo(x + width, y + minSize);
    else this.lineTo(x + minSize, y + height);
    return this;
  }

  convertToLines(curveSettings?: CurveSettingsOptions): this {
    const collector = new LineCommandsCollector(curveSettings);
    this.runOn({ path: collector });
    // The collector is not used again, so the path can take over its array.
    this.commands = collector.cmds;
    return this;
  }

  runOn(walkerOrOptions: PathWalk): PathCommandWalker {
    const walker =
      walkerOrOptions instanceof PathCommandWalker ? walkerOrOptions : new PathCommandWalker(walkerOrOptions);
    // The walker converts arcs itself, with the same result as iterating over converted commands.
    this.forEachCommand(command => walker.nextCommand(command));
    // Ends the walk, also for a walker that came from the caller. Results such as `contourIndex`
    // are read after this.
    walker.doneCommand();
    return walker;
  }

  /** The flattened path as x0, y0, x1, y1, … */
  getPoints(curveSettings?: CurveSettingsOptions): number[] {
    const collector = new PointsCollector(curveSettings);
    this.runOn({ path: collector });
    return collector.points;
  }

  /** Each command with its flattened points, its start point included. */
  *getCommandInfos(curveSettings?: CurveSettingsOptions): Generator<{ cmd: PathCommand; points: number[] }> {
    const collector = new PointsCollector(curveSettings);
    const walker = new PathCommandWalker({ path: collector });
    for (const cmd of this.iterateCommands()) {
      const count = collector.points.length;
      walker.nextCommand(cmd);
      // The last two numbers before the command are the point where it starts, so they are
      // included, except for a move, which starts anew. With nothing collected yet, `count - 2`
      // would be −2, which `slice` counts from the end; hence the lower limit of 0.
      yield { cmd, points: collector.points.slice(cmd.type === 'M' ? count : Math.max(0, count - 2)) };
    }
  }

  countPoints(curveSettings?: CurveSettingsOptions): number {
    const counter = new PointCounter(curveSettings);
    this.runOn({ path: counter });
    return counter.pointsNum;
  }

  toPathInfo(): PathCommandStats {
    // The statistics object runs itself over this path, as it also needs the walker that `runOn`
    // returns.
    return new PathCommandStats().run(this);
  }

  getApproximateBounds(): ApproximateBoundsCollector {
    const collector = new ApproximateBoundsCollector();
    this.runOn({ path: collector });
    return collector;
  }
}

export interface ParsePathOptions {
  matrix?: MatrixLike | null;
  pathData?: PathData;
  getMatrixOptions?: PathMatrixOptions;
}

/** Reads path text into the given path or a new one. */
function parsePathString(
  d: string,
  { matrix, pathData = new PathData(), getMatrixOptions }: ParsePathOptions = {},
): PathData {
  const mapper = new CommandMapper(matrix, getMatrixOptions);
  // Null or undefined counts as empty text and adds nothing. Each command is mapped before it is
  // added, so an arc is still an arc when the matrix meets it and becomes curves only in
  // `addCommand`. The path may already hold commands; the new ones follow them.
  scanPathText(String(d ?? ''), command => pathData.addCommand(mapper.map(command)));
  return pathData;
}

/** Whether an arc, alone or as the first one after the move of a path text, is drawn as a straight line. */
export function isArcDegenerate(arcOrText: PathCommand | string, from: readonly number[] = [0, 0]): boolean {
  if (typeof arcOrText !== 'string') return isArcCommandDegenerate(arcOrText, from);
  const [move, arc] = readPathText(arcOrText);
  // The reader may already have put a line in place of the arc, so a line as second command counts
  // as degenerate. Text with no second command gives false, and the values of the move are not
  // touched then.
  return arc?.type === 'L' || (arc?.type === 'A' && isArcCommandDegenerate(arc, move.values));
}
