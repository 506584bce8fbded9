import { BezierCurveUtil, pointDistance } from '@/geometry/bezier';
import { PathEditData, type PathNode } from '@/geometry/path-edit-data';
import type { PointLike } from '@/geometry/point';
import {
  closesContour,
  createPathNode,
  INCOMING,
  isSamePlace,
  logNode,
  OUTGOING,
  readContour,
  removeHandle,
  setHandle,
  setHandles,
  toPathNode,
  type Contour,
  type HandleSlot,
  type NodeLog,
  type PathNodeData,
  type PathNodeEntry,
} from './path-node';
import { PathNodeList } from './path-node-list';

/** The nodes of every contour; a closed one repeats its first node at the end. Never changed once taken. */
export type ContourSnapshot = readonly (readonly PathNodeData[])[];

export function hasSameOutline(one: ContourSnapshot, other: ContourSnapshot): boolean {
  const isSame = (a: readonly PathNodeData[], b: readonly PathNodeData[] | undefined) =>
    a.length === b?.length && a.every((node, i) => isSamePlace(node, b[i]));
  return one.length === other.length && one.every((nodes, i) => isSame(nodes, other[i]));
}

/** Neighbours, and the two ends of a contour, that a hand brings as near as this become one; in screen pixels. */
export const MERGE_DISTANCE = 5;
/**
 * Numbers mean just what they say: only what they put in one place becomes one. That is as near, in millimetres, as places
 * can lie whose numbers look the same in thousandths of an inch.
 */
export const SAME_PLACE = 0.02;

const bezier = new BezierCurveUtil();

function takeHandle(node: PathNodeEntry, from: PathNodeEntry, slot: HandleSlot): void {
  const handles: [PointLike | null, PointLike | null] = [...node.value.controlPoints];
  const handle = from.value.controlPoints[slot];
  if (!handle && !handles[slot]) return;
  handles[slot] = handle;
  setHandles(node, handles);
}

/** The end of an open contour that lies opposite to this one. */
function otherFreeEnd(node: PathNodeEntry): PathNodeEntry | null {
  const { list } = node;
  if (!list || list.isClosed || list.length < 2) return null;
  if (node === list.end) return list.head;
  return node === list.head ? list.end : null;
}

/** A path taken apart into the anchors of its contours. It knows nothing of how they are shown. */
export class EditedPath {
  pointLinkList: Contour[] = [];
  /** Made for the first that is asked for: a long path is there sooner without it. */
  #nodes: Map<string, PathNodeEntry> | undefined;

  /** The path of an element; `place` brings its points into the viewport's coordinates. */
  read(contours: readonly (readonly PathNode[])[], place: (point: PointLike) => PointLike = point => point): void {
    this.restore(contours.filter(nodes => nodes.length).map(nodes => readContour(nodes, place)));
  }

  snapshot(): ContourSnapshot {
    return this.#contours.map(list => list.toJSON());
  }

  restore(contours: ContourSnapshot): void {
    this.pointLinkList = contours.map(nodes => PathNodeList.create(nodes, closesContour));
    this.#nodes = undefined;
  }

  get #contours(): Contour[] {
    return this.pointLinkList.filter(({ length }) => length > 0);
  }
  get isEmpty(): boolean {
    return this.nodeCount === 0;
  }
  get nodeCount(): number {
    return this.pointLinkList.reduce((sum, { length }) => sum + length, 0);
  }

  *nodes(): Generator<PathNodeEntry> {
    for (const list of this.pointLinkList) yield* list;
  }

  node(id: string | null | undefined): PathNodeEntry | undefined {
    if (!id) return undefined;
    if (!this.#nodes) {
      this.#nodes = new Map();
      for (const node of this.nodes()) this.#nodes.set(node.value.id, node);
    }
    return this.#nodes.get(id);
  }

  logs(nodes: Iterable<PathNodeEntry> = this.nodes()): Record<string, NodeLog> {
    return Object.fromEntries([...nodes].map(node => [node.value.id, logNode(node)]));
  }

  // ---- changes

  /** A new anchor beside the given one, or the first of a new contour. */
  add(data: PathNodeData, beside?: { before?: PathNodeEntry; after?: PathNodeEntry }): PathNodeEntry {
    const node = PathNodeList.createNode(data);
    const { before, after } = beside ?? {};
    if (before) before.list!.insertPrev(before, node);
    else if (after) after.list!.insertNext(after, node);
    else {
      const list = new PathNodeList<PathNodeData>();
      list.insert(node);
      this.pointLinkList = [...this.#contours, list];
    }
    this.#nodes?.set(data.id, node);
    return node;
  }

  remove(node: PathNodeEntry, relink = true): void {
    const { list } = node;
    if (!list) return;
    // A ring that is opened begins behind the gap.
    if (!relink) list.beginWith(node);
    list.delete(node, relink);
    this.#nodes?.delete(node.value.id);
    this.pointLinkList = this.#contours;
  }

  /** The anchor of a segment's later end and its earlier end. */
  splitSegment(start: PathNodeEntry, end: PathNodeEntry, at: PointLike): PathNodeEntry {
    const h1 = start.value.controlPoints[OUTGOING];
    const h2 = end.value.controlPoints[INCOMING];
    const curve = [start.value.position, h1, h2, end.value.position].filter(point => point !== null);
    if (curve.length < 3 || BezierCurveUtil.isBezierDegenerateToLine(curve))
      return this.add(createPathNode(at), { before: end });
    const levels = bezier.calculateControlPoints(bezier.computeT(curve, at), curve);
    const [first] = levels;
    if (h1 && h2) {
      setHandle(start, OUTGOING, first[0]);
      setHandle(end, INCOMING, first[2]);
    } else if (h1) removeHandle(start, OUTGOING);
    else removeHandle(end, INCOMING);
    const [incoming, outgoing] = levels[levels.length - 2];
    return this.add(createPathNode(at, [incoming, outgoing]), { before: end });
  }

  /**
   * Joins anchors that were moved onto their neighbours, or nearer than `reach`, and closes a contour whose ends were
   * brought together. The moved anchors stay, and shape the segments of those whose place they take. Answers the anchors
   * that are gone, as they were.
   */
  mergeOverlapping(moved: readonly PathNodeEntry[], reach: number): Record<string, NodeLog> {
    const gone: Record<string, NodeLog> = {};
    const drop = (node: PathNodeEntry, relink: boolean) => {
      gone[node.value.id] = logNode(node);
      this.remove(node, relink);
    };
    const isNear = (a: PathNodeEntry, b: PathNodeEntry) => pointDistance(a.value.position, b.value.position) < reach;
    for (const node of moved) {
      const { list, prev, next } = node;
      if (!list) continue;
      const otherEnd = otherFreeEnd(node);
      if (otherEnd && isNear(node, otherEnd)) {
        takeHandle(node, otherEnd, node === list.end ? INCOMING : OUTGOING);
        drop(otherEnd, false);
        list.close();
      }
      for (const neighbour of new Set([prev, next])) {
        if (!neighbour?.list || neighbour === node || !isNear(neighbour, node)) continue;
        takeHandle(node, neighbour, neighbour === prev ? INCOMING : OUTGOING);
        drop(neighbour, true);
      }
    }
    return gone;
  }

  /** Takes the segment before an anchor out of its contour. Free ends go with it and are answered. */
  cut(end: PathNodeEntry): PathNodeEntry[] {
    const start = end.prev!;
    const list = end.list!;
    const freeEnds = [end, start].filter(node => !node.prev || !node.next);
    if (freeEnds.length) {
      for (const node of freeEnds) this.remove(node, false);
      return freeEnds;
    }
    if (list.isClosed) {
      list.beginWith(end);
      list.disconnect();
      return [];
    }
    const nodes = list.toJSON();
    const at = nodes.indexOf(end.value);
    const parts = [nodes.slice(0, at), nodes.slice(at)].map(part => PathNodeList.create(part));
    this.pointLinkList = [...this.pointLinkList.filter(other => other !== list), ...parts];
    for (const part of parts) for (const node of part) this.#nodes?.set(node.value.id, node);
    return [];
  }

  // ---- writing back

  /** Contours of a single anchor draw nothing, nor do straight pairs whose anchors are no farther apart than given. */
  toPathString(shortest?: number): string {
    const lists = this.pointLinkList.filter(({ length, end, head }) => {
      if (length < 2) return false;
      if (length > 2 || shortest === undefined) return true;
      const pair = [end!.value, head!.value];
      const [a, b] = pair.map(({ position }) => position);
      return (
        pair.some(({ controlPoints }) => controlPoints.some(Boolean)) || Math.hypot(a.x - b.x, a.y - b.y) > shortest
      );
    });
    const data = new PathEditData();
    data.setPoints(lists.map(list => list.toJSON().map(toPathNode)));
    return data.toString();
  }
}
