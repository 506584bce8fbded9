/*
 * Turns a flat list of coordinates into a scene shape, a record and an SVG node. The constructor
 * reads the record first and the points next, and draws last, because drawing needs both the
 * points and the open or closed state. Record and SVG take their coordinates from
 * getOriginalPoints, not from the points field.
 */
import { roundNumber } from '@/geometry/numbers';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import { ELEMENT_LINE_STYLE } from '../../defaults';
import { ShapePath, type SceneNode } from '../../scene';
import type { ElementRecord, SvgDataOptions, SvgNode } from '../element';
import { QGraphic, type ElementConfig } from '../graphic';

/** A polygon, or an open line of several points. */
export class PolygonElement extends QGraphic {
  /** x0, y0, x1, y1, … */
  points: number[] = [];

  constructor(record?: ElementRecord | null, config?: ElementConfig) {
    super(config);
    this.type = DISPLAY_TYPE.POLYGON;
    if (!record) return;
    this.parseJSON(record);
    // The list is a copy, with numeric strings turned into numbers; without points it stays empty
    // and nothing is outlined.
    this.points = Array.from(record.points ?? [], Number);
    this.draw();
  }

  override draw(): void {
    if (this.points.length) {
      const shape = new ShapePath().polygon(this.points, this.isClosePath);
      // As everybody fills it who gets it: exports and operations name no rule for polygons.
      shape.fillRule = 'nonzero';
      this.clear().lineStyle(ELEMENT_LINE_STYLE).drawShape(shape);
    }
    super.draw();
  }

  transformCommit(kind?: string): void {
    // A call without a kind counts as a change of form too.
    if (kind !== 'translate') this.shouldRedrawStroke = true;
  }

  override toJSON(container?: SceneNode | null, options?: Record<string, unknown>): ElementRecord {
    const record = super.toJSON(container, options);
    record.points = this.getOriginalPoints();
    return record;
  }

  override getSVGData(options: SvgDataOptions = {}): SvgNode {
    const node = super.getSVGData(options);
    const round = (value: number) => roundNumber(value, options.fractionPrecision);
    const flat = this.getOriginalPoints();
    let points = '';
    // The bound skips a last x that has no y.
    for (let i = 0; i + 1 < flat.length; i += 2) points += `${round(flat[i])},${round(flat[i + 1])} `;
    return {
      ...node,
      tag: this.isClosePath ? 'polygon' : 'polyline',
      attrs: points ? { ...node.attrs, points } : node.attrs,
    };
  }
}
