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

/** An anchor of a path that is being edited, in the viewport's coordinates. */
export interface PathNodeData {
  id: string;
  position: PointLike;
  /** The incoming handle shapes the segment before the anchor, the outgoing one the segment after it. */
  controlPoints: Pair<PointLike | null>;
  cpIds: Pair<string | null>;
  cpType: PathControlPointType;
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
const otherSlot = (slot: HandleSlot): HandleSlot => (slot === INCOMING ? OUTGOING : INCOMING);

const copyPoint = (point: PointLike | null) => point && { x: point.x, y: point.y };

export function cloneNode({ id, position, controlPoints, cpIds, cpType }: PathNodeData): PathNodeData {
  return {
    id,
    position: { x: position.x, y: position.y },
    controlPoints: [copyPoint(controlPoints[INCOMING]), copyPoint(controlPoints[OUTGOING])],
    cpIds: [...cpIds],
    cpType,
  };
}

const isSame = (a: PointLike | null, b: PointLike | null) => a === b || (!!a && !!b && a.x === b.x && a.y === b.y);

export function isSameNode(a: PathNodeData, b: PathNodeData): boolean {
  return (
    isSame(a.position, b.position) &&
    a.cpType === b.cpType &&
    [INCOMING, OUTGOING].every(
      slot => a.cpIds[slot] === b.cpIds[slot] && isSame(a.controlPoints[slot], b.controlPoints[slot]),
    )
  );
}

export function createPathNode(
  position: PointLike,
  handles: Pair<PointLike | null> = [null, null],
  cpType?: PathControlPointType,
): PathNodeData {
  const data: PathNodeData = {
    id: newNodeId(),
    position: { x: position.x, y: position.y },
    controlPoints: [null, null],
    cpIds: [null, null],
    cpType: PATH_CONTROL_POINT_TYPE.STRAIGHT,
  };
  setHandles(data, handles, cpType);
  return data;
}

/** Without a type, the one that the handles satisfy. */
export function setHandles(
  node: PathNodeData,
  [incoming, outgoing]: Pair<PointLike | null>,
  cpType?: PathControlPointType,
): void {
  node.controlPoints = [copyPoint(incoming), copyPoint(outgoing)];
  node.cpIds = [incoming && newNodeId(), outgoing && newNodeId()];
  node.cpType = cpType ?? typeOfHandles(node);
}

function typeOfHandles({ position, controlPoints: [incoming, outgoing] }: PathNodeData): PathControlPointType {
  if (!incoming && !outgoing) return PATH_CONTROL_POINT_TYPE.STRAIGHT;
  if (!incoming || !outgoing) return PATH_CONTROL_POINT_TYPE.NO_MIRRORING;
  return getControlPointType({ position, controlPoints: [incoming, outgoing] })!;
}

export function removeHandle(node: PathNodeData, slot: HandleSlot): void {
  node.controlPoints[slot] = null;
  node.cpIds[slot] = null;
  node.cpType = typeOfHandles(node);
  if (node.cpType !== PATH_CONTROL_POINT_TYPE.STRAIGHT) node.cpType = PATH_CONTROL_POINT_TYPE.NO_MIRRORING;
}

export function moveNode(node: PathNodeData, to: PointLike): void {
  const [dx, dy] = [to.x - node.position.x, to.y - node.position.y];
  node.position = { x: to.x, y: to.y };
  for (const handle of node.controlPoints)
    if (handle) {
      handle.x += dx;
      handle.y += dy;
    }
}

/** Moves one handle; the other one follows as the anchor's type ties them. */
export function moveHandle(node: PathNodeData, slot: HandleSlot, to: PointLike): void {
  node.controlPoints[slot] = { x: to.x, y: to.y };
  const other = node.controlPoints[otherSlot(slot)];
  if (other) node.controlPoints[otherSlot(slot)] = followHandle(node.cpType, to, other, node.position);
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
  if (type === PATH_CONTROL_POINT_TYPE.STRAIGHT) return [null, null];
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
  const node = entry.value;
  if (RELAXED[node.cpType]?.includes(type)) node.cpType = type;
  else setHandles(node, handlesForType(type, entry), type);
}

export function logNode({ value, prev, next, list }: PathNodeEntry): NodeLog {
  return {
    data: cloneNode(value),
    prevNodeTag: prev?.value.id,
    nextNodeTag: next?.value.id,
    headTag: list?.head?.value.id,
  };
}

// ---- to and from path data

const isSamePoint = (a: PointLike, b: PointLike) => a.x === b.x && a.y === b.y;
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
