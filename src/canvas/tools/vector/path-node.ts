import { customAlphabet } from 'nanoid';
import { mirrorPoint } from '@/geometry/bezier';
import {
  getControlPointType,
  PATH_CONTROL_POINT_TYPE,
  type PathControlPointType,
  type PathNode,
} from '@/geometry/path-edit-data';
import type { PointLike } from '@/geometry/point';
import { defaultAsymmetricControlPoints, defaultControlPoints } from '../../model/shapes/handles';
import type { PathListNode, PathNodeList } from './path-node-list';

type Pair<T> = [incoming: T, outgoing: T];

/**
 * An anchor of a path that is being edited, in the viewport's coordinates. It never changes: whoever changes an anchor
 * gives its place in the contour another one. So each step of the history holds the whole path and costs next to nothing.
 */
export interface PathNodeData {
  readonly id: string;
  readonly position: Readonly<PointLike>;
  /** The incoming handle shapes the segment before the anchor, the outgoing one the segment after it. */
  readonly controlPoints: Readonly<Pair<Readonly<PointLike> | null>>;
  readonly cpIds: Readonly<Pair<string | null>>;
  readonly cpType: PathControlPointType;
}

export type PathNodeEntry = PathListNode<PathNodeData>;
export type Contour = PathNodeList<PathNodeData>;

/** The anchor as it was when a step was recorded, and where it stood in its contour. */
export interface NodeLog {
  data: PathNodeData;
  prevNodeTag?: string;
  nextNodeTag?: string;
  headTag?: string;
}

const ALPHABET = '0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz';
const session = customAlphabet(ALPHABET, 12)();
let count = 0;
/** Without the underscore, which joins two ids to the tag of a handle or a segment. A path may need thousands at once. */
const newNodeId = () => `${session}${(count++).toString(36)}`;

export const INCOMING = 0;
export const OUTGOING = 1;
export type HandleSlot = typeof INCOMING | typeof OUTGOING;
const CORNER = PATH_CONTROL_POINT_TYPE.STRAIGHT;
const otherSlot = (slot: HandleSlot): HandleSlot => (slot === INCOMING ? OUTGOING : INCOMING);

const copyPoint = (point: PointLike | null) => point && { x: point.x, y: point.y };

type Handles = Readonly<Pair<Readonly<PointLike> | null>>;

/** Thousands of corners share it. */
const NONE: readonly [null, null] = [null, null];

/** Without a type, the one that the handles satisfy. */
export function createPathNode(
  { x, y }: PointLike,
  handles: Handles = NONE,
  cpType?: PathControlPointType,
): PathNodeData {
  return { id: newNodeId(), position: { x, y }, ...handlesAt({ x, y }, handles, cpType) };
}

export function setHandles(entry: PathNodeEntry, handles: Handles, cpType?: PathControlPointType): void {
  const { id, position } = entry.value;
  entry.value = { id, position, ...handlesAt(position, handles, cpType) };
}

function handlesAt(
  position: PointLike,
  [incoming, outgoing]: Handles,
  cpType?: PathControlPointType,
): Omit<PathNodeData, 'id' | 'position'> {
  if (!incoming && !outgoing) return { controlPoints: NONE, cpIds: NONE, cpType: cpType ?? CORNER };
  return {
    controlPoints: [copyPoint(incoming), copyPoint(outgoing)],
    cpIds: [incoming && newNodeId(), outgoing && newNodeId()],
    cpType: cpType ?? typeOfHandles(position, [incoming, outgoing]),
  };
}

function typeOfHandles(position: PointLike, [incoming, outgoing]: Handles): PathControlPointType {
  if (!incoming && !outgoing) return CORNER;
  if (!incoming || !outgoing) return PATH_CONTROL_POINT_TYPE.NO_MIRRORING;
  return getControlPointType({ position, controlPoints: [incoming, outgoing] })!;
}

/** With a handle elsewhere, or without it. The other one stays what it is. */
function withHandle({ controlPoints, cpIds, ...node }: PathNodeData, slot: HandleSlot, to: PointLike | null) {
  const put = <T>([incoming, outgoing]: Readonly<Pair<T>>, value: T): Pair<T> =>
    slot === INCOMING ? [value, outgoing] : [incoming, value];
  return { ...node, controlPoints: put(controlPoints, copyPoint(to)), cpIds: to ? cpIds : put(cpIds, null) };
}

export function setHandle(entry: PathNodeEntry, slot: HandleSlot, to: PointLike): void {
  entry.value = withHandle(entry.value, slot, to);
}

export function removeHandle(entry: PathNodeEntry, slot: HandleSlot): void {
  const node = withHandle(entry.value, slot, null);
  const isCorner = !node.controlPoints[INCOMING] && !node.controlPoints[OUTGOING];
  entry.value = { ...node, cpType: isCorner ? CORNER : PATH_CONTROL_POINT_TYPE.NO_MIRRORING };
}

export function moveNode(entry: PathNodeEntry, { x, y }: PointLike): void {
  const { position, controlPoints, ...node } = entry.value;
  const [dx, dy] = [x - position.x, y - position.y];
  const move = (handle: PointLike | null) => handle && { x: handle.x + dx, y: handle.y + dy };
  const [incoming, outgoing] = controlPoints;
  entry.value = { ...node, position: { x, y }, controlPoints: [move(incoming), move(outgoing)] };
}

/** Moves one handle; the other one follows as the anchor's type ties them. */
export function moveHandle(entry: PathNodeEntry, slot: HandleSlot, to: PointLike): void {
  const { controlPoints, cpType, position } = entry.value;
  const other = controlPoints[otherSlot(slot)];
  setHandle(entry, slot, to);
  if (other) setHandle(entry, otherSlot(slot), followHandle(cpType, to, other, position));
}

function followHandle(type: PathControlPointType, moved: PointLike, other: PointLike, anchor: PointLike): PointLike {
  if (type === PATH_CONTROL_POINT_TYPE.MIRROR_ANGLE_AND_LENGTH) {
    const { x, y } = mirrorPoint(moved, anchor);
    return { x, y };
  }
  const length = Math.hypot(moved.x - anchor.x, moved.y - anchor.y);
  if (type !== PATH_CONTROL_POINT_TYPE.MIRROR_ANGLE || !length) return other;
  const factor = Math.hypot(other.x - anchor.x, other.y - anchor.y) / length;
  return { x: anchor.x + (anchor.x - moved.x) * factor, y: anchor.y + (anchor.y - moved.y) * factor };
}

/** Handles for an anchor that gets a type it had none for; they run as its neighbours lie. */
function handlesForType(type: PathControlPointType, { prev, next, value }: PathNodeEntry): Pair<PointLike | null> {
  if (type === CORNER) return [null, null];
  const before = (prev ?? next)?.value.position;
  const after = (next ?? prev)?.value.position;
  const isSymmetric = type === PATH_CONTROL_POINT_TYPE.MIRROR_ANGLE_AND_LENGTH;
  const { cp1, cp2 } = (isSymmetric ? defaultControlPoints : defaultAsymmetricControlPoints)(
    before,
    value.position,
    after,
  );
  return [cp1, cp2];
}

const RELAXED: Partial<Record<PathControlPointType, PathControlPointType[]>> = {
  MIRROR_ANGLE_AND_LENGTH: ['MIRROR_ANGLE', 'NO_MIRRORING'],
  MIRROR_ANGLE: ['NO_MIRRORING'],
};

/** Loosening the tie keeps the handles; any other change makes new ones. */
export function changeNodeType(entry: PathNodeEntry, type: PathControlPointType): void {
  if (RELAXED[entry.value.cpType]?.includes(type)) entry.value = { ...entry.value, cpType: type };
  else setHandles(entry, handlesForType(type, entry), type);
}

export function logNode({ value, prev, next, list }: PathNodeEntry): NodeLog {
  return {
    data: value,
    prevNodeTag: prev?.value.id,
    nextNodeTag: next?.value.id,
    headTag: list?.head?.value.id,
  };
}

const isSamePoint = (a: PointLike | null, b: PointLike | null) => a === b || (a?.x === b?.x && a?.y === b?.y);

/** Whether two anchors and their handles shape the same outline. */
export const isSamePlace = (a: PathNodeData, b: PathNodeData): boolean =>
  a === b ||
  (isSamePoint(a.position, b.position) &&
    [INCOMING, OUTGOING].every(slot => isSamePoint(a.controlPoints[slot], b.controlPoints[slot])));

// ---- to and from path data

export const closesContour = (first: PathNodeData, last: PathNodeData) => isSamePoint(first.position, last.position);

/** Path data keeps a handle on the anchor itself where there is none; here it counts only where it shapes a curve. */
export function readContour(nodes: readonly PathNode[], place: (point: PointLike) => PointLike): PathNodeData[] {
  const handleOf = (index: number, slot: HandleSlot): PointLike | null => nodes[index]?.controlPoints?.[slot] ?? null;
  const isIdle = (index: number, slot: HandleSlot) => {
    const handle = handleOf(index, slot);
    return !handle || isSamePoint(handle, nodes[index].position);
  };
  const last = nodes.length - 1;
  const isClosed = last > 0 && isSamePoint(nodes[0].position, nodes[last].position);
  const shapes = (index: number, slot: HandleSlot): boolean => {
    if (isClosed && index === 0 && slot === INCOMING) return shapes(last, INCOMING);
    if (isClosed && index === last && slot === OUTGOING) return shapes(0, OUTGOING);
    const neighbour = slot === INCOMING ? index - 1 : index + 1;
    return !isIdle(index, slot) || (!!nodes[neighbour] && !isIdle(neighbour, otherSlot(slot)));
  };
  return nodes.map((node, index) => {
    const handle = (slot: HandleSlot) => {
      const point = handleOf(index, slot);
      return point && shapes(index, slot) ? place(point) : null;
    };
    return createPathNode(place(node.position), [handle(INCOMING), handle(OUTGOING)]);
  });
}

/** An absent handle leaves its segment to the other one alone. */
export function toPathNode({ position, controlPoints, cpType }: PathNodeData): PathNode {
  const [incoming, outgoing] = controlPoints.map(handle => handle ?? undefined);
  return { position, controlPoints: [incoming, outgoing] as PathNode['controlPoints'], cpType };
}
