/*
 * Keeps an upright box in its own coordinates beside an optional matrix, and derives from both the
 * upright box around the placed shape. That result is cached: setting the matrix raises a counter,
 * and the next request rebuilds the box and resets the counter. The constructor, `setMinMax` and
 * `setBounds` go through `setBBox`, which sets the matrix last and so makes the cache stale.
 */
import { Matrix, type MatrixLike } from '@/geometry/matrix';
import type { Point, PointLike } from '@/geometry/point';
import {
  addRectToBounds,
  boundsContainsPoint,
  boundsCorners,
  boundsToRect,
  type BoundsLike,
} from '@/geometry/points-and-rects';

/**
 * Inverted infinities, so that the first point added sets all four edges.
 */
const empty = (): BoundsLike => ({ minX: Infinity, minY: Infinity, maxX: -Infinity, maxY: -Infinity });

/** An upright box with a matrix that places it. */
export class MatrixBounds {
  bbox: BoundsLike = empty();
  currentBBox: BoundsLike | null = null;
  /** Counts changes of the matrix since `currentBBox` was made. */
  dirtyID = 0;
  _matrix: Matrix | null = null;

  constructor(box?: BoundsLike, matrix?: MatrixLike | null) {
    if (box) this.setBBox(box, matrix);
  }

  get minX() {
    return this.bbox.minX;
  }
  set minX(value: number) {
    // Writing an edge doesn't raise `dirtyID`: a cached box stays until the matrix is set.
    this.bbox.minX = value;
  }
  get minY() {
    return this.bbox.minY;
  }
  set minY(value: number) {
    this.bbox.minY = value;
  }
  get maxX() {
    return this.bbox.maxX;
  }
  set maxX(value: number) {
    this.bbox.maxX = value;
  }
  get maxY() {
    return this.bbox.maxY;
  }
  set maxY(value: number) {
    this.bbox.maxY = value;
  }

  get matrix(): Matrix | null {
    return this._matrix;
  }
  set matrix(value: MatrixLike | null | undefined) {
    this._matrix = value ? (this._matrix ?? new Matrix()).copyFrom(value) : null;
    this.dirtyID++;
  }

  getBounds(): BoundsLike {
    return this.bbox;
  }

  /** The upright box around the placed one; renewed only after the matrix was set. */
  getMatrixBounds(): BoundsLike {
    if (!this.currentBBox || this.dirtyID) {
      this.currentBBox = this._matrix
        ? addRectToBounds(empty(), boundsToRect(this.bbox), this._matrix)
        : { ...this.bbox };
      this.dirtyID = 0;
    }
    return this.currentBBox;
  }

  setBBox({ minX, minY, maxX, maxY }: BoundsLike, matrix?: MatrixLike | null): this {
    this.bbox = { minX, minY, maxX, maxY };
    // Without an argument this drops the former matrix, and still raises `dirtyID`.
    this.matrix = matrix;
    return this;
  }

  setMinMax(min: PointLike, max: PointLike, matrix?: MatrixLike | null): this {
    return this.setBBox({ minX: min.x, minY: min.y, maxX: max.x, maxY: max.y }, matrix);
  }

  setBounds(bounds: BoundsLike, matrix?: MatrixLike | null): this {
    return this.setBBox(bounds, matrix);
  }

  contains(point: PointLike): boolean {
    // Taking the point back into the box's coordinates tests the turned shape itself, not the
    // larger box around it.
    return boundsContainsPoint(this.bbox, this._matrix ? this._matrix.applyInverse(point) : point);
  }

  toPoints(): Point[] {
    return boundsCorners(this.bbox, this._matrix);
  }
}
