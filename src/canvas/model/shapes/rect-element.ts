/*
 * Keeps a rectangle as an unscaled width, height and corner radius, and redraws it whenever one of
 * them changes. A drag goes through update, which leaves the position at the pressed point, and
 * then end, which moves it to the top left corner and makes the size positive. In a
 * transformation, transformUpdate folds the scale into the size, so only the sign of a mirroring
 * stays in it. Records, SVG nodes and outlines read the result.
 */
import { Matrix } from '@/geometry/matrix';
import type { PathData } from '@/geometry/path-data';
import type { PointLike } from '@/geometry/point';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import { ELEMENT_LINE_STYLE } from '../../defaults';
import type { SceneNode, ScenePointerEvent } from '../../scene';
import type { ElementRecord, OutlineOptions, SvgDataOptions, SvgNode } from '../element';
import { QGraphic, type ElementConfig } from '../graphic';
import { getDraggedBox } from './drag';
import { getSvgLength } from './svg-lengths';

/** A rectangle with round corners on demand. It keeps no scale: a scaling ends in its width and height. */
export class RectElement extends QGraphic {
  radius = 0;
  /** False after an import: the radius still has to follow the next scaling once. */
  isFitRadius = true;
  /** While the rectangle is dragged out: mirrors its path towards the pointer. */
  _pathDataFixupMatrix: Matrix | null = null;
  /**
   * The world transform as it was at the start of the latest transformUpdate, before the scale was
   * taken into the size.
   */
  originWorldTransform: Matrix | null = null;

  constructor(record?: ElementRecord | null, config?: ElementConfig) {
    super(config);
    this.type = DISPLAY_TYPE.RECT;
    this.isClosePath = true;
    this.isCCW = false;
    if (!record) return;
    // Has to run after super(): the field initialisers follow it and would set the radius back to
    // 0.
    this.parseJSON(record);
    // parseJSON draws only for a record with a numeric radius, so the others may still be without
    // graphics here.
    if (!this.graphicsData.length) this.draw();
  }

  get maxRadius(): number {
    return Math.min(Math.abs(this.originWidth), Math.abs(this.originHeight)) / 2;
  }

  override draw(): void {
    const { originWidth: width, originHeight: height } = this;
    // The limited value is written back: 50 on a 40 by 20 rectangle becomes 10 and stays 10 when
    // the rectangle grows later.
    this.radius = Math.max(0, Math.min(this.radius, this.maxRadius));
    this.clear().lineStyle(ELEMENT_LINE_STYLE);
    if (this.radius) this.drawRoundedRect(0, 0, width, height, this.radius);
    else this.drawRect(0, 0, width, height);
    super.draw();
    this.addHitArea();
  }

  // ---- drawn by a tool

  update(point: PointLike, event?: ScenePointerEvent): void {
    // The sizes keep their sign here, so a drag to the left gives a negative width from the
    // unmoved position. Outlines are built from the local bounds and need the mirror matrix to
    // land on the same side.
    const { dx, dy, directionX, directionY } = getDraggedBox(this.position, point, event);
    this.originWidth = dx;
    this.originHeight = dy;
    this.draw();
    this._pathDataFixupMatrix = new Matrix().scale(directionX, directionY);
  }

  override end(point: PointLike, event?: ScenePointerEvent): void {
    // Must come before the position is set, since the box is measured from the pressed point. From
    // 10 to -20, dx is -30: x becomes -20 and the width 30.
    const { dx, dy } = getDraggedBox(this.position, point, event);
    // With a positive size the outline needs no mirroring any more.
    this._pathDataFixupMatrix = null;
    this.isCCW = dx < 0;
    this.position.set(this.x + Math.min(dx, 0), this.y + Math.min(dy, 0));
    this.originWidth = Math.abs(dx);
    this.originHeight = Math.abs(dy);
    this.draw();
    super.end(point, event);
  }

  // ---- transformed by the selection frame

  transformUpdate(): void {
    this.originWorldTransform = this.worldTransform.clone();
    // A factor of -1 only mirrors and does not count as a scaling; the tolerance absorbs rounding.
    const isScaled = [this.scale.x, this.scale.y].some(factor => Math.abs(Math.abs(factor) - 1) > 1e-9);
    // A radius that does not fit yet is settled even at scale 1.
    if (isScaled || !this.isFitRadius) this.#takeScale();
    this.scaleLine?.updateEndPoints(this.rotation);
  }

  /**
   * Remembers size and radius and returns a function that puts them back; the scale is not part of
   * it. If neither size nor radius has changed, that function does not redraw.
   */
  holdForm(): () => void {
    const { originWidth, originHeight, radius, isFitRadius } = this;
    return () => {
      if (originWidth === this.originWidth && originHeight === this.originHeight && radius === this.radius) return;
      Object.assign(this, { originWidth, originHeight, radius, isFitRadius });
      this.draw();
    };
  }

  /** Draws the rectangle in its new size, so that its corners stay round. */
  #takeScale(): void {
    // Width and height include the scale, so they must be read before it is reset below: 40 at
    // scale 2 gives an originWidth of 80.
    const { width, height, scale } = this;
    this.originWidth = width;
    this.originHeight = height;
    if (!this.isFitRadius) {
      // Only the horizontal factor counts: 4 at scale 3 becomes 12. The draw below limits it to
      // the new size.
      this.radius *= Math.abs(scale.x);
      this.isFitRadius = true;
    }
    // Keeps a mirroring as -1; a factor of 0 becomes 1.
    scale.set(Math.sign(scale.x) || 1, Math.sign(scale.y) || 1);
    this.draw();
  }

  transformCommit(_kind?: string): void {
    this.shouldRedrawStroke = true;
  }

  // ---- record

  override toJSON(container?: SceneNode | null, options?: Record<string, unknown>): ElementRecord {
    const record = super.toJSON(container, options);
    record.radius = this.radius;
    record.maxRadius = this.maxRadius;
    return record;
  }

  override parseJSON(record: ElementRecord): void {
    super.parseJSON(record);
    if (typeof record.radius !== 'number') return;
    // The flag below changes only for a record with a scale: 3 makes it false, while 1 and -1 make
    // it true.
    this.radius = record.radius;
    // An imported rectangle that was stored before anything has scaled it.
    if (record.scale) this.isFitRadius = Math.abs(Math.abs(record.scale.x) - 1) < 1e-9;
    this.draw();
  }

  // ---- SVG

  embedRect(rect: Element, { r }: { r?: number } = {}): void {
    const [x, y, width, height] = ['x', 'y', 'width', 'height'].map(name => getSvgLength(rect, name));
    // Without r, or with 0, the radius stays as it was.
    if (r) this.radius = Math.min(r, width / 2, height / 2);
    this.position.set(x, y);
    this.originWidth = width;
    this.originHeight = height;
    this.draw();
    // The next transformUpdate multiplies the radius once by the scale it finds.
    this.isFitRadius = false;
  }

  getSVGShapeAttrs(): Record<string, number> {
    const { width, height } = this.getLocalBounds();
    const attributes = { x: 0, y: 0, width, height };
    return this.radius ? { ...attributes, rx: this.radius, ry: this.radius } : attributes;
  }

  override getSVGData(options?: SvgDataOptions): SvgNode {
    const node = super.getSVGData(options);
    // The rectangle's own attributes come last and win over equal names from the base node.
    return { ...node, tag: 'rect', attrs: { ...node.attrs, ...this.getSVGShapeAttrs() } };
  }

  override addOutline(path: PathData): void {
    const { width, height } = this.getLocalBounds();
    if (this.radius) path.roundRect(0, 0, width, height, this.radius);
    else path.rect(0, 0, width, height);
  }

  override toPathData(options?: OutlineOptions): PathData {
    const path = super.toPathData(options);
    return this._pathDataFixupMatrix ? path.transform(this._pathDataFixupMatrix) : path;
  }
}
