import {
  type ClipperLibWrapper,
  ClipType,
  EndType,
  JoinType,
  loadNativeClipperLibInstanceAsync,
  NativeClipperLibRequestedFormat,
  PolyFillType,
} from 'js-angusj-clipper';

export interface Point {
  x: number;
  y: number;
}
type Path = Point[];
/** The outline of one element. */
type Group = Path[];

export type ClipTypeName = 'intersection' | 'union' | 'difference' | 'xor';
export type JoinTypeName = 'square' | 'round' | 'miter';
export type EndTypeName = 'closedPolygon' | 'closedLine' | 'openButt' | 'openSquare' | 'openRound';

const CLIP_TYPES: Record<ClipTypeName, ClipType> = {
  intersection: ClipType.Intersection,
  union: ClipType.Union,
  difference: ClipType.Difference,
  xor: ClipType.Xor,
};
const JOIN_TYPES: Record<JoinTypeName, JoinType> = {
  square: JoinType.Square,
  round: JoinType.Round,
  miter: JoinType.Miter,
};
const END_TYPES: Record<EndTypeName, EndType> = {
  closedPolygon: EndType.ClosedPolygon,
  closedLine: EndType.ClosedLine,
  openButt: EndType.OpenButt,
  openSquare: EndType.OpenSquare,
  openRound: EndType.OpenRound,
};

/** Elements are combined on a grid of a thousandth of a millimetre. */
const BOOLEAN_SCALE = 1000;

let library: Promise<ClipperLibWrapper> | undefined;
const clipper = () =>
  (library ??= loadNativeClipperLibInstanceAsync(NativeClipperLibRequestedFormat.WasmWithAsmJsFallback));

const scalePath = (path: Path, scale: number): Path =>
  path.map(({ x, y }) => ({ x: Math.round(x * scale), y: Math.round(y * scale) }));

/** Negative when the path turns the other way, as holes do. */
function signedArea(points: Path): number {
  let sum = 0;
  let previous = points[points.length - 1];
  for (const point of points) {
    sum += (previous.x + point.x) * (previous.y - point.y);
    previous = point;
  }
  return sum / 2;
}

/** The size of a closed path's area, to six decimals. */
export function area({ points }: { points: Path }): number {
  return points.length < 3 ? 0 : Math.round(Math.abs(signedArea(points)) * 1e6) / 1e6;
}

const withArea = (paths: Group) => paths.filter(points => area({ points }) > 0);

async function clip(type: ClipTypeName, subject: Group, other: Group): Promise<Group> {
  const data = withArea(subject);
  const clipData = withArea(other);
  if (!data.length && !clipData.length) return [];
  return (
    (await clipper()).clipToPaths({
      clipType: CLIP_TYPES[type],
      subjectInputs: [{ data, closed: true }],
      clipInputs: [{ data: clipData }],
      subjectFillType: PolyFillType.EvenOdd,
      clipFillType: PolyFillType.EvenOdd,
    }) ?? []
  );
}

/** Each later group is combined with what the earlier ones gave. */
async function fold(type: ClipTypeName, [first = [], ...others]: Group[]): Promise<Group> {
  let result = first;
  for (const group of others) result = await clip(type, group, result);
  return result;
}

/** Path data of closed paths; "M0,0" when there are none. */
export function writePaths(paths: Group, scale = 1): string {
  const text = paths
    .filter(path => path.length > 0)
    .map(path => `M${path.map(({ x, y }) => `${x / scale}, ${y / scale}`).join('L')}Z`)
    .join('');
  return text || 'M0,0';
}

/** What the groups cover together, filled by the even-odd rule, and how much that is. */
export async function unitePolygons(groups: Group[]): Promise<{ dPath: string; area: number }> {
  const scaled = groups.map(group => group.map(path => scalePath(path, BOOLEAN_SCALE)));
  // One group alone has to be taken apart where it crosses itself, too.
  const united = await fold('union', [[], ...scaled]);
  const size = united.reduce((sum, path) => sum + signedArea(path), 0);
  return { dPath: writePaths(united, BOOLEAN_SCALE), area: Math.abs(size) / BOOLEAN_SCALE ** 2 };
}

export async function boolCalculate({
  type,
  info,
}: {
  type: ClipTypeName;
  info?: { pointsList?: Group[]; bottomIndex?: number };
}): Promise<string> {
  if (!info?.pointsList) return '';
  const groups = info.pointsList.map(group => group.map(path => scalePath(path, BOOLEAN_SCALE)));
  if (type !== 'difference') return writePaths(await fold(type, groups), BOOLEAN_SCALE);
  const [subject = []] = groups.splice(info.bottomIndex ?? 0, 1);
  return writePaths(await clip('difference', subject, await fold('union', groups)), BOOLEAN_SCALE);
}

export interface OffsetOptions {
  joinType?: JoinTypeName;
  endType?: EndTypeName;
  pointScale?: number;
  offsetScale?: number;
  offset?: number;
}

/** The offset paths in scaled units; nothing when they can't be offset. */
export async function scaleOffsetPoints({
  pointsList,
  options: { joinType = 'round', endType = 'closedPolygon', pointScale = 1, offsetScale = 1, offset = 2 } = {},
}: {
  pointsList: Group;
  options?: OffsetOptions;
}): Promise<Group | undefined> {
  return (await clipper()).offsetToPaths({
    delta: offset / offsetScale,
    arcTolerance: 0.25,
    miterLimit: 2,
    offsetInputs: [
      {
        joinType: JOIN_TYPES[joinType],
        endType: END_TYPES[endType],
        data: pointsList.map(path => scalePath(path, pointScale)),
      },
    ],
  });
}
