import { Bounds } from '@/geometry/bounds';
import { CurvePoints } from '@/geometry/flatten';
import { PathData } from '@/geometry/path-data';
import type { PointLike } from '@/geometry/point';
import { getGraphicRealPoints } from '@/geometry/real-points';
import { StrokeBoundsCollector } from '@/geometry/stroke-bounds';
import { DISPLAY_LIFE_CYCLE } from '@/protocol/canvas-defaults';
import { DISPLAY_VIEW_TYPE } from '../enums';
import { Change, type HitArea, type SceneNode, type ScenePointerEvent } from '../scene';
import type { ElementRecord } from './element';
import { addShape, shapesOf } from './element-path';
import { PolygonArea } from './polygon-area';
import { getShapePoints } from './shape-points';
import { ColouredGraphic } from './coloured-graphic';

/**
 * The base of every element that draws shapes. In the laser view it is outlined, and filled on demand, in its layer's
 * colour; in the print view it shows its own style, the stroke through a path of its own. Shapes are drawn white and
 * coloured by tints, so that hovering or recolouring builds nothing anew.
 */
export class QGraphic extends ColouredGraphic {
  /** Local size. */
  originWidth = 0;
  originHeight = 0;
  isCCW: boolean | undefined = undefined;
  strokeRealBounds = new Bounds();

  // ---- drawing

  /** Kinds draw their shape first, then call this. */
  draw(..._options: any[]): void {
    this.toggleFill(this.isFill);
    this.shouldRedrawStroke = true;
  }

  undo(): void {
    this.clear();
  }

  addHitArea(hitArea?: HitArea | null, minSize = 1): void {
    if (hitArea) {
      this.hitArea = hitArea;
      return;
    }
    const area = this.getLocalBounds();
    area.pad(Math.max(0, minSize - area.width) / 2, Math.max(0, minSize - area.height) / 2);
    this.hitArea = area;
  }

  addLineHitArea(start: PointLike, end: PointLike, halfWidth = 1): void {
    const angle = Math.atan2(end.y - start.y, end.x - start.x);
    const side = (turn: number) => ({
      x: Math.round(Math.cos(angle + turn) * halfWidth * 10) / 10,
      y: Math.round(Math.sin(angle + turn) * halfWidth * 10) / 10,
    });
    const [u, w] = [side(-Math.PI / 2), side(Math.PI / 2)];
    this.hitArea = new PolygonArea([
      start.x + u.x,
      start.y + u.y,
      start.x + w.x,
      start.y + w.y,
      end.x + w.x,
      end.y + w.y,
      end.x + u.x,
      end.y + u.y,
    ]);
  }

  /** A drawing tool begins the element. */
  start(point: PointLike, _event?: ScenePointerEvent): void {
    this.emit(DISPLAY_LIFE_CYCLE.DRAW_BEGIN, this);
    this.position.copyFrom(point);
  }

  end(_point?: PointLike, _event?: ScenePointerEvent): void {
    this.toggleFill(this.isFill);
    this.done();
  }

  done(): void {
    this.emit(DISPLAY_LIFE_CYCLE.DRAW_DONE, this);
    this.shouldRedrawStroke = true;
  }

  // ---- hover

  setUpHoverEvent(): void {
    this.on('pointerover', this.highlightBound, this);
    this.on('pointerout', this.reset, this);
  }

  highlightBound(_event?: unknown): void {
    this.isHighlight = true;
    this.#tintOutline(this.config.hoverColor ?? 0, 1);
    this.strokeDisplay?.highlightBound();
  }

  reset(): void {
    this.isHighlight = false;
    this.#tintOutline(undefined, this.isStrokeDisplay ? 0 : undefined);
    this.strokeDisplay?.reset();
  }

  #tintOutline(tint: number | undefined, tintAlpha: number | undefined): void {
    const line = this.pathGraphicsData?.lineStyle;
    if (!line) return;
    line.tint = tint;
    line.tintAlpha = tintAlpha;
    this.invalidate(Change.Appearance);
  }

  // ---- points and bounds

  /** All points of all shapes in one list: x0, y0, x1, y1, … */
  getOriginalPoints(curves = new CurvePoints()): number[] {
    const points: number[] = [];
    for (const shape of shapesOf(this))
      for (const contour of getShapePoints(shape, curves)) for (const value of contour) points.push(value);
    return points;
  }

  getRealPoints(container?: SceneNode | null): PointLike[][] {
    return getGraphicRealPoints(this, container);
  }

  getRealBounds(bounds = new Bounds()): Bounds {
    this.finishPath();
    const { worldTransform } = this;
    for (const shape of shapesOf(this)) shape.addToBounds(bounds, worldTransform);
    return bounds;
  }

  countGraphicsPoints(): number {
    return this.getOriginalPoints().length / 2;
  }

  /** On a stroke display: the world box of the stroke itself, its corners and caps included. */
  calcStrokeRealBounds(): void {
    if (!this.isStrokeDisplay) return;
    this.owner?.syncOutlineDisplayTransform();
    const [data] = this.graphicsData;
    if (!data) return;
    this.strokeRealBounds.clear();
    if (this.displayStyle?.stroke?.alignment === 0) {
      this.owner?.getRealBounds?.(this.strokeRealBounds);
      return;
    }
    const outline = new PathData();
    addShape(outline, data.shape);
    const collector = new StrokeBoundsCollector(data.lineStyle, this.worldTransform);
    outline.runOn({ path: collector });
    collector.finish();
    this.strokeRealBounds.addBounds(collector.bounds);
  }

  getStrokeRealBounds(): Bounds {
    if (this.strokeDisplay && !this.isStrokeDisplay) return this.strokeDisplay.getStrokeRealBounds();
    this.calcStrokeRealBounds();
    const copy = new Bounds();
    copy.addBounds(this.strokeRealBounds);
    return copy;
  }

  override isVaild(): boolean {
    return !this.destroyed && this.isValid && this.graphicsData.length > 0 && super.isVaild();
  }

  // ---- record

  override toJSON(container?: SceneNode | null, options?: Record<string, unknown>): ElementRecord {
    const record = super.toJSON(container, options);
    const { width, height } = this.getLocalBounds();
    // In the container's units, as the scale that they are read with.
    record.width = width * record.scale!.x;
    record.height = height * record.scale!.y;
    record.isFill = this.isFill;
    record.lineColor = this.config.lineColor;
    record.fillColor = this.config.fillColor;
    return record;
  }

  override parseJSON(record: ElementRecord): void {
    if (record.fill?.paintType) this.lastFillType = this.displayStyle?.fill?.paintType;
    super.parseJSON(record);
    const { config } = this;
    if ('viewType' in record) {
      if (record.viewType !== (config.viewType ?? DISPLAY_VIEW_TYPE.LASER)) this.isRedrawed = false;
      config.viewType = record.viewType;
    }
    if (record.hoverColor !== undefined) config.hoverColor = record.hoverColor;
    if (record.enableFill !== undefined) this.enableFill = record.enableFill;
    if (RESTYLING_FIELDS.some(key => key in record)) {
      if (record.lineColor !== undefined) config.lineColor = record.lineColor;
      if (record.fillColor !== undefined) config.fillColor = record.fillColor;
      this.toggleFill(record.isFill ?? this.isFill);
    }
    const scale = record.scale ?? this.scale;
    if (record.width !== undefined) this.originWidth = scale.x ? record.width / Math.abs(scale.x) : 0;
    if (record.height !== undefined) this.originHeight = scale.y ? record.height / Math.abs(scale.y) : 0;
  }
}

const RESTYLING_FIELDS = [
  'isFill',
  'lineColor',
  'fillColor',
  'layerColor',
  'layerTag',
  'enableFill',
  'fill',
  'stroke',
  'viewType',
] as const;
