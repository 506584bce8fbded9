import { BezierCurveUtil } from './bezier';
import { NODE_TOLERANCE } from './closed';
import { cubicControl } from './cubics';
import type { PathCommand } from './path-command';
import type { PathData } from './path-data';
import { PathStringWriter, type PathWriterOptions } from './path-writer';
import type { PointLike } from './point';

export const PATH_CONTROL_POINT_TYPE = {
  STRAIGHT: 'STRAIGHT',
  NO_MIRRORING: 'NO_MIRRORING',
  MIRROR_ANGLE: 'MIRROR_ANGLE',
  MIRROR_ANGLE_AND_LENGTH: 'MIRROR_ANGLE_AND_LENGTH',
} as const;
export type PathControlPointType = (typeof PATH_CONTROL_POINT_TYPE)[keyof typeof PATH_CONTROL_POINT_TYPE];

/** A point on the outline with its handles; a handle on the position itself stands for none. */
export interface PathNode {
  position: PointLike;
  /** [incoming, outgoing] */
  controlPoints?: [PointLike, PointLike];
  cpType?: PathControlPointType;
}

const ANGLE_TOLERANCE = (0.001 * Math.PI) / 180;

function point(x: number, y: number): PointLike {
  return { x, y };
}

function endPoint({ values }: PathCommand): PointLike {
  return point(values[values.length - 2], values[values.length - 1]);
}

function isSame(a: PointLike, b: PointLike): boolean {
  return Math.abs(a.x - b.x) < NODE_TOLERANCE && Math.abs(a.y - b.y) < NODE_TOLERANCE;
}

function copyNode(node: PathNode): PathNode {
  const copy: PathNode = { ...node, position: { ...node.position } };
  if (node.controlPoints) copy.controlPoints = [{ ...node.controlPoints[0] }, { ...node.controlPoints[1] }];
  return copy;
}

export function getControlPointType({ position, controlPoints }: PathNode): PathControlPointType | undefined {
  if (!controlPoints) return undefined;
  const [incoming, outgoing] = controlPoints;
  const direction = (handle: PointLike) => Math.atan2(handle.y - position.y, handle.x - position.x);
  const length = (handle: PointLike) => Math.hypot(handle.x - position.x, handle.y - position.y);
  const difference = Math.abs(direction(incoming) - direction(outgoing)) % Math.PI;
  // Rounding may leave the remainder of a straight angle just below π.
  if (Math.min(difference, Math.PI - difference) >= ANGLE_TOLERANCE) return PATH_CONTROL_POINT_TYPE.NO_MIRRORING;
  return Math.abs(length(incoming) - length(outgoing)) < NODE_TOLERANCE
    ? PATH_CONTROL_POINT_TYPE.MIRROR_ANGLE_AND_LENGTH
    : PATH_CONTROL_POINT_TYPE.MIRROR_ANGLE;
}

function setHandles(node: PathNode, incoming: PointLike, outgoing: PointLike): void {
  node.controlPoints = [incoming, outgoing];
  node.cpType = getControlPointType(node);
}

const isCurve = (command?: PathCommand): command is PathCommand => command?.type === 'Q' || command?.type === 'C';

/** Gives the last node its handles, once the command after it is known. */
function assignHandles(
  nodes: readonly PathNode[],
  beforePrevious: PathCommand | undefined,
  previous: PathCommand | undefined,
  next: PathCommand | undefined,
): void {
  const [start, last] = [nodes.at(-2), nodes.at(-1)];
  if (!previous || previous.type === 'Z' || !last) return;
  const [inX, inY] = previous.values.slice(isCurve(previous) ? -4 : -2);
  const [outX, outY] = isCurve(next) ? next.values : previous.values.slice(-2);
  const [incoming, outgoing] = [point(inX, inY), point(outX, outY)];
  if (previous.type === 'C' || next?.type === 'C') {
    if (!last.controlPoints) setHandles(last, incoming, outgoing);
    return;
  }
  // The one control point of a quadratic curve is a handle of the node behind it, or of the first one if no curve follows.
  if (previous.type !== 'Q' || !start || start.controlPoints) return;
  if (beforePrevious?.type === 'M' && !isCurve(next)) setHandles(start, { ...start.position }, incoming);
  else setHandles(last, incoming, outgoing);
}

function joinClosedContour(nodes: PathNode[]): void {
  const first = nodes[0];
  const last = nodes[nodes.length - 1];
  if (nodes.length < 2 || !isSame(first.position, last.position)) return;
  if (last.controlPoints) {
    const incoming = last.controlPoints[0];
    if (first.controlPoints) first.controlPoints[0] = incoming;
    else first.controlPoints = [incoming, { ...first.position }];
  }
  if (first.controlPoints) first.cpType = getControlPointType(first);
  nodes[nodes.length - 1] = copyNode(first);
}

/** The nodes of one contour, which begins with a move. */
function readNodes(commands: readonly PathCommand[]): PathNode[] {
  const nodes: PathNode[] = [];
  const start = endPoint(commands[0]);
  let previous: PathCommand | undefined;
  let beforePrevious: PathCommand | undefined;
  let current = start;
  for (const command of commands) {
    assignHandles(nodes, beforePrevious, previous, command);
    const isClose = command.type === 'Z';
    if (!isClose || !isSame(current, start)) {
      current = isClose ? start : endPoint(command);
      nodes.push({ position: { ...current } });
    }
    beforePrevious = previous;
    previous = command;
  }
  assignHandles(nodes, beforePrevious, previous, undefined);
  joinClosedContour(nodes);
  return nodes;
}

/** Nodes hold a quadratic curve by one handle only: next to some other curves there is no room for it. */
function keepsQuadratics(nodes: readonly PathNode[], commands: readonly PathCommand[]): boolean {
  return commands.every(({ type, values }, i) => {
    if (type !== 'Q') return true;
    const written = segmentCommand(nodes[i - 1], nodes[i]);
    return written.type !== 'C' && (written.type === 'L' || written.values.every((value, k) => value === values[k]));
  });
}

/** A loop of a single curve would have a single node, and no segment to show: it gets another one in its middle. */
function splitLoop(commands: readonly PathCommand[]): readonly PathCommand[] {
  const [move, curve, ...close] = commands;
  const isLoop = /[QC]/.test(curve?.type ?? '') && isSame(endPoint(move), endPoint(curve));
  if (!isLoop || close.some(({ type }) => type !== 'Z')) return commands;
  const { values: v } = toCubic(curve, 1, commands);
  const points = [endPoint(move), point(v[0], v[1]), point(v[2], v[3]), point(v[4], v[5])];
  const [outer, inner, [middle]] = new BezierCurveUtil().calculateControlPoints(0.5, points);
  const cubic = (...ends: PointLike[]) => ({ type: 'C', values: ends.flatMap(({ x, y }) => [x, y]) });
  return [move, cubic(outer[0], inner[0], middle), cubic(inner[1], outer[2], points[3]), ...close];
}

/** The same curve as a cubic one. */
function toCubic(command: PathCommand, i: number, commands: readonly PathCommand[]): PathCommand {
  if (command.type !== 'Q') return command;
  const from = endPoint(commands[i - 1]);
  const [cpx, cpy, x, y] = command.values;
  const near = (end: PointLike) => [cubicControl(end.x, cpx), cubicControl(end.y, cpy)];
  return { type: 'C', values: [...near(from), ...near({ x, y }), x, y] };
}

/** One contour after the other. */
export function* nodesOfContours(path: PathData): Generator<PathNode[]> {
  for (const contour of path.iterateContoursAsPathData({ unArc: true })) {
    const commands = splitLoop(contour.commands);
    let nodes = readNodes(commands);
    if (!keepsQuadratics(nodes, commands)) nodes = readNodes(commands.map(toCubic));
    if (nodes.length > 1) yield nodes;
  }
}

/** A path as the node editor sees it: contours of nodes with handles. */
export class PathEditData {
  /** In a closed contour the last node is a copy of the first. */
  contours: PathNode[][] = [];

  getPoints(): PathNode[][] {
    return this.contours;
  }

  setPoints(contours: PathNode[][] | null | undefined): void {
    if (Array.isArray(contours)) this.contours = contours;
  }

  /** Appends the contours of a path. */
  fromPathData(path: PathData): this {
    for (const nodes of nodesOfContours(path)) this.contours.push(nodes);
    return this;
  }

  *generateCommands(): Generator<PathCommand> {
    for (const nodes of this.contours) {
      if (!nodes.length) continue;
      const first = nodes[0].position;
      yield { type: 'M', values: [first.x, first.y] };
      for (let i = 1; i < nodes.length; i++) yield segmentCommand(nodes[i - 1], nodes[i]);
      if (nodes.length > 1 && isSame(first, nodes[nodes.length - 1].position)) yield { type: 'Z', values: [] };
    }
  }

  toString(writerOptions?: PathWriterOptions): string {
    return new PathStringWriter(writerOptions).appendBatch(this.generateCommands()).toString();
  }
}

function segmentCommand(from: PathNode, to: PathNode): PathCommand {
  const outgoing = from.controlPoints?.[1];
  const incoming = to.controlPoints?.[0];
  const end = [to.position.x, to.position.y];
  const curve = [from.position, outgoing, incoming, to.position].filter(p => p !== undefined);
  if (curve.length < 3 || isStraight(curve)) return { type: 'L', values: end };
  if (outgoing && incoming) return { type: 'C', values: [outgoing.x, outgoing.y, incoming.x, incoming.y, ...end] };
  const control = (incoming ?? outgoing)!;
  return { type: 'Q', values: [control.x, control.y, ...end] };
}

/** A curve along a line that goes beyond its ends is longer than the line between them. */
function isStraight(curve: readonly PointLike[]): boolean {
  const from = curve[0];
  const to = curve[curve.length - 1];
  const within = (p: PointLike) =>
    (p.x - from.x) * (to.x - from.x) + (p.y - from.y) * (to.y - from.y) >= 0 &&
    (p.x - to.x) * (from.x - to.x) + (p.y - to.y) * (from.y - to.y) >= 0;
  return BezierCurveUtil.isBezierDegenerateToLine(curve) && curve.every(within);
}
