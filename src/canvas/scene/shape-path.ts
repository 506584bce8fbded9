import { ellipseToCurves } from '@/geometry/arc';
import type { Bounds } from '@/geometry/bounds';
import { cubicExtremes } from '@/geometry/cubics';
import type { Matrix } from '@/geometry/matrix';

/** Path verbs, as the path-geometry library counts them. */
export const Verb = { Move: 0, Line: 1, Quad: 2, Cubic: 4, Close: 5 } as const;

/** Coordinates that follow each verb. */
export const VERB_SIZE: Record<number, number> = { 0: 2, 1: 2, 2: 4, 4: 6, 5: 0 };

const KAPPA = 0.5522847498307936;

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
    const k = r * (1 - KAPPA);
    const right = x + width;
    const bottom = y + height;
    return this.moveTo(x + r, y)
      .lineTo(right - r, y)
      .bezierCurveTo(right - k, y, right, y + k, right, y + r)
      .lineTo(right, bottom - r)
      .bezierCurveTo(right, bottom - k, right - k, bottom, right - r, bottom)
      .lineTo(x + r, bottom)
      .bezierCurveTo(x + k, bottom, x, bottom - k, x, bottom - r)
      .lineTo(x, y + r)
      .bezierCurveTo(x, y + k, x + k, y, x + r, y)
      .closePath();
  }

  /** An arc of a circle; joined to what went before by a line, as canvases do. */
  arc(cx: number, cy: number, radius: number, start: number, end: number, counterclockwise = false): this {
    let sweep = end - start;
    const turn = Math.PI * 2;
    if (counterclockwise) sweep = sweep <= -turn ? -turn : sweep > 0 ? (sweep % turn) - turn : sweep;
    else sweep = sweep >= turn ? turn : sweep < 0 ? (sweep % turn) + turn : sweep;
    this.lineTo(cx + Math.cos(start) * radius, cy + Math.sin(start) * radius);
    const pieces = Math.max(1, Math.ceil(Math.abs(sweep) / (Math.PI / 2)));
    const step = sweep / pieces;
    const handle = (4 / 3) * Math.tan(step / 4) * radius;
    for (let i = 0, from = start; i < pieces; i++, from += step) {
      const to = from + step;
      const [c0, s0, c1, s1] = [Math.cos(from), Math.sin(from), Math.cos(to), Math.sin(to)];
      this.bezierCurveTo(
        cx + c0 * radius - s0 * handle,
        cy + s0 * radius + c0 * handle,
        cx + c1 * radius + s1 * handle,
        cy + s1 * radius - c1 * handle,
        cx + c1 * radius,
        cy + s1 * radius,
      );
    }
    return this;
  }

  polygon(points: ArrayLike<number>, close = true): this {
    for (let i = 0; i + 1 < points.length; i += 2)
      if (i) this.lineTo(points[i], points[i + 1]);
      else this.moveTo(points[0], points[1]);
    return close && points.length > 2 ? this.closePath() : this;
  }

  /** The exact box around the outline, curves included. */
  addToBounds(bounds: Bounds, matrix?: Matrix): void {
    const { verbs, coordinates } = this;
    const { a, b, c, d, tx: left, ty: top } = matrix ?? { a: 1, b: 0, c: 0, d: 1, tx: 0, ty: 0 };
    const X = (i: number) => a * coordinates[i] + c * coordinates[i + 1] + left;
    const Y = (i: number) => b * coordinates[i] + d * coordinates[i + 1] + top;
    let x = 0;
    let y = 0;
    for (let v = 0, i = 0; v < verbs.length; v++) {
      const verb = verbs[v];
      const size = VERB_SIZE[verb];
      if (size) {
        const endX = X(i + size - 2);
        const endY = Y(i + size - 2);
        bounds.add(endX, endY);
        if (verb === Verb.Quad) {
          const cx = X(i);
          const cy = Y(i);
          if (cx < bounds.minX || cx > bounds.maxX || cy < bounds.minY || cy > bounds.maxY) {
            const tx = (x - cx) / (x - 2 * cx + endX);
            const ty = (y - cy) / (y - 2 * cy + endY);
            for (const t of [tx, ty])
              if (t > 0 && t < 1) {
                const s = 1 - t;
                bounds.add(s * s * x + 2 * s * t * cx + t * t * endX, s * s * y + 2 * s * t * cy + t * t * endY);
              }
          }
        } else if (verb === Verb.Cubic) {
          const ax = X(i);
          const ay = Y(i);
          const bx = X(i + 2);
          const by = Y(i + 2);
          if (
            Math.min(ax, bx) < bounds.minX ||
            Math.max(ax, bx) > bounds.maxX ||
            Math.min(ay, by) < bounds.minY ||
            Math.max(ay, by) > bounds.maxY
          )
            for (const t of [...cubicExtremes(x, ax, bx, endX), ...cubicExtremes(y, ay, by, endY)]) {
              const s = 1 - t;
              const [p, q, r, w] = [s * s * s, 3 * s * s * t, 3 * s * t * t, t * t * t];
              bounds.add(p * x + q * ax + r * bx + w * endX, p * y + q * ay + r * by + w * endY);
            }
        }
        x = endX;
        y = endY;
      }
      i += size;
    }
  }

  /** The contours as lists of points, no point of a curve further than `tolerance` from them; kept until the path changes. */
  flat(tolerance = 0.01): Float64Array[] {
    if (!this.#flat || this.#flatTolerance > tolerance || this.#flatTolerance < tolerance / 8) {
      this.#flat = flatten(this.verbs, this.coordinates, tolerance);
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

/** `Math.hypot` takes several times as long. */
const distance = (dx: number, dy: number) => Math.sqrt(dx * dx + dy * dy);

/** Pieces that keep a curve within the tolerance, from the largest second difference of its points. */
const pieces = (difference: number, factor: number, tolerance: number) =>
  Math.min(500, Math.max(1, Math.ceil(Math.sqrt((difference * factor) / tolerance))));

const quadraticPieces = (c: number[], i: number, x: number, y: number, tolerance: number) =>
  pieces(distance(x - 2 * c[i] + c[i + 2], y - 2 * c[i + 1] + c[i + 3]), 0.25, tolerance);

function cubicPieces(c: number[], i: number, x: number, y: number, tolerance: number): number {
  const difference = Math.max(
    distance(x - 2 * c[i] + c[i + 2], y - 2 * c[i + 1] + c[i + 3]),
    distance(c[i] - 2 * c[i + 2] + c[i + 4], c[i + 1] - 2 * c[i + 3] + c[i + 5]),
  );
  return pieces(difference, 0.75, tolerance);
}

/** Small shapes are flattened here and then copied out at their true size. */
const workspace = new Float64Array(4096);

/** Contours side by side in one list of numbers: one of its own for each would take longer than the curves. */
class ContourList {
  #values: Float64Array;
  #starts: number[] = [];
  #start = 0;
  #end = 0;

  constructor(expected: number) {
    this.#values = expected > workspace.length ? new Float64Array(expected) : workspace;
  }

  add(x: number, y: number): void {
    const end = this.#end;
    const values = this.extend(1);
    values[end] = x;
    values[end + 1] = y;
  }

  get end(): number {
    return this.#end;
  }

  /** Makes room for more points, which the caller writes at the old end. */
  extend(points: number): Float64Array {
    const end = this.#end + points * 2;
    if (end > this.#values.length) {
      const values = new Float64Array(Math.max(end, this.#values.length * 2));
      values.set(this.#values);
      this.#values = values;
    }
    this.#end = end;
    return this.#values;
  }

  /** Where the open contour began; nothing when none is open. */
  get first(): [number, number] | undefined {
    return this.#end > this.#start ? [this.#values[this.#start], this.#values[this.#start + 1]] : undefined;
  }

  /** Leads an open contour of at least three points back to its start. */
  close(): void {
    const [start, end, values] = [this.#start, this.#end, this.#values];
    if (end - start > 4 && (values[end - 2] !== values[start] || values[end - 1] !== values[start + 1]))
      this.add(values[start], values[start + 1]);
  }

  /** A contour of a single point is dropped. */
  finish(): void {
    if (this.#end - this.#start > 2) {
      this.#starts.push(this.#start);
      this.#start = this.#end;
    } else this.#end = this.#start;
  }

  toArrays(): Float64Array[] {
    const isTight = this.#values !== workspace && this.#end > this.#values.length / 2;
    const values = isTight ? this.#values : this.#values.slice(0, this.#end);
    // Most shapes are one contour, and need no list beside this one.
    if (this.#starts.length === 1 && values.length === this.#end) return [values];
    return this.#starts.map((start, i) => values.subarray(start, this.#starts[i + 1] ?? this.#end));
  }
}

function flatten(verbs: number[], coordinates: number[], tolerance: number): Float64Array[] {
  const points = new ContourList(coordinates.length);
  const c = coordinates;
  let x = 0;
  let y = 0;
  for (let v = 0, i = 0; v < verbs.length; v++) {
    const verb = verbs[v];
    if (verb === Verb.Move) {
      points.finish();
      points.add(c[i], c[i + 1]);
    } else if (verb === Verb.Line) points.add(c[i], c[i + 1]);
    else if (verb === Verb.Quad) {
      const n = quadraticPieces(c, i, x, y, tolerance);
      let at = points.end;
      const values = points.extend(n);
      for (let k = 1; k <= n; k++) {
        const t = k / n;
        const s = 1 - t;
        const p = s * s;
        const q = 2 * s * t;
        const r = t * t;
        values[at++] = p * x + q * c[i] + r * c[i + 2];
        values[at++] = p * y + q * c[i + 1] + r * c[i + 3];
      }
    } else if (verb === Verb.Cubic) {
      const n = cubicPieces(c, i, x, y, tolerance);
      let at = points.end;
      const values = points.extend(n);
      for (let k = 1; k <= n; k++) {
        const t = k / n;
        const s = 1 - t;
        const p = s * s * s;
        const q = 3 * s * s * t;
        const r = 3 * s * t * t;
        const w = t * t * t;
        values[at++] = p * x + q * c[i] + r * c[i + 2] + w * c[i + 4];
        values[at++] = p * y + q * c[i + 1] + r * c[i + 3] + w * c[i + 5];
      }
    } else {
      const { first } = points;
      points.close();
      points.finish();
      if (first) {
        [x, y] = first;
        points.add(x, y);
      }
    }
    const size = VERB_SIZE[verb];
    i += size;
    if (size) {
      x = c[i - 2];
      y = c[i - 1];
    }
  }
  points.finish();
  return points.toArrays();
}
