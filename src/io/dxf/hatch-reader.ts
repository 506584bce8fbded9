import type { PathData } from '@/geometry/path-data';
import type { DxfEntity } from './dxf-entity';
import { addEllipse, addSpline, addVertices, type Point, toRadians } from './path-pieces';

/** The boundaries of a hatch: their groups mean something only in their order. */
export class HatchReader {
  #at: number;

  constructor(
    readonly entity: DxfEntity,
    readonly path: PathData,
  ) {
    this.#at = entity.start;
  }

  /** The next value of this code, skipping others; the place stays when there is none. */
  #take(code: number): number {
    const index = this.entity.find(code, this.#at);
    if (index < 0) return 0;
    this.#at = index + 1;
    return this.entity.numberAt(index);
  }

  #has(code: number): boolean {
    return this.entity.codeAt(this.#at) === code;
  }

  #point(code: number): Point {
    return [this.#take(code), this.#take(code + 10)];
  }

  /** So many of something. Damaged files may name any number: where nothing more is found, it ends. */
  #list<T>(count: number, read: (index: number) => T): T[] {
    const found: T[] = [];
    while (found.length < count) {
      const before = this.#at;
      const next = read(found.length);
      if (this.#at === before) break;
      found.push(next);
    }
    return found;
  }

  read(): void {
    this.#list(this.#take(91), () => {
      const isPolyline = (this.#take(92) & 2) !== 0;
      if (isPolyline) this.#readPolyline();
      else this.#readEdges();
    });
  }

  #readPolyline(): void {
    const hasBulges = this.#take(72) !== 0;
    const isClosed = this.#take(73) !== 0;
    const bulges: number[] = [];
    const points = this.#list(this.#take(93), () => {
      const point = this.#point(10);
      bulges.push(hasBulges && this.#has(42) ? this.#take(42) : 0);
      return point;
    });
    addVertices(this.path, points, bulges, isClosed || points.length > 2);
  }

  #readEdges(): void {
    const { path } = this;
    this.#list(this.#take(93), index => {
      const kind = this.#take(72);
      // The edges follow each other: only the first one begins a contour.
      const isFirst = index === 0;
      if (kind === 1) {
        const from = this.#point(10);
        if (isFirst) path.moveTo(...from);
        path.lineTo(...this.#point(11));
      } else if (kind === 2 || kind === 3) this.#readArc(kind === 3, isFirst);
      else if (kind === 4) this.#readSpline(isFirst);
    });
    const last = path.commands.at(-1);
    if (last && last.type !== 'Z') path.closePath();
  }

  #readArc(isEllipse: boolean, isFirst: boolean): void {
    const center = this.#point(10);
    const major: Point = isEllipse ? this.#point(11) : [this.#take(40), 0];
    const ratio = isEllipse ? this.#take(40) : 1;
    // Here, other than for ellipses by themselves, the file gives the directions in which the ends lie.
    const parameterOf = (angle: number) => (ratio === 1 ? angle : Math.atan2(Math.sin(angle) / ratio, Math.cos(angle)));
    const [from, to] = [this.#take(50), this.#take(51)].map(angle => parameterOf(toRadians(angle))) as [number, number];
    const isMirrored = this.#take(73) === 0;
    // Clockwise arcs count their angles the other way round.
    addEllipse(this.path, { center, major, ratio, from, to, isMirrored }, isFirst);
  }

  #readSpline(isFirst: boolean): void {
    const degree = this.#take(94);
    const isRational = this.#take(73) !== 0;
    const [knotCount, pointCount] = [this.#take(95), this.#take(96)];
    const knots = this.#list(knotCount, () => this.#take(40));
    const weights: number[] = [];
    const points = this.#list(pointCount, () => {
      const point = this.#point(10);
      if (isRational && this.#has(42)) weights.push(this.#take(42));
      return point;
    });
    addSpline(this.path, { degree, knots, points, weights: weights.length ? weights : undefined }, isFirst);
  }
}
