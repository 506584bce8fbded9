import { contoursOf, separate } from './islands';
import {
  boxOfCommands,
  CONIC_VERB,
  fromLibraryCommandList,
  mapLibraryCommands,
  PATH_VERB,
  type LibraryCommand,
} from './library-commands';
import { Matrix, type MatrixLike } from './matrix';
import type { PathCommand } from './path-command';
import {
  checked,
  getPathKit,
  PATH_FILL_RULE,
  type LibraryBox,
  type LibraryEnum,
  type LibraryPath,
  type LibraryStrokeOptions,
  type PathFillRule,
} from './path-kit';
import { dropFalseContours, hasTightCurves } from './tight-strokes';
import { unifyWinding } from './winding';

export interface StrokeSettings {
  width?: number | null;
  cap?: string | null;
  join?: string | null;
  miterLimit?: number | null;
  /** Removes where the outline of a stroke overlaps itself. */
  simplifyIntersect?: boolean;
}

function toCap(name: string): LibraryEnum {
  const { StrokeCap } = getPathKit();
  if (name === 'round') return StrokeCap.ROUND;
  return name === 'square' ? StrokeCap.SQUARE : StrokeCap.BUTT;
}

function toJoin(name: string): LibraryEnum {
  const { StrokeJoin } = getPathKit();
  if (name === 'bevel') return StrokeJoin.BEVEL;
  return name === 'round' ? StrokeJoin.ROUND : StrokeJoin.MITER;
}

export function toStrokeOptions(settings?: StrokeSettings | null): LibraryStrokeOptions {
  const options: LibraryStrokeOptions = {};
  if (settings?.width != null) options.width = settings.width;
  if (settings?.cap != null) options.cap = toCap(settings.cap);
  if (settings?.join != null) options.join = toJoin(settings.join);
  if (settings?.miterLimit != null) options.miter_limit = settings.miterLimit;
  return options;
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
  const placed = matrix ? mapLibraryCommands(commands, matrix) : commands;
  if (!offset) return fromLibraryCommandList(placed);
  const { PathOp, FillType } = getPathKit();
  return forEachIsland(placed, reachOf(Math.abs(offset), strokeOpts), island => {
    const { width, height } = boxOfCommands(island);
    if (-2 * offset >= Math.min(width, height)) return [];
    return strokeEnlarged(island, Math.abs(offset), (path, scale) => {
      const stroke = path.copy();
      if (fillRule === PATH_FILL_RULE.EVENODD) path.setFillType(FillType.EVENODD);
      try {
        checked(stroke.stroke({ ...strokeOpts, width: 2 * Math.abs(offset) * scale }), 'stroked');
        if (offset < 0) checked(path.simplify(), 'simplified');
        checked(path.op(stroke, offset > 0 ? PathOp.UNION : PathOp.DIFFERENCE), 'offset');
        // Now and then the library loses a contour and says nothing.
        if (offset > 0 && !isSameBox(path.computeTightBounds(), stroke.computeTightBounds()))
          throw new Error('The path could not be offset');
      } finally {
        stroke.delete();
      }
    });
  });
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
  const { width, height } = boxOfCommands(commands);
  if (Math.max(width, height) > 2 * halfWidth) return commands;
  const least = 2 * halfWidth * SMALLEST_DETAIL;
  const kept: LibraryCommand[] = [];
  let [x, y] = [0, 0];
  let isDrawn = false;
  for (const [index, command] of commands.entries()) {
    const [verb, ...values] = command;
    const isStart = verb === PATH_VERB.moveTo;
    if (verb !== PATH_VERB.closePath) {
      const points = verb === CONIC_VERB ? values.slice(0, -1) : values;
      const isSeen = points.some((_, i) => i % 2 === 0 && Math.hypot(points[i] - x, points[i + 1] - y) >= least);
      // Something is left of each line, however short.
      if (!isStart && !isSeen && (isDrawn || !endsLine(commands[index + 1]))) continue;
      [x, y] = points.slice(-2);
      isDrawn = !isStart;
    }
    kept.push(command);
  }
  return kept;
}

const endsLine = (next: LibraryCommand | undefined): boolean =>
  !next || next[0] === PATH_VERB.moveTo || next[0] === PATH_VERB.closePath;

/** Beyond this the library's 32-bit numbers get too coarse for it. */
const LARGEST_WORKING_EXTENT = 2 ** 16;
const LARGEST_SCALE = 256;
const ATTEMPTS = 4;
/** The next attempt's scale, in parts of the last one. */
const NEXT_SCALE = 0.83;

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
  const { center, width, height } = boxOfCommands(commands);
  const isTight = hasTightCurves(commands, halfWidth);
  const extent = Math.max(width, height) / 2 + 2 * halfWidth;
  let scale = LARGEST_SCALE;
  while (extent * scale > LARGEST_WORKING_EXTENT) scale /= 2;
  for (let attempt = 1; ; attempt++, scale *= NEXT_SCALE) {
    const enlarge = new Matrix().translate(-center.x, -center.y).scale(scale, scale);
    const path = getPathKit().FromCmds(mapLibraryCommands(commands, enlarge));
    try {
      work(path, scale);
      if (isTight) checked(path.simplify(), 'simplified');
      const outline = fromLibraryCommandList(mapLibraryCommands(path.toCmds(), enlarge.invert()));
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
