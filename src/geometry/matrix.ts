import { Point, type PointLike } from './point';

export interface MatrixLike {
  a: number;
  b: number;
  c: number;
  d: number;
  tx: number;
  ty: number;
}

/** A 2D affine matrix: a point p goes to (a·x + c·y + tx, b·x + d·y + ty). */
export class Matrix implements MatrixLike {
  constructor(
    public a = 1,
    public b = 0,
    public c = 0,
    public d = 1,
    public tx = 0,
    public ty = 0,
  ) {}

  static from(m: MatrixLike): Matrix {
    return new Matrix(m.a, m.b, m.c, m.d, m.tx, m.ty);
  }

  /** The matrix that first applies `inner`, then `outer`. */
  static product(outer: MatrixLike, inner: MatrixLike): Matrix {
    return Matrix.from(outer).append(inner);
  }

  set(a: number, b: number, c: number, d: number, tx: number, ty: number): this {
    this.a = a;
    this.b = b;
    this.c = c;
    this.d = d;
    this.tx = tx;
    this.ty = ty;
    return this;
  }

  identity(): this {
    return this.set(1, 0, 0, 1, 0, 0);
  }

  clone(): Matrix {
    return Matrix.from(this);
  }

  copyFrom(m: MatrixLike): this {
    return this.set(m.a, m.b, m.c, m.d, m.tx, m.ty);
  }

  equals(m: MatrixLike, tolerance = 0): boolean {
    return (
      Math.abs(this.a - m.a) <= tolerance &&
      Math.abs(this.b - m.b) <= tolerance &&
      Math.abs(this.c - m.c) <= tolerance &&
      Math.abs(this.d - m.d) <= tolerance &&
      Math.abs(this.tx - m.tx) <= tolerance &&
      Math.abs(this.ty - m.ty) <= tolerance
    );
  }

  get determinant(): number {
    return this.a * this.d - this.b * this.c;
  }

  apply<T extends PointLike = Point>(point: PointLike, out: T = new Point() as PointLike as T): T {
    const { x, y } = point;
    out.x = this.a * x + this.c * y + this.tx;
    out.y = this.b * x + this.d * y + this.ty;
    return out;
  }

  applyInverse<T extends PointLike = Point>(point: PointLike, out: T = new Point() as PointLike as T): T {
    const { a, b, c, d, tx, ty } = this;
    const factor = 1 / (a * d - b * c);
    const x = point.x - tx;
    const y = point.y - ty;
    out.x = (d * x - c * y) * factor;
    out.y = (a * y - b * x) * factor;
    return out;
  }

  translate(x: number, y: number): this {
    this.tx += x;
    this.ty += y;
    return this;
  }

  scale(x: number, y: number): this {
    this.a *= x;
    this.d *= y;
    this.c *= x;
    this.b *= y;
    this.tx *= x;
    this.ty *= y;
    return this;
  }

  rotate(angle: number): this {
    const cos = Math.cos(angle);
    const sin = Math.sin(angle);
    const { a, c, tx } = this;
    this.a = a * cos - this.b * sin;
    this.b = a * sin + this.b * cos;
    this.c = c * cos - this.d * sin;
    this.d = c * sin + this.d * cos;
    this.tx = tx * cos - this.ty * sin;
    this.ty = tx * sin + this.ty * cos;
    return this;
  }

  /** this = this × m: m is applied first. */
  append(m: MatrixLike): this {
    const { a, b, c, d } = this;
    this.tx += m.tx * a + m.ty * c;
    this.ty += m.tx * b + m.ty * d;
    this.a = m.a * a + m.b * c;
    this.b = m.a * b + m.b * d;
    this.c = m.c * a + m.d * c;
    this.d = m.c * b + m.d * d;
    return this;
  }

  /** this = m × this: m is applied last. */
  prepend(m: MatrixLike): this {
    const { a, c, tx } = this;
    this.tx = tx * m.a + this.ty * m.c + m.tx;
    this.ty = tx * m.b + this.ty * m.d + m.ty;
    this.a = a * m.a + this.b * m.c;
    this.b = a * m.b + this.b * m.d;
    this.c = c * m.a + this.d * m.c;
    this.d = c * m.b + this.d * m.d;
    return this;
  }

  invert(): this {
    const { a, b, c, d, tx, ty } = this;
    const n = a * d - b * c;
    return this.set(d / n, -b / n, -c / n, a / n, (c * ty - d * tx) / n, -(a * ty - b * tx) / n);
  }
}
