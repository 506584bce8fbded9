/*
 * Draws an ellipse at a hundred times its shown size and scales the element down by as much. While
 * a tool drags it out, the position stays at the press point and the shape is drawn towards the
 * pointer; at the end the position moves to the upper left corner and the shape is drawn from
 * there. Records, SVG elements and drags all lead to originWidth and originHeight, which are sizes
 * before scaling. Code that reads them must therefore take the scale into account.
 */
import { Matrix } from '@/geometry/matrix';
import { PathData } from '@/geometry/path-data';
import type { PointLike } from '@/geometry/point';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import { ELEMENT_LINE_STYLE } from '../../defaults';
import type { SceneNode, ScenePointerEvent } from '../../scene';
import type { ElementRecord, OutlineOptions, SvgDataOptions, SvgNode } from '../element';
import { QGraphic, type ElementConfig } from '../graphic';
import { getDraggedBox } from './drag';
import { getSvgLength } from './svg-lengths';

/** The shape is drawn this much larger, and the element scaled down. */
const CIRCLE_SMOOTH_FACTOR = 100;

/** An ellipse, whose curves stay smooth however far it is magnified. */
export class CircleElement extends QGraphic {
  /** While the circle is dragged out: mirrors its path towards the pointer. */
  _pathDataFixupMatrix: Matrix | null = null;

  constructor(record?: ElementRecord | null, config?: ElementConfig) {
    super(config);
    this.type = DISPLAY_TYPE.CIRCLE;
    this.isClosePath = true;
    if (!record) return;
    this.parseJSON(record);
    // parseJSON draws only if the record has a width, a height and a scale without zeros; any
    // other record gets its first drawing here.
    if (!this.graphicsData.length) this.#drawFromCorner();
  }

  override draw(center: PointLike = { x: 0, y: 0 }): void {
    this.clear()
      .lineStyle(ELEMENT_LINE_STYLE)
      .drawEllipse(center.x, center.y, this.originWidth / 2, this.originHeight / 2);
    super.draw();
    if (!this.enableFill) this.addHitArea();
  }

  /**
   * With the centre at half the size, the bounding box begins at the local origin, which is what
   * position, outline and SVG attributes count on.
   */
  #drawFromCorner(): void {
    this.draw({ x: this.originWidth / 2, y: this.originHeight / 2 });
  }

  /** Draws the shape `factor` times its shown size, scaled down by as much. */
  smooth(factor = CIRCLE_SMOOTH_FACTOR): void {
    // Both sizes are read before anything changes. A shown width of 30 gives an originWidth of
    // 3000 and a scale of 0.01; a mirrored element keeps its negative sign, and a scale of 0
    // counts as positive.
    const { width, height } = this;
    this.originWidth = Math.abs(width * factor);
    this.originHeight = Math.abs(height * factor);
    this.scale.set((Math.sign(this.scale.x) || 1) / factor, (Math.sign(this.scale.y) || 1) / factor);
    this.#drawFromCorner();
  }

  // ---- drawn by a tool

  override start(point: PointLike, event?: ScenePointerEvent): void {
    super.start(point, event);
    this.smooth();
  }

  update(point: PointLike, event?: ScenePointerEvent): void {
    const { dx, dy, directionX, directionY } = getDraggedBox(this.position, point, event);
    // The fixed factor fits only because start has already set the scale to a hundredth. For dx =
    // -30 the width is 3000 and the centre lies at -1500, so the ellipse reaches from the press
    // point 30 to the left.
    this.originWidth = Math.abs(dx) * CIRCLE_SMOOTH_FACTOR;
    this.originHeight = Math.abs(dy) * CIRCLE_SMOOTH_FACTOR;
    this.draw({ x: (dx / 2) * CIRCLE_SMOOTH_FACTOR, y: (dy / 2) * CIRCLE_SMOOTH_FACTOR });
    this._pathDataFixupMatrix = new Matrix().scale(directionX, directionY);
  }

  override end(point: PointLike, event?: ScenePointerEvent): void {
    // The box is measured from the position, so this has to come before the position is moved. A
    // drag from x = 50 with dx = -30 ends with x = 20.
    const { dx, dy } = getDraggedBox(this.position, point, event);
    this._pathDataFixupMatrix = null;
    this.isCCW = dx < 0;
    this.originWidth = Math.abs(dx) * CIRCLE_SMOOTH_FACTOR;
    this.originHeight = Math.abs(dy) * CIRCLE_SMOOTH_FACTOR;
    this.position.set(this.x + Math.min(dx, 0), this.y + Math.min(dy, 0));
    this.#drawFromCorner();
    super.end(point, event);
  }

  // ---- transformed by the selection frame

  transformUpdate(): void {
    this.scaleLine?.updateEndPoints(this.rotation);
  }

  transformCommit(_kind?: string): void {
    this.shouldRedrawStroke = true;
  }

  // ---- record

  override toJSON(container?: SceneNode | null, options?: Record<string, unknown>): ElementRecord {
    const record = super.toJSON(container, options);
    const { width, height } = this.getLocalBounds();
    // The inverse of parseJSON: 3000 at a scale of 0.01 is stored as 30, and 30 / 0.01 gives 3000
    // again.
    record.width = record.scale!.x * width;
    record.height = record.scale!.y * height;
    return record;
  }

  override parseJSON(record: ElementRecord): void {
    const { width, height, scale } = record;
    if (width !== undefined && height !== undefined && scale?.x && scale.y) {
      this.originWidth = Math.abs(width / scale.x);
      this.originHeight = Math.abs(height / scale.y);
      this.#drawFromCorner();
    }
    super.parseJSON(record);
  }

  // ---- SVG

  embedShape(cx: number, cy: number, rx: number, ry = rx): void {
    this.originWidth = 2 * rx;
    this.originHeight = 2 * ry;
    this.position.set(cx - rx, cy - ry);
    // Drawn at plain size first, because smooth takes its measure from the shown width and height.
    this.#drawFromCorner();
    this.smooth();
  }

  embedCircle(circle: Element): void {
    this.embedShape(getSvgLength(circle, 'cx'), getSvgLength(circle, 'cy'), getSvgLength(circle, 'r'));
  }

  embedEllipse(ellipse: Element): void {
    const [cx, cy, rx, ry] = ['cx', 'cy', 'rx', 'ry'].map(name => getSvgLength(ellipse, name));
    this.embedShape(cx, cy, rx, ry);
  }

  getSVGShapeAttrs(): Record<string, number> {
    // The division here and the scale that getSVGData appends cancel each other, so the result is
    // right for any scale of the element.
    const rx = this.originWidth / CIRCLE_SMOOTH_FACTOR / 2;
    const ry = this.originHeight / CIRCLE_SMOOTH_FACTOR / 2;
    return this.originWidth === this.originHeight ? { cx: rx, cy: ry, r: rx } : { cx: rx, cy: ry, rx, ry };
  }

  override getSVGData(options?: SvgDataOptions): SvgNode {
    const node = super.getSVGData(options);
    return {
      ...node,
      tag: this.originWidth === this.originHeight ? 'circle' : 'ellipse',
      attrs: {
        ...node.attrs,
        ...this.getSVGShapeAttrs(),
        transform: `${node.attrs.transform} scale(${CIRCLE_SMOOTH_FACTOR})`,
      },
    };
  }

  /** As large as it is shown: the number of its curves, and so of its nodes, follows from that. */
  override addOutline(path: PathData): void {
    // A zero scale counts as 1, since it is divided by below. With 3000 at 0.01 the ellipse is
    // built with a radius of 15, then enlarged to 1500 in local units.
    const [scaleX, scaleY] = [Math.abs(this.scale.x) || 1, Math.abs(this.scale.y) || 1];
    const [rx, ry] = [(this.originWidth / 2) * scaleX, (this.originHeight / 2) * scaleY];
    const shown = new PathData(path.options);
    shown.ellipse(rx, ry, rx, ry);
    shown.transform(new Matrix().scale(1 / scaleX, 1 / scaleY)).forEachCommand(command => path.addCommand(command));
  }

  override toPathData(options?: OutlineOptions): PathData {
    const path = super.toPathData(options);
    // The outline always lies right of and below the origin, so during a drag to the left or
    // upwards it is mirrored to where draw put the shape.
    return this._pathDataFixupMatrix ? path.transform(this._pathDataFixupMatrix) : path;
  }
}
