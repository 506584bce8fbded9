// Areas of the plane, in millimetres: what the drawings of the shape library are made of.
import { createRequire } from 'node:module';
import { join, resolve } from 'node:path';
import { readSource } from '../read-source.mjs';
import { areaOf, toPathText } from './rings.mjs';

const root = resolve(import.meta.dirname, '../..');
const { flattenPath } = await readSource(join(root, 'src/compute/geometry/flatten-path.ts'));
const clipper = await createRequire(import.meta.url)('clipper2-wasm/dist/umd/clipper2z.js')();

const DECIMALS = 4;
const ARC = 0.002;
const { FillRule, JoinType, EndType } = clipper;
const TURN = Math.PI / 180;

const toPaths = rings => {
  const paths = new clipper.PathsD();
  for (const ring of rings) {
    const path = clipper.MakePathD(ring);
    paths.push_back(path);
    path.delete();
  }
  return paths;
};

const fromPaths = paths => {
  const rings = Array.from({ length: paths.size() }, (_, index) => {
    const path = paths.get(index);
    const values = path.view();
    const ring = [];
    for (let at = 0; at < values.length; at += 3) ring.push(values[at], values[at + 1]);
    path.delete();
    return ring;
  });
  paths.delete();
  return rings;
};

const withPaths = (lists, work) => {
  const given = lists.map(toPaths);
  const result = new Region(fromPaths(work(...given)));
  given.forEach(paths => paths.delete());
  return result;
};

const inflate = (paths, distance, { corner, end }) =>
  clipper.InflatePathsD(paths, distance, JoinType[corner], EndType[end], 4, DECIMALS, ARC);

/** Each call answers a new area. Angles are in degrees, clockwise on the screen. */
export class Region {
  constructor(rings = []) {
    this.rings = rings;
  }

  add(...others) {
    const rings = [this, ...others.flat()].flatMap(one => one.rings);
    return withPaths([rings], paths => clipper.UnionSelfD(paths, FillRule.NonZero, DECIMALS));
  }
  cut(...others) {
    const rings = others.flat().flatMap(one => one.rings);
    return withPaths([this.rings, rings], (own, cut) => clipper.DifferenceD(own, cut, FillRule.NonZero, DECIMALS));
  }
  meet(other) {
    return withPaths([this.rings, other.rings], (own, met) => clipper.IntersectD(own, met, FillRule.NonZero, DECIMALS));
  }
  grow(distance, corner = 'Round') {
    return withPaths([this.rings], paths => inflate(paths, distance, { corner, end: 'Polygon' }));
  }
  /** Corners get a radius, outer ones and inner ones. */
  soften(outer, inner = outer) {
    return this.grow(-outer)
      .grow(outer + inner)
      .grow(-inner);
  }

  map(change) {
    return new Region(
      this.rings.map(ring => {
        const moved = [];
        for (let i = 0; i < ring.length; i += 2) moved.push(...change(ring[i], ring[i + 1]));
        return moved;
      }),
    ).upright();
  }
  /** Mirrored rings run the other way; holes must stay holes. */
  upright() {
    const largest = this.rings.reduce(
      (best, ring) => (Math.abs(areaOf(ring)) > Math.abs(areaOf(best)) ? ring : best),
      [],
    );
    if (areaOf(largest) >= 0) return this;
    const reverse = ring => Array.from({ length: ring.length }, (_, i) => ring[ring.length - 2 - i + 2 * (i % 2)]);
    return new Region(this.rings.map(reverse));
  }
  move(dx, dy) {
    return this.map((x, y) => [x + dx, y + dy]);
  }
  scale(x, y = x) {
    return this.map((px, py) => [px * x, py * y]);
  }
  turn(degrees, cx = 0, cy = 0) {
    const [cos, sin] = [Math.cos(degrees * TURN), Math.sin(degrees * TURN)];
    return this.map((x, y) => [cx + (x - cx) * cos - (y - cy) * sin, cy + (x - cx) * sin + (y - cy) * cos]);
  }
  mirror() {
    return this.scale(-1, 1);
  }
  /** So many times around the middle. */
  around(count, start = 0) {
    return union(Array.from({ length: count }, (_, i) => this.turn(start + (i * 360) / count)));
  }
  /** With its likeness on the other side of the upright axis. */
  both() {
    return this.add(this.mirror());
  }

  get box() {
    const [xs, ys] = [0, 1].map(axis => this.rings.flatMap(ring => ring.filter((_, i) => i % 2 === axis)));
    const ends = list =>
      list.reduce(([low, high], value) => [Math.min(low, value), Math.max(high, value)], [Infinity, -Infinity]);
    const [[left, right], [top, bottom]] = [ends(xs), ends(ys)];
    return { x: left, y: top, width: right - left, height: bottom - top };
  }
  /** Into a square of this size around the middle. */
  fit(size) {
    const { x, y, width, height } = this.box;
    return this.move(-x - width / 2, -y - height / 2).scale(size / Math.max(width, height));
  }
  get area() {
    return this.rings.reduce((sum, ring) => sum + areaOf(ring), 0);
  }

  /** Points that say nothing go. */
  simple(tolerance = 0.004) {
    return withPaths([this.rings], paths => clipper.SimplifyPathsD(paths, tolerance, true));
  }
  without(smallest) {
    return new Region(this.rings.filter(ring => Math.abs(areaOf(ring)) > smallest));
  }

  /** Nothing that is left is thinner than this, neither of the shape nor between its parts, and there are no specks. */
  cuttable(width = 0.8) {
    const half = width / 2;
    // Sharp corners are thin too, but they may stay.
    const thin = this.cut(this.grow(-half).grow(half + 0.01)).without(width ** 2 * 0.7);
    const strong = thin.rings.length ? this.add(thin.grow(half * 0.6)) : this;
    const gaps = strong
      .grow(half)
      .grow(-half)
      .cut(strong.grow(0.01))
      .without(width ** 2 * 0.7);
    const closed = gaps.rings.length ? strong.add(gaps.grow(0.03)) : strong;
    return closed.without(width ** 2 * 1.5).simple();
  }

  /** Curves where there are curves, and straight lines between corners. */
  toPathText(decimals = 3) {
    return this.rings.map(ring => toPathText(ring, decimals)).join('');
  }
}

// ---- where areas come from

export const union = regions => new Region().add(...regions);
export const polygon = points => new Region([points.flat()]).upright().add();

/** An SVG path; `evenodd` for drawings that were made so. */
export const path = (d, rule = 'NonZero') => {
  const rings = flattenPath(d, '', 0.004)
    .map(({ points }) => points)
    .filter(({ length }) => length > 4);
  return withPaths([rings], paths => clipper.UnionSelfD(paths, FillRule[rule], DECIMALS));
};

/** What a pen covers; ends are round unless told. */
export const line = (points, width, { closed = false, end = 'Round', corner = 'Round' } = {}) =>
  withPaths([[points.flat()]], paths => inflate(paths, width / 2, { corner, end: closed ? 'Joined' : end }));
export const stroke = (d, width, options) =>
  union(flattenPath(d, '', 0.004).map(({ points, closed }) => line(points, width, { closed, ...options })));

export const polar = (radius, degrees) => [radius * Math.cos(degrees * TURN), radius * Math.sin(degrees * TURN)];

/** A ring of points whose distance from the middle follows the angle. */
export const curve = (radiusAt, steps = 360) =>
  polygon(Array.from({ length: steps }, (_, i) => polar(radiusAt((i * 360) / steps), (i * 360) / steps - 90)));

export const ellipse = (x, y, rx, ry = rx) => {
  // So that its box is exact.
  const steps = 4 * Math.max(6, Math.ceil(Math.PI / 4 / Math.acos(1 - ARC / Math.max(rx, ry, 0.1))));
  return polygon(
    Array.from({ length: steps }, (_, i) => {
      const angle = (i * 2 * Math.PI) / steps;
      return [x + rx * Math.cos(angle), y + ry * Math.sin(angle)];
    }),
  );
};
export const disc = (x, y, radius) => ellipse(x, y, radius);
export const ring = (radius, width) => disc(0, 0, radius).cut(disc(0, 0, radius - width));
/** Around a middle; with a radius at its corners. */
export const box = (width, height, radius = 0, x = 0, y = 0) => {
  const [w, h] = [width / 2, height / 2];
  const plain = polygon([
    [x - w, y - h],
    [x + w, y - h],
    [x + w, y + h],
    [x - w, y + h],
  ]);
  return radius ? plain.grow(-radius, 'Miter').grow(radius) : plain;
};
export const regular = (corners, radius, start = -90) =>
  polygon(Array.from({ length: corners }, (_, i) => polar(radius, start + (i * 360) / corners)));
export const star = (points, outer, inner, start = -90) =>
  polygon(Array.from({ length: points * 2 }, (_, i) => polar(i % 2 ? inner : outer, start + (i * 180) / points)));

/** The same numbers at each build. */
export const random = seed => {
  let state = seed * 7919 + 17;
  return () => {
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0;
    return state / 2 ** 32;
  };
};
