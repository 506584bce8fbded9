/*
 * Keeps a straight line as a position and an end point relative to it, and draws it from the local
 * origin. A tool changes the end point through update and finishes with end; records and SVG
 * elements set it directly. Whoever changes the end point has to draw again, and has to renew the
 * hit area as well, because draw alone leaves that out.
 */
import type { PathData } from '@/geometry/path-data';
import { Point, type PointLike } from '@/geometry/point';
import type { Rectangle } from '@/geometry/rectangle';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import { ELEMENT_LINE_STYLE } from '../../defaults';
import type { SceneNode, ScenePointerEvent } from '../../scene';
import type { ElementRecord, SvgDataOptions, SvgNode } from '../element';
import { QGraphic, type ElementConfig } from '../graphic';
import { getSvgLength, getSvgPoints } from './svg-lengths';

/** Upright and level lines have an extent all the same, or they couldn't be scaled. */
const LINE_MIN_EXTENT = 0.001;
/** Half the width of the area in which a pointer meets the line. */
const LINE_HIT_WIDTH = 3;

/** A straight line from its origin to its end point. */
export class LineElement extends QGraphic {
  /**
   * In local coordinates: a line from (10, 10) to (40, 30) has the end point (30, 20).
   */
  readonly endPoint = new Point();

  constructor(record?: ElementRecord | null, config?: ElementConfig) {
    super(config);
    this.type = DISPLAY_TYPE.LINE;
    this.isClosePath = false;
    this.lockRatio = false;
    if (!record) return;
    this.parseJSON(record);
    // parseJSON redraws only a line that already has graphics, so a new one gets its first drawing
    // here.
    this.#drawWithHitArea();
  }

  override draw(): void {
    this.clear().lineStyle(ELEMENT_LINE_STYLE).moveTo(0, 0).lineTo(this.endPoint.x, this.endPoint.y).endFill();
    super.draw();
  }

  #drawWithHitArea(): void {
    this.draw();
    this.addLineHitArea({ x: 0, y: 0 }, this.endPoint, LINE_HIT_WIDTH);
  }

  update(point: PointLike, event?: ScenePointerEvent): void {
    const dx = point.x - this.x;
    const dy = point.y - this.y;
    const isLevel = Math.abs(dx) > Math.abs(dy);
    const isStraight = !!event?.shiftKey;
    // With the shift key the smaller part of the drag is dropped: (30, 10) becomes (30, 0), and
    // (10, 30) becomes (0, 30). Equal parts, such as (20, 20), give an upright line.
    this.endPoint.set(isStraight && !isLevel ? 0 : dx, isStraight && isLevel ? 0 : dy);
    this.draw();
  }

  override end(point: PointLike, event?: ScenePointerEvent): void {
    this.update(point, event);
    this.toggleFill(this.isFill);
    // While the line is dragged only its drawing follows; the hit area is made once, from the
    // final end point.
    this.addLineHitArea({ x: 0, y: 0 }, this.endPoint, LINE_HIT_WIDTH);
    this.done();
  }

  override getLocalBounds(out?: Rectangle): Rectangle {
    const bounds = super.getLocalBounds(out);
    // Only an extent of zero is replaced, so transformCommit can recognise a level or upright line
    // by comparing with exactly this value.
    bounds.width ||= LINE_MIN_EXTENT;
    bounds.height ||= LINE_MIN_EXTENT;
    return bounds;
  }

  transformUpdate(): void {
    this.shouldRedrawStroke = true;
  }

  /** A level or upright line keeps no scale across its direction: its extent there means nothing. */
  transformCommit(_kind?: string): void {
    const { width, height } = this.getLocalBounds();
    if (width === LINE_MIN_EXTENT) this.scale.x = 1;
    if (height === LINE_MIN_EXTENT) this.scale.y = 1;
    this.draw();
  }

  /** A click with the line tool draws none. */
  override isVaild(): boolean {
    return (this.endPoint.x !== 0 || this.endPoint.y !== 0) && super.isVaild();
  }

  override hasVisiblePaintArea(): boolean {
    // In the print view a line shows nothing but its stroke, so the fill has no say there.
    return this.isPrintView ? this.isStrokeStyleVisible() : super.hasVisiblePaintArea();
  }

  override toJSON(container?: SceneNode | null, options?: Record<string, unknown>): ElementRecord {
    const record = super.toJSON(container, options);
    record.endPoint = { x: this.endPoint.x, y: this.endPoint.y };
    return record;
  }

  override parseJSON(record: ElementRecord): void {
    super.parseJSON(record);
    // A record without an end point, such as one that changes only colours, leaves the line's
    // course as it is.
    if (!record.endPoint) return;
    this.endPoint.copyFrom(record.endPoint);
    if (this.graphicsData.length) this.#drawWithHitArea();
  }

  #embed(x1: number, y1: number, x2: number, y2: number): void {
    this.position.set(x1, y1);
    this.endPoint.set(x2 - x1, y2 - y1);
    this.#drawWithHitArea();
  }

  embedLine(line: Element): void {
    const [x1, y1, x2, y2] = ['x1', 'y1', 'x2', 'y2'].map(name => getSvgLength(line, name));
    this.#embed(x1, y1, x2, y2);
  }

  /** A polyline of two points. */
  embedPolyline(polyline: Element): void {
    // Missing numbers fall back to the start: a single point (10, 20) gives an end point of (0,
    // 0), and no points at all a line without length at the origin.
    const [x1 = 0, y1 = 0, x2 = x1, y2 = y1] = getSvgPoints(polyline);
    this.#embed(x1, y1, x2, y2);
  }

  override addOutline(path: PathData): void {
    // The path stays open, and it is in local coordinates like the drawing.
    path.moveTo(0, 0);
    path.lineTo(this.endPoint.x, this.endPoint.y);
  }

  getSVGShapeAttrs(): Record<string, number> {
    return { x1: 0, y1: 0, x2: this.endPoint.x, y2: this.endPoint.y };
  }

  override getSVGData(options?: SvgDataOptions): SvgNode {
    const node = super.getSVGData(options);
    return { ...node, tag: 'line', attrs: { ...node.attrs, ...this.getSVGShapeAttrs() } };
  }
}
