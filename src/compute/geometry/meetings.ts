import RBush from 'rbush';
import { boxOf, type Box } from '@/geometry/outline-index';
import type { Contour } from './flatten-path';
import { lineOf, type Stretch } from './stretches';

/** Lines that are no further apart, in millimetres, are one cut. */
export const GAP = 0.1;

/** A stretch of a line along which another one runs so near that both are one cut. */
export interface Meeting extends Stretch {
  line: number;
}

/** A line between two points, by the line that it belongs to. */
export interface Edge extends Box {
  x: number;
  y: number;
  /** Its direction. */
  dx: number;
  dy: number;
  length: number;
  /** How far from the beginning of its line it begins. */
  start: number;
}

export const edgesOf = (contour: Contour, index = 0): Edge[] => {
  const line = lineOf(contour);
  const edges: Edge[] = [];
  for (let [at, start] = [2, 0]; at < line.length; at += 2) {
    const [x, y, endX, endY] = [line[at - 2], line[at - 1], line[at], line[at + 1]];
    const length = Math.hypot(endX - x, endY - y);
    const [minX, maxX] = x < endX ? [x, endX] : [endX, x];
    const [minY, maxY] = y < endY ? [y, endY] : [endY, y];
    const [dx, dy] = length ? [(endX - x) / length, (endY - y) / length] : [1, 0];
    edges.push({ index, minX, minY, maxX, maxY, x, y, dx, dy, length, start });
    start += length;
  }
  return edges;
};

/** For which numbers a value that begins here and rises so steeply lies between two others. */
const between = (value: number, rise: number, least: number, most: number): [from: number, to: number] => {
  if (Math.abs(rise) < 1e-12) return value < least || value > most ? [Infinity, -Infinity] : [-Infinity, Infinity];
  const [one, other] = [(least - value) / rise, (most - value) / rise];
  return one < other ? [one, other] : [other, one];
};

/** Where on an edge another one lies beside it. */
export const stretchBeside = (edge: Edge, other: Edge, reach: number): Stretch => {
  const [offX, offY] = [edge.x - other.x, edge.y - other.y];
  const rise = edge.dx * other.dx + edge.dy * other.dy;
  const turn = edge.dx * other.dy - edge.dy * other.dx;
  const along = between(offX * other.dx + offY * other.dy, rise, 0, other.length);
  const aside = between(offX * other.dy - offY * other.dx, turn, -reach, reach);
  return { from: Math.max(0, along[0], aside[0]), to: Math.min(edge.length, along[1], aside[1]) };
};

/** Where on an edge another one is within reach: beside it, or near one of its ends. */
const stretchNear = (edge: Edge, other: Edge, reach: number): Stretch | undefined => {
  const stretches = [0, other.length].map((end): Stretch => {
    const [x, y] = [other.x + other.dx * end - edge.x, other.y + other.dy * end - edge.y];
    const place = x * edge.dx + y * edge.dy;
    const half = Math.sqrt(reach ** 2 - (x * edge.dy - y * edge.dx) ** 2);
    return { from: Math.max(0, place - half), to: Math.min(edge.length, place + half) };
  });
  const found = [...stretches, stretchBeside(edge, other, reach)].filter(({ from, to }) => from <= to);
  if (!found.length) return undefined;
  return { from: Math.min(...found.map(({ from }) => from)), to: Math.max(...found.map(({ to }) => to)) };
};

/** Whether a piece of a line may lie in a box. */
const leadsInto = ({ points, closed }: Contour, { minX, minY, maxX, maxY }: Omit<Box, 'index'>): boolean => {
  for (let at = closed ? 0 : 2; at < points.length; at += 2) {
    const before = at ? at - 2 : points.length - 2;
    const [x0, y0, x1, y1] = [points[before], points[before + 1], points[at], points[at + 1]];
    const isAside = Math.max(x0, x1) < minX || Math.min(x0, x1) > maxX;
    if (!isAside && Math.max(y0, y1) >= minY && Math.min(y0, y1) <= maxY) return true;
  }
  return false;
};

/** Whether each line may meet others. Most outlines lie alone in a plate, and needn't be looked at piece by piece. */
const findCompany = (lines: readonly Contour[], reach: number): boolean[] => {
  const boxes = lines.map(boxOf);
  const tree = new RBush<Box>().load([...boxes]);
  const hasCompany = lines.map(() => false);
  for (const box of boxes) {
    const room = { minX: box.minX - reach, minY: box.minY - reach, maxX: box.maxX + reach, maxY: box.maxY + reach };
    for (const { index, minX, minY, maxX, maxY } of tree.search(room)) {
      const isLarger = maxX - minX + maxY - minY >= box.maxX - box.minX + box.maxY - box.minY;
      if (index === box.index || !isLarger || (hasCompany[index] && hasCompany[box.index])) continue;
      if (leadsInto(lines[index], room)) hasCompany[index] = hasCompany[box.index] = true;
    }
  }
  return hasCompany;
};

/** Of each line, where it meets others, in the order in which it gets there. */
export const findMeetings = (lines: readonly Contour[], reach = GAP): Meeting[][] => {
  const hasCompany = findCompany(lines, reach);
  const edges = lines.map((line, index) => (hasCompany[index] ? edgesOf(line, index) : []));
  const tree = new RBush<Edge>().load(edges.flat());
  return edges.map((own, line) => {
    const last = new Map<number, Meeting>();
    const found: Meeting[] = [];
    for (const edge of own) {
      const { minX, minY, maxX, maxY, start } = edge;
      const room = { minX: minX - reach, minY: minY - reach, maxX: maxX + reach, maxY: maxY + reach };
      for (const other of tree.search(room)) {
        const near = other.index === line ? undefined : stretchNear(edge, other, reach);
        if (!near) continue;
        const [from, to] = [start + near.from, start + near.to];
        const known = last.get(other.index);
        if (known && from <= known.to + reach && to >= known.from - reach) {
          [known.from, known.to] = [Math.min(known.from, from), Math.max(known.to, to)];
          continue;
        }
        const meeting = { line: other.index, from, to };
        last.set(other.index, meeting);
        found.push(meeting);
      }
    }
    return found.sort((one, other) => one.from - other.from);
  });
};
