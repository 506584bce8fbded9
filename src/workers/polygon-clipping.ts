/// <reference path="../geometry/clipper2-wasm.d.ts" />
import load from 'clipper2-wasm/dist/es/clipper2z.js';
import type { PathsD } from 'clipper2-wasm/dist/clipper2z';
import type { PointLike } from '@/geometry/point';

type Path = PointLike[];
/** The outline of one element. */
type Group = Path[];

const CLIP_TYPES = { intersection: 'Intersection', union: 'Union', difference: 'Difference', xor: 'Xor' } as const;
const JOIN_TYPES = { square: 'Square', round: 'Round', miter: 'Miter' } as const;
const END_TYPES = {
  closedPolygon: 'Polygon',
  closedLine: 'Joined',
  openButt: 'Butt',
  openSquare: 'Square',
  openRound: 'Round',
} as const;

export type ClipTypeName = keyof typeof CLIP_TYPES;

/** Elements are combined on a grid of a thousandth of a millimetre. */
const BOOLEAN_SCALE = 1000;

type Library = Awaited<ReturnType<typeof load>>;
let library: Promise<Library> | undefined;
const clipper = () => (library ??= load());

function toPaths({ PathsD, MakePathD }: Library, group: Group): PathsD {
  const paths = new PathsD();
  for (const points of group) {
    const path = MakePathD(points.flatMap(({ x, y }) => [x, y]));
    paths.push_back(path);
    path.delete();
  }
  return paths;
}

function readPaths(paths: PathsD): Group {
  return Array.from({ length: paths.size() }, (_, index) => {
    const path = paths.get(index);
    const values = path.view();
    const points = Array.from({ length: values.length / 3 }, (_, at) => ({ x: values[3 * at], y: values[3 * at + 1] }));
    path.delete();
    return points;
  });
}

/** What the library makes of these paths, all in whole numbers. */
async function compute(groups: Group[], work: (module: Library, paths: PathsD[]) => PathsD): Promise<Group> {
  const module = await clipper();
  const given = groups.map(group => toPaths(module, group));
  const made = work(module, given);
  const result = readPaths(made);
  for (const paths of [...given, made]) paths.delete();
  return result;
}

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
  return compute([data, clipData], (module, [subjects, clips]) =>
    module.BooleanOpD(module.ClipType[CLIP_TYPES[type]], module.FillRule.EvenOdd, subjects, clips, 0),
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
  joinType?: keyof typeof JOIN_TYPES;
  endType?: keyof typeof END_TYPES;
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
  return compute([pointsList.map(path => scalePath(path, pointScale))], (module, [paths]) => {
    const [join, end] = [module.JoinType[JOIN_TYPES[joinType]], module.EndType[END_TYPES[endType]]];
    return module.InflatePathsD(paths, offset / offsetScale, join, end, 2, 0, 0.25);
  });
}
