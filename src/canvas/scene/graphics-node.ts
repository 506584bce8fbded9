import { Bounds } from '@/geometry/bounds';
import type { Matrix } from '@/geometry/matrix';
import type { PointLike } from '@/geometry/point';
import { Change } from './change';
import type { Picture } from './picture';
import { SceneNode } from './scene-node';
import { ShapePath } from './shape-path';

export interface FillStyle {
  visible: boolean;
  /** 0xRRGGBB, multiplied by the node's `fillTint`. */
  color: number;
  alpha: number;
  texture?: Picture | null;
  matrix?: Matrix | null;
  /** Take the place of the node's `fillTint` and `fillTintAlpha`. */
  tint?: number;
  tintAlpha?: number;
}

export interface LineStyle {
  visible: boolean;
  color: number;
  alpha: number;
  width: number;
  /** One device pixel wide at any zoom; `width` then doesn't count. */
  native: boolean;
  /** 0 inside the outline, 0.5 on it, 1 outside. */
  alignment: number;
  cap: 'butt' | 'round' | 'square';
  join: 'miter' | 'round' | 'bevel';
  miterLimit: number;
  /** Lengths of dashes and gaps in turn, in the node's units; none draws the line whole. */
  dashArray?: readonly number[] | null;
  dashOffset?: number;
  texture?: Picture | null;
  matrix?: Matrix | null;
  /** Take the place of the node's `lineTint` and `lineTintAlpha`. */
  tint?: number;
  tintAlpha?: number;
}

/** One drawn shape with its styles. Change a style in place, then call `invalidateStyles` on the node. */
export interface GraphicsData {
  shape: ShapePath;
  fillStyle: FillStyle;
  lineStyle: LineStyle;
}

const NO_FILL: FillStyle = { visible: false, color: 0xffffff, alpha: 1 };
const NO_LINE: LineStyle = {
  visible: false,
  color: 0,
  alpha: 1,
  width: 0,
  native: false,
  alignment: 0.5,
  cap: 'butt',
  join: 'miter',
  miterLimit: 10,
};

/** A node that draws vector shapes. Set styles, then draw; `clear` begins anew. */
export class GraphicsNode extends SceneNode {
  readonly graphicsData: GraphicsData[] = [];
  #fill: Readonly<FillStyle> = NO_FILL;
  #line: Readonly<LineStyle> = NO_LINE;
  #path: ShapePath | null = null;
  #contentBounds: Bounds | null = null;
  #fillTint = 0xffffff;
  #lineTint = 0xffffff;
  #fillTintAlpha = 1;
  #lineTintAlpha = 1;

  // Multiplied into every fill and line; changing them never rebuilds the shapes.
  get fillTint() {
    return this.#fillTint;
  }
  set fillTint(value: number) {
    if (value === this.#fillTint) return;
    this.#fillTint = value;
    this.invalidate(Change.Appearance);
  }
  get lineTint() {
    return this.#lineTint;
  }
  set lineTint(value: number) {
    if (value === this.#lineTint) return;
    this.#lineTint = value;
    this.invalidate(Change.Appearance);
  }
  get fillTintAlpha() {
    return this.#fillTintAlpha;
  }
  set fillTintAlpha(value: number) {
    if (value === this.#fillTintAlpha) return;
    this.#fillTintAlpha = value;
    this.invalidate(Change.Appearance);
  }
  get lineTintAlpha() {
    return this.#lineTintAlpha;
  }
  set lineTintAlpha(value: number) {
    if (value === this.#lineTintAlpha) return;
    this.#lineTintAlpha = value;
    this.invalidate(Change.Appearance);
  }

  /** The styles that the next shapes get. */
  get currentFill(): Readonly<FillStyle> {
    return this.#fill;
  }
  get currentLine(): Readonly<LineStyle> {
    return this.#line;
  }

  /** The line of the shapes that follow; a width of 0 without `native` draws none. */
  lineStyle(style: Partial<LineStyle> | number = 0, color = 0, alpha = 1, alignment = 0.5, native = false): this {
    this.finishPath();
    const given = typeof style === 'number' ? { width: style, color, alpha, alignment, native } : style;
    const line = { ...NO_LINE, ...given };
    line.visible = given.visible ?? ((line.width > 0 || line.native) && line.alpha > 0);
    this.#line = line;
    return this;
  }

  beginFill(color = 0, alpha = 1): this {
    return this.beginStyledFill({ color, alpha });
  }

  beginStyledFill(style: Partial<FillStyle>): this {
    this.finishPath();
    this.#fill = { ...NO_FILL, ...style, visible: style.visible ?? true };
    return this;
  }

  endFill(): this {
    this.finishPath();
    this.#fill = NO_FILL;
    return this;
  }

  moveTo(x: number, y: number): this {
    this.#pathBeingDrawn().moveTo(x, y);
    return this.#drawn();
  }
  lineTo(x: number, y: number): this {
    this.#pathBeingDrawn().lineTo(x, y);
    return this.#drawn();
  }
  quadraticCurveTo(cx: number, cy: number, x: number, y: number): this {
    this.#pathBeingDrawn().quadraticCurveTo(cx, cy, x, y);
    return this.#drawn();
  }
  bezierCurveTo(c1x: number, c1y: number, c2x: number, c2y: number, x: number, y: number): this {
    this.#pathBeingDrawn().bezierCurveTo(c1x, c1y, c2x, c2y, x, y);
    return this.#drawn();
  }
  closePath(): this {
    this.#path?.closePath();
    return this.#drawn();
  }

  /** Where the path that is being drawn stands. */
  get lastPoint(): PointLike | undefined {
    const coordinates = this.#path?.coordinates;
    if (!coordinates?.length) return undefined;
    return { x: coordinates[coordinates.length - 2], y: coordinates[coordinates.length - 1] };
  }

  drawRect(x: number, y: number, width: number, height: number): this {
    return this.drawShape(new ShapePath().rect(x, y, width, height));
  }
  drawRoundedRect(x: number, y: number, width: number, height: number, radius: number): this {
    return this.drawShape(new ShapePath().roundedRect(x, y, width, height, radius));
  }
  drawCircle(x: number, y: number, radius: number): this {
    return this.drawShape(new ShapePath().ellipse(x, y, radius, radius));
  }
  /** `rx` and `ry` are half the width and half the height. */
  drawEllipse(x: number, y: number, rx: number, ry: number): this {
    return this.drawShape(new ShapePath().ellipse(x, y, rx, ry));
  }
  drawPolygon(points: ArrayLike<number> | PointLike[], close = true): this {
    const flat =
      typeof points[0] === 'object'
        ? (points as PointLike[]).flatMap(({ x, y }) => [x, y])
        : (points as ArrayLike<number>);
    return this.drawShape(new ShapePath().polygon(flat, close));
  }

  /** Adds a ready shape with the current styles. */
  drawShape(shape: ShapePath): this {
    this.finishPath();
    this.graphicsData.push({ shape, fillStyle: { ...this.#fill }, lineStyle: { ...this.#line } });
    return this.#drawn();
  }

  clear(): this {
    this.graphicsData.length = 0;
    this.#path = null;
    return this.#drawn();
  }

  /** Ends the path that the single steps (`moveTo` …) have drawn; the next step begins another. */
  finishPath(): this {
    this.#path = null;
    return this;
  }

  /** Call it after changing shapes of `graphicsData` in place. */
  invalidateGeometry(): void {
    this.#drawn();
  }

  /** Call it after changing styles of `graphicsData` in place. */
  invalidateStyles(): void {
    this.#drawn();
  }

  #pathBeingDrawn(): ShapePath {
    if (!this.#path) {
      const shape = new ShapePath();
      this.drawShape(shape);
      this.#path = shape;
    }
    return this.#path;
  }

  #drawn(): this {
    this.#contentBounds = null;
    this.invalidate(Change.Content);
    return this;
  }

  /** The box around the shapes as drawn, true line widths included; one-pixel lines add nothing. */
  get contentBounds(): Bounds {
    if (this.#contentBounds) return this.#contentBounds;
    const bounds = new Bounds();
    for (const data of this.graphicsData) {
      const box = new Bounds();
      data.shape.addToBounds(box);
      const { visible, native, width, alignment } = data.lineStyle;
      const margin = visible && !native ? width * alignment : 0;
      if (!box.isEmpty()) bounds.addFrame(box.minX - margin, box.minY - margin, box.maxX + margin, box.maxY + margin);
    }
    return (this.#contentBounds = bounds);
  }

  override addContentBounds(bounds: Bounds, matrix?: Matrix): void {
    if (!matrix || (matrix.b === 0 && matrix.c === 0)) {
      bounds.addBounds(this.contentBounds, matrix);
      return;
    }
    // A turned box would be too large: measure the shapes themselves.
    for (const { shape, lineStyle } of this.graphicsData) {
      const box = new Bounds();
      shape.addToBounds(box, matrix);
      if (box.isEmpty()) continue;
      const margin = lineStyle.visible && !lineStyle.native ? lineStyle.width * lineStyle.alignment : 0;
      const marginX = margin * Math.hypot(matrix.a, matrix.c);
      const marginY = margin * Math.hypot(matrix.b, matrix.d);
      bounds.addFrame(box.minX - marginX, box.minY - marginY, box.maxX + marginX, box.maxY + marginY);
    }
  }

  /** Filled shapes are hit inside; outlines only through a `hitArea`. */
  override containsPoint(point: PointLike): boolean {
    const { contentBounds: box } = this;
    if (point.x < box.minX || point.x > box.maxX || point.y < box.minY || point.y > box.maxY) return false;
    return this.graphicsData.some(({ fillStyle, shape }) => fillStyle.visible && shape.contains(point.x, point.y));
  }
}
