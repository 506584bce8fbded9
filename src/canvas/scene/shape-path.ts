import { ellipseToCurves } from '@/geometry/arc';
import type { Bounds } from '@/geometry/bounds';
import { cubicAt, cubicExtremes, quadraticAt } from '@/geometry/cubics';
import type { MatrixLike } from '@/geometry/matrix';
import { addRoundRect } from '@/geometry/round-rect';
import { flattenShape } from './flatten-shape';
import { Verb, VERB_SIZE } from './verbs';

const IDENTITY: MatrixLike = { a: 1, b: 0, c: 0, d: 1, tx: 0, ty: 0 };

/** The outline of a drawn shape: verbs and their coordinates in two flat lists, cheap to hold by the ten thousand. */
export class ShapePath {
  readonly verbs: number[] = [];
  readonly coordinates: number[] = [];
  /** Grows with every change. */
  version = 0;
  /** Which parts count as inside where contours overlap. */
  fillRule: 'evenodd' | 'nonzero' = 'evenodd';
  #flat: Float64Array[] | null = null;
  #flatTolerance = 0;

  get isEmpty() {
    return this.verbs.length === 0;
  }

  moveTo(x: number, y: number): this {
    this.verbs.push(Verb.Move);
    this.coordinates.push(x, y);
    return this.#changed();
  }

  lineTo(x: number, y: number): this {
    if (!this.verbs.length) return this.moveTo(x, y);
    this.verbs.push(Verb.Line);
    this.coordinates.push(x, y);
    return this.#changed();
  }

  quadraticCurveTo(cx: number, cy: number, x: number, y: number): this {
    if (!this.verbs.length) this.moveTo(cx, cy);
    this.verbs.push(Verb.Quad);
    this.coordinates.push(cx, cy, x, y);
    return this.#changed();
  }

  bezierCurveTo(c1x: number, c1y: number, c2x: number, c2y: number, x: number, y: number): this {
    if (!this.verbs.length) this.moveTo(c1x, c1y);
    this.verbs.push(Verb.Cubic);
    this.coordinates.push(c1x, c1y, c2x, c2y, x, y);
    return this.#changed();
  }

  closePath(): this {
    if (this.verbs.length && this.verbs[this.verbs.length - 1] !== Verb.Close) this.verbs.push(Verb.Close);
    return this.#changed();
  }

  rect(x: number, y: number, width: number, height: number): this {
    return this.moveTo(x, y)
      .lineTo(x + width, y)
      .lineTo(x + width, y + height)
      .lineTo(x, y + height)
      .closePath();
  }

  ellipse(cx: number, cy: number, rx: number, ry: number): this {
    this.moveTo(cx + rx, cy);
    for (const [c1x, c1y, c2x, c2y, x, y] of ellipseToCurves(cx, cy, rx, ry, 0, Math.PI * 2).curves)
      this.bezierCurveTo(c1x, c1y, c2x, c2y, x, y);
    return this.closePath();
  }

  roundedRect(x: number, y: number, width: number, height: number, radius: number): this {
    const r = Math.max(0, Math.min(radius, width / 2, height / 2));
    if (!r) return this.rect(x, y, width, height);
    addRoundRect(this, x, y, width, height, r, r);
    return this;
  }

  polygon(points: ArrayLike<number>, close = true): this {
    for (let i = 0; i + 1 < points.length; i += 2)
      if (i) this.lineTo(points[i], points[i + 1]);
      else this.moveTo(points[0], points[1]);
    return close && points.length > 2 ? this.closePath() : this;
  }

  /** The exact box around the outline, curves included. */
  addToBounds(bounds: Bounds, matrix: MatrixLike = IDENTITY): void {
    const { coordinates } = this;
    const { a, b, c, d, tx, ty } = matrix;
    const mapX = (i: number) => a * coordinates[i] + c * coordinates[i + 1] + tx;
    const mapY = (i: number) => b * coordinates[i] + d * coordinates[i + 1] + ty;
    let x = 0;
    let y = 0;
    let i = 0;
    for (const verb of this.verbs) {
      const size = VERB_SIZE[verb];
      if (!size) continue;
      const endX = mapX(i + size - 2);
      const endY = mapY(i + size - 2);
      bounds.add(endX, endY);
      if (verb === Verb.Quad) addQuadratic(bounds, x, y, mapX(i), mapY(i), endX, endY);
      else if (verb === Verb.Cubic) addCubic(bounds, x, y, mapX(i), mapY(i), mapX(i + 2), mapY(i + 2), endX, endY);
      x = endX;
      y = endY;
      i += size;
    }
  }

  /** The contours as lists of points, no point of a curve further than `tolerance` from them; kept until the path changes. */
  flat(tolerance = 0.01): Float64Array[] {
    if (!this.#flat || this.#flatTolerance > tolerance || this.#flatTolerance < tolerance / 8) {
      this.#flat = flattenShape(this, tolerance);
      this.#flatTolerance = tolerance;
    }
    return this.#flat;
  }

  /** Whether the point lies inside by the fill rule. */
  contains(px: number, py: number): boolean {
    let crossings = 0;
    let winding = 0;
    for (const points of this.#flat ?? this.flat()) {
      const n = points.length;
      for (let i = 0, j = n - 2; i < n; j = i, i += 2) {
        const yi = points[i + 1];
        const yj = points[j + 1];
        if (yi > py === yj > py || px >= ((points[j] - points[i]) * (py - yi)) / (yj - yi) + points[i]) continue;
        crossings++;
        winding += yi > yj ? 1 : -1;
      }
    }
    return this.fillRule === 'evenodd' ? crossings % 2 === 1 : winding !== 0;
  }

  #changed(): this {
    this.#flat = null;
    this.version++;
    return this;
  }
}

/** Adds how far a curve reaches beyond its ends: only one does whose control point lies outside the box. */
function addQuadratic(bounds: Bounds, x: number, y: number, cx: number, cy: number, endX: number, endY: number): void {
  if (bounds.contains(cx, cy)) return;
  for (const t of [(x - cx) / (x - 2 * cx + endX), (y - cy) / (y - 2 * cy + endY)])
    if (t > 0 && t < 1) bounds.add(quadraticAt(t, x, cx, endX), quadraticAt(t, y, cy, endY));
}

function addCubic(
  bounds: Bounds,
  x: number,
  y: number,
  c1x: number,
  c1y: number,
  c2x: number,
  c2y: number,
  endX: number,
  endY: number,
): void {
  if (bounds.contains(c1x, c1y) && bounds.contains(c2x, c2y)) return;
  for (const t of [...cubicExtremes(x, c1x, c2x, endX), ...cubicExtremes(y, c1y, c2y, endY)])
    bounds.add(cubicAt(t, x, c1x, c2x, endX), cubicAt(t, y, c1y, c2y, endY));
}
