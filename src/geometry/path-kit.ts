import { Bounds } from './bounds';
import { contoursOf, separate } from './islands';
import { Matrix, type MatrixLike } from './matrix';
import type { PathCommand } from './path-command';
import { PATH_VERB, type LibraryCommand } from './path-verbs';
import type { Rectangle } from './rectangle';
import { dropFalseContours, hasTightCurves } from './tight-strokes';
import { unifyWinding } from './winding';

export { PATH_VERB, type LibraryCommand };

export const PATH_FILL_RULE = { NONZERO: 'nonzero', EVENODD: 'evenodd' } as const;
export type PathFillRule = (typeof PATH_FILL_RULE)[keyof typeof PATH_FILL_RULE];

/** Shape code of a path of several contours, beside the codes 0 to 4 of the simple shapes. */
export const PATH_SHAPE_TYPE = 100;

/** A value of one of the library's enumerations. */
export type LibraryEnum = object;

export interface LibraryStrokeOptions {
  width?: number;
  cap?: LibraryEnum;
  join?: LibraryEnum;
  miter_limit?: number;
}

export interface LibraryBox {
  fLeft: number;
  fTop: number;
  fRight: number;
  fBottom: number;
}

/** A path in the library's own memory, which only `delete` frees. */
export interface LibraryPath {
  copy(): LibraryPath;
  delete(): void;
  addPath(other: LibraryPath): LibraryPath;
  equals(other: LibraryPath): boolean;
  op(other: LibraryPath, operation: LibraryEnum): LibraryPath | null;
  simplify(): LibraryPath | null;
  stroke(options?: LibraryStrokeOptions): LibraryPath | null;
  transform(...rowMajor: number[]): LibraryPath;
  getBounds(): LibraryBox;
  /** Without control points. */
  computeTightBounds(): LibraryBox;
  getFillTypeString(): PathFillRule;
  setFillType(fillType: LibraryEnum): void;
  toCmds(): LibraryCommand[];
  toSVGString(): string;
}

export interface PathKit {
  FromCmds(commands: LibraryCommand[]): LibraryPath;
  NewPath(): LibraryPath;
  SkOpBuilder: new () => {
    add(path: LibraryPath, operation: LibraryEnum): void;
    make(): LibraryPath | null;
    delete(): void;
  };
  PathOp: Record<'DIFFERENCE' | 'INTERSECT' | 'UNION' | 'XOR' | 'REVERSE_DIFFERENCE', LibraryEnum>;
  FillType: Record<'WINDING' | 'EVENODD', LibraryEnum>;
  StrokeCap: Record<'BUTT' | 'ROUND' | 'SQUARE', LibraryEnum>;
  StrokeJoin: Record<'MITER' | 'ROUND' | 'BEVEL', LibraryEnum>;
}

let library: PathKit | undefined;
let loading: Promise<PathKit> | undefined;

/** Loads the library once; each side hands in how it reaches the file. Await it before the first canvas. */
export function loadPathKit(load: () => Promise<PathKit>): Promise<PathKit> {
  loading ??= load().then(
    loaded => (library = loaded),
    error => {
      loading = undefined;
      throw error;
    },
  );
  return loading;
}

export function getPathKit(): PathKit {
  if (!library) throw new Error('The path-geometry library has not been loaded yet');
  return library;
}

export function toRowMajor(m: MatrixLike): number[] {
  return [m.a, m.c, m.tx, m.b, m.d, m.ty, 0, 0, 1];
}

const VERB_OF_TYPE: Record<string, number> = { M: 0, L: 1, Q: 2, C: 4, Z: 5 };
const TYPE_OF_VERB = ['M', 'L', 'Q', '', 'C', 'Z'];
const CONIC_VERB = 3;

export function toLibraryCommand({ type, values }: PathCommand): LibraryCommand | undefined {
  const verb = VERB_OF_TYPE[type];
  return verb === undefined ? undefined : verb === PATH_VERB.closePath ? [verb] : [verb, ...values];
}

/** Path commands of library commands; conics, which circles and round joins come as, become cubic curves. */
export function fromLibraryCommandList(commands: readonly LibraryCommand[]): PathCommand[] {
  const result: PathCommand[] = [];
  let x = 0;
  let y = 0;
  let startX = 0;
  let startY = 0;
  for (const [verb, ...values] of commands) {
    if (verb === CONIC_VERB) {
      const [cx, cy, endX, endY, weight] = values;
      const k = (4 * weight) / (3 * (1 + weight));
      result.push({
        type: 'C',
        values: [x + k * (cx - x), y + k * (cy - y), endX + k * (cx - endX), endY + k * (cy - endY), endX, endY],
      });
      x = endX;
      y = endY;
      continue;
    }
    const type = TYPE_OF_VERB[verb];
    if (!type) continue;
    result.push({ type, values });
    if (type === 'Z') {
      x = startX;
      y = startY;
      continue;
    }
    x = values[values.length - 2];
    y = values[values.length - 1];
    if (type === 'M') {
      startX = x;
      startY = y;
    }
  }
  return result;
}

export interface StrokeSettings {
  width?: number | null;
  cap?: string | null;
  join?: string | null;
  miterLimit?: number | null;
  /** Removes where the outline of a stroke overlaps itself. */
  simplifyIntersect?: boolean;
}

export function toStrokeOptions(settings?: StrokeSettings | null): LibraryStrokeOptions {
  const { StrokeCap, StrokeJoin } = getPathKit();
  const options: LibraryStrokeOptions = {};
  if (settings?.width != null) options.width = settings.width;
  if (settings?.cap != null) {
    options.cap =
      settings.cap === 'round' ? StrokeCap.ROUND : settings.cap === 'square' ? StrokeCap.SQUARE : StrokeCap.BUTT;
  }
  if (settings?.join != null) {
    options.join =
      settings.join === 'bevel' ? StrokeJoin.BEVEL : settings.join === 'round' ? StrokeJoin.ROUND : StrokeJoin.MITER;
  }
  if (settings?.miterLimit != null) options.miter_limit = settings.miterLimit;
  return options;
}

/** The library answers null when it has given up. */
export function checked(path: LibraryPath | null, task: string): LibraryPath {
  if (!path) throw new Error(`The path could not be ${task}`);
  return path;
}

/** Commands of a result whose contours don't overlap, wound so that both fill rules show the same. */
export function windingCommands(path: LibraryPath): PathCommand[] {
  const commands = fromLibraryCommandList(path.toCmds());
  return path.getFillTypeString() === PATH_FILL_RULE.EVENODD ? unifyWinding(commands) : commands;
}

function mapCommands(commands: readonly LibraryCommand[], m: MatrixLike): LibraryCommand[] {
  return commands.map(command => {
    const mapped = command.slice();
    // A conic's weight stands alone at its end.
    for (let i = 1; i + 1 < command.length; i += 2) {
      mapped[i] = m.a * command[i] + m.c * command[i + 1] + m.tx;
      mapped[i + 1] = m.b * command[i] + m.d * command[i + 1] + m.ty;
    }
    return mapped;
  });
}

function boxOf(commands: readonly LibraryCommand[]): Rectangle {
  const bounds = new Bounds();
  for (const command of commands) {
    for (let i = 1; i + 1 < command.length; i += 2) bounds.add(command[i], command[i + 1]);
  }
  return bounds.getRectangle();
}

/** In the library's enlarged units. */
const BOX_TOLERANCE = 2;

function isSameBox(one: LibraryBox, other: LibraryBox): boolean {
  const sides = ['fLeft', 'fTop', 'fRight', 'fBottom'] as const;
  return sides.every(side => Math.abs(one[side] - other[side]) <= BOX_TOLERANCE);
}

/** In widths of the stroke: nobody sees more of it. */
const SMALLEST_DETAIL = 1 / 200;

/**
 * A path that lies within its own stroke, without the steps that can't be seen of it: the library needs minutes for a
 * hundred of them, or never ends.
 */
function withoutHairs(commands: readonly LibraryCommand[], halfWidth: number): readonly LibraryCommand[] {
  const { width, height } = boxOf(commands);
  if (Math.max(width, height) > 2 * halfWidth) return commands;
  const least = 2 * halfWidth * SMALLEST_DETAIL;
  let [x, y] = [0, 0];
  let isDrawn = false;
  return commands.filter((command, index) => {
    const [verb, ...numbers] = command;
    if (verb === PATH_VERB.closePath) return true;
    const values = verb === CONIC_VERB ? numbers.slice(0, -1) : numbers;
    const isStart = verb === PATH_VERB.moveTo;
    const isFar = values.some((value, i) => i % 2 === 1 && Math.hypot(values[i - 1] - x, value - y) >= least);
    const next = commands[index + 1]?.[0];
    const isEnd = next === undefined || next === PATH_VERB.moveTo || next === PATH_VERB.closePath;
    // Something is left of each line, however short.
    if (!isStart && !isFar && (isDrawn || !isEnd)) return false;
    [x, y] = values.slice(-2);
    isDrawn = !isStart;
    return true;
  });
}

/** Beyond this the library's 32-bit numbers get too coarse for it. */
const LARGEST_WORKING_EXTENT = 2 ** 16;
const ATTEMPTS = 4;

/**
 * The library strokes to within a quarter of a unit, far too coarse for millimetres. So it works on an enlarged path
 * around the origin. Where it fails, mostly because edges nearly coincide, another size may do.
 */
function strokeEnlarged(
  given: readonly LibraryCommand[],
  halfWidth: number,
  work: (path: LibraryPath, scale: number) => void,
): PathCommand[] {
  const commands = withoutHairs(given, halfWidth);
  const { center, width, height } = boxOf(commands);
  const isTight = hasTightCurves(commands, halfWidth);
  const extent = Math.max(width, height) / 2 + 2 * halfWidth;
  let scale = 256;
  while (extent * scale > LARGEST_WORKING_EXTENT) scale /= 2;
  for (let attempt = 1; ; attempt++, scale *= 0.83) {
    const enlarge = new Matrix().translate(-center.x, -center.y).scale(scale, scale);
    const path = getPathKit().FromCmds(mapCommands(commands, enlarge));
    try {
      work(path, scale);
      if (isTight) checked(path.simplify(), 'simplified');
      const outline = fromLibraryCommandList(mapCommands(path.toCmds(), enlarge.invert()));
      const sound = isTight ? dropFalseContours(outline, commands, halfWidth) : outline;
      return path.getFillTypeString() === PATH_FILL_RULE.EVENODD ? unifyWinding(sound) : sound;
    } catch (error) {
      if (attempt === ATTEMPTS) throw error;
    } finally {
      path.delete();
    }
  }
}

/** Works on what lies apart by itself: for a long text, the library takes a fraction of the time. */
function forEachIsland(
  commands: readonly LibraryCommand[],
  margin: number,
  work: (island: LibraryCommand[]) => PathCommand[],
): PathCommand[] {
  const islands = separate(contoursOf(commands, margin));
  return islands.flatMap(contours => work(contours.flatMap(contour => contour.commands)));
}

/** How far a stroke goes from its path: a square cap's corner beyond half the width, the tip of a mitre maybe much more. */
function reachOf(halfWidth: number, { join, miter_limit: miterLimit = 4 }: LibraryStrokeOptions = {}): number {
  const { ROUND, BEVEL } = getPathKit().StrokeJoin;
  return halfWidth * (join === ROUND || join === BEVEL ? 1.5 : Math.max(1.5, miterLimit));
}

export function strokeCommands(commands: LibraryCommand[], settings: StrokeSettings): PathCommand[] {
  const options = toStrokeOptions(settings);
  const width = options.width || 1;
  return forEachIsland(commands, reachOf(width / 2, options), island =>
    strokeEnlarged(island, width / 2, (path, scale) => {
      checked(path.stroke({ ...options, width: width * scale }), 'stroked');
      if (settings.simplifyIntersect) checked(path.simplify(), 'simplified');
    }),
  );
}

export interface PathOffsetOptions {
  matrix?: MatrixLike | null;
  /** Grows the path by this much, or shrinks it when negative. */
  offset?: number;
  strokeOpts?: LibraryStrokeOptions;
  /** Tells which contours are holes; without it, those that run the other way. */
  fillRule?: PathFillRule;
}

export function offsetCommands(
  commands: LibraryCommand[],
  { matrix, offset = 0, strokeOpts, fillRule }: PathOffsetOptions = {},
): PathCommand[] {
  const placed = matrix ? mapCommands(commands, matrix) : commands;
  if (!offset) return fromLibraryCommandList(placed);
  const { PathOp, FillType } = getPathKit();
  return forEachIsland(placed, reachOf(Math.abs(offset), strokeOpts), island => {
    const { width, height } = boxOf(island);
    if (-2 * offset >= Math.min(width, height)) return [];
    return strokeEnlarged(island, Math.abs(offset), (path, scale) => {
      const stroke = path.copy();
      if (fillRule === PATH_FILL_RULE.EVENODD) path.setFillType(FillType.EVENODD);
      try {
        checked(stroke.stroke({ ...strokeOpts, width: 2 * Math.abs(offset) * scale }), 'stroked');
        if (offset < 0) checked(path.simplify(), 'simplified');
        checked(path.op(stroke, offset > 0 ? PathOp.UNION : PathOp.DIFFERENCE), 'offset');
        // Now and then the library loses a contour and says nothing.
        if (offset > 0 && !isSameBox(path.computeTightBounds(), stroke.computeTightBounds())) checked(null, 'offset');
      } finally {
        stroke.delete();
      }
    });
  });
}
