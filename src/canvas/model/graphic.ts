/*
 * Holds what drawn elements have in common: styling, hit areas, hover, bounds and records. Styling
 * runs in two steps. First the colours become tints on the element, then the styles of the entries
 * in `graphicsData` are brought up to date, and the geometry is invalidated if something about its
 * construction changed. `toggleFill` runs both steps and is the way in for drawing as well as for
 * records. In the print view an element may leave its stroke to a second display, which is styled
 * by a branch of its own; hovering and stroke bounds are passed on to that display.
 */
import { Bounds } from '@/geometry/bounds';
import { CurvePoints } from '@/geometry/flatten';
import { Matrix } from '@/geometry/matrix';
import { PathData } from '@/geometry/path-data';
import type { PointLike } from '@/geometry/point';
import { getGraphicRealPoints } from '@/geometry/real-points';
import { Rectangle } from '@/geometry/rectangle';
import { StrokeBoundsCollector } from '@/geometry/stroke-bounds';
import { DISPLAY_LIFE_CYCLE, DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import { DEFAULT_DISPLAY_CONFIG, DEFAULT_DISPLAY_STYLE } from '../defaults';
import { DISPLAY_VIEW_TYPE, type PaintType } from '../enums';
import {
  Change,
  GraphicsNode,
  type FillStyle,
  type Picture,
  type GraphicsData,
  type HitArea,
  type LineStyle,
  type SceneNode,
  type ScenePointerEvent,
} from '../scene';
import { GlobalCanvasConfig } from './global-config';
import { isGradientPaint, showsGradient } from './display-style';
import { ElementOf, type ElementRecord } from './element';
import { addShape, shapesOf } from './drawn-shapes';
import {
  newGradientTexture,
  paintFillGradient,
  paintOrLog,
  paintStrokeGradient,
  type GradientTexture,
} from './gradient';
import { PolygonArea } from './polygon-area';
import type { PaintRecord } from './record';
import { getShapePoints } from './shape-points';
import { HOVER_LINE, hasStrokeMask, styleStrokeLine } from './stroke-line';

export interface ElementConfig {
  viewType?: DISPLAY_VIEW_TYPE;
  lineColor?: number;
  fillColor?: number;
  hoverColor?: number;
  /** The layer's colour doesn't take the place of `lineColor` and `fillColor`. */
  skipLayerColor?: boolean;
  originLayerData?: Record<string, unknown>;
}

const WHITE = 0xffffff;

/** Colours come as tints. Written one by one: `Object.assign` takes several times as long, and thousands are restyled. */
function makePlain(style: FillStyle | LineStyle, visible: boolean): void {
  // Texture, matrix and line width stay as they are; the callers set them.
  style.color = WHITE;
  style.alpha = 1;
  style.visible = visible;
}

/** Gradients bring their own colours. */
const tintOf = (paint: PaintRecord | undefined) => (isGradientPaint(paint) ? WHITE : (paint?.color ?? 0));
/**
 * The stops of a gradient carry their own alpha, so the paint's is left out here.
 */
const tintAlphaOf = (paint: PaintRecord) => (isGradientPaint(paint) ? 1 : (paint.alpha ?? 1));

/**
 * The base of every element that draws shapes. In the laser view it is outlined, and filled on demand, in its layer's
 * colour; in the print view it shows its own style, the stroke through a path of its own. Shapes are drawn white and
 * coloured by tints, so that hovering or recolouring builds nothing anew.
 */
export class QGraphic extends ElementOf(GraphicsNode) {
  config: ElementConfig;
  /** Local size. */
  originWidth = 0;
  originHeight = 0;
  /** Filled in the laser view. */
  isFill = false;
  isCCW: boolean | undefined = undefined;
  /**
   * Remembered so that recolouring in the print view, while the pointer is over the element, keeps
   * the hover colour on the stroke.
   */
  isHighlight = false;
  /** The drawn shapes fit the present styles. */
  isRedrawed = false;
  /**
   * The paint type from before the latest record that brought one. `reDraw` compares it with the
   * present type to notice a switch between, say, colour and gradient.
   */
  lastFillType: PaintType | undefined = undefined;
  /** The shape whose line shows that the pointer is over the element. */
  pathGraphicsData: GraphicsData | undefined = undefined;
  originStrokeLocalBounds = new Rectangle();
  strokeRealBounds = new Bounds();
  /**
   * Made when a gradient is first needed and no shared texture is there. The element owns it and
   * destroys it; a shared one is merely let go.
   */
  fillTexture: Picture | null = null;
  strokeTexture: Picture | null = null;

  constructor(config?: ElementConfig) {
    super();
    // The defaults are copied because `parseJSON` and `setDefaultColor` write into `config`. An
    // object passed in is kept as it is, so those writes reach the caller's object too.
    this.config = config ?? { ...DEFAULT_DISPLAY_CONFIG, originLayerData: {} };
    this.displayStyle = { fill: { ...DEFAULT_DISPLAY_STYLE.fill }, stroke: { ...DEFAULT_DISPLAY_STYLE.stroke } };
    this.type = DISPLAY_TYPE.LINE;
    // The global switch as it stands at creation; a record with `enableFill` replaces it for this
    // element.
    this.enableFill = GlobalCanvasConfig.enableFill;
    this.interactive = true;
  }

  override get viewType(): DISPLAY_VIEW_TYPE | undefined {
    return this.config.viewType;
  }

  get hoverColor(): number | undefined {
    return this.config.hoverColor;
  }

  /** The element draws its stroke itself. */
  get isStrokeDisplay(): boolean {
    return this.isPrintView && !this.useStrokeDisplay;
  }

  // ---- drawing

  /** Kinds draw their shape first, then call this. */
  draw(..._options: any[]): void {
    // Needs the shapes to be there already, since styling goes through the entries of
    // `graphicsData`.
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
    // An offset at a right angle to the line, rounded to tenths. From (0, 0) to (10, 0) with half
    // width 1, `u` is (0, −1) and `w` is (0, 1).
    const side = (turn: number) => ({
      x: Math.round(Math.cos(angle + turn) * halfWidth * 10) / 10,
      y: Math.round(Math.sin(angle + turn) * halfWidth * 10) / 10,
    });
    const [u, w] = [side(-Math.PI / 2), side(Math.PI / 2)];
    // The corners go round the strip: both at the start, then both at the end in opposite order.
    // Another order would make the polygon cross itself.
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
    // Listeners run before the element is moved, so they still see its former position.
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

  // ---- colours

  toggleFill(isFill = this.isFill, redraw = true): void {
    // Has to be stored first, because `setLineMode` reads it. With `redraw` false just the tints
    // change and the styles of the shapes are left alone.
    this.isFill = isFill;
    if (isFill) this.setFillMode();
    else this.setLineMode();
    if (redraw) this.reDraw();
  }

  getRenderColor(): { lineColor: number; fillColor: number } {
    const { skipLayerColor, lineColor = 0, fillColor = 0 } = this.config;
    if (!this.layerColor || skipLayerColor) return { lineColor, fillColor };
    // '#ff8000' becomes 0xff8000 for line and fill alike; text that isn't a hexadecimal number
    // becomes 0, black.
    const color = Number.parseInt(this.layerColor.replace('#', ''), 16) || 0;
    return { lineColor: color, fillColor: color };
  }

  setFillMode(): void {
    // Both modes run the same code here; the difference comes from `isFill`, which `toggleFill`
    // has already stored.
    this.setLineMode();
  }

  setLineMode(): void {
    this.changeColor({ ...this.getRenderColor(), isFill: this.isFill });
  }

  /** Takes the colours with which the next shapes would be drawn as the element's own. */
  setDefaultColor(): void {
    this.config.fillColor = this.currentFill.color;
    this.config.lineColor = this.currentLine.color;
    this.isFill = this.currentFill.visible;
  }

  changeColor({ lineColor, fillColor, isFill }: { lineColor: number; fillColor: number; isFill?: boolean }): void {
    // In the laser view a fill is switched off through its alpha, not by removing it, so filling
    // and unfilling needs no new geometry.
    if (!this.isPrintView) {
      this.lineTint = lineColor;
      this.lineTintAlpha = 1;
      this.fillTint = fillColor;
      this.fillTintAlpha = this.enableFill && (isFill ?? this.isFill) ? 1 : 0;
      return;
    }
    // In the print view the colours passed in are ignored; the element's own style decides.
    const { fill, stroke } = this.displayStyle ?? {};
    this.fillTint = tintOf(fill);
    this.fillTintAlpha = fill?.visible ? tintAlphaOf(fill) : 0;
    // The separate display draws the stroke, so the element's own outline is made transparent.
    if (this.useStrokeDisplay) {
      this.lineTintAlpha = 0;
      return;
    }
    this.lineTint = this.isHighlight ? (this.config.hoverColor ?? 0) : tintOf(stroke);
    // A stroke without a width, or with a width of 0, stays hidden even if it is marked visible.
    this.lineTintAlpha = stroke?.visible && (stroke.width ?? 0) > 0 ? tintAlphaOf(stroke) : 0;
  }

  /** Brings the styles of the drawn shapes up to date; how they are built changes only when it has to. */
  reDraw(): void {
    const fillType = this.displayStyle?.fill?.paintType;
    const hasOtherPaint = Boolean(this.lastFillType && fillType && this.lastFillType !== fillType);
    const isChanged = this.isStrokeDisplay ? this.#styleStroke() : this.#styleShapes();
    // `isRedrawed` is false at first and after a change of view. A stroke display that has a shape
    // reports a change each time, so it is rebuilt on each call.
    if (this.isRedrawed && !hasOtherPaint && !isChanged) return;
    this.invalidateStyles();
    this.isRedrawed = true;
  }

  /** Area and outline of all shapes. Whether something about how they are built has changed. */
  #styleShapes(): boolean {
    const { graphicsData, isPrintView } = this;
    // Doesn't depend on `isFill`: an unfilled laser shape keeps its area in the geometry with a
    // tint alpha of 0.
    const visible = isPrintView || this.enableFill;
    const hasGradient = isPrintView && showsGradient(this.displayStyle?.fill);
    const gradient = hasGradient ? this.getFillGradientTexture() : undefined;
    let isChanged = false;
    for (const { fillStyle, lineStyle } of graphicsData) {
      // The comparison must come before `makePlain`, which overwrites what is compared. A gradient
      // counts as a change both when it is there now and when an earlier one has to go.
      isChanged ||= Boolean(gradient || fillStyle.texture) || fillStyle.visible !== visible;
      isChanged ||= !lineStyle.native || !lineStyle.visible;
      makePlain(fillStyle, visible);
      makePlain(lineStyle, true);
      fillStyle.texture = gradient?.texture ?? null;
      // The gradient's matrix leads from the element to pixels, while the style takes the way
      // back. It is cloned because inverting the shared one in place would turn it round again for
      // the second shape.
      fillStyle.matrix = gradient?.matrix.clone().invert() ?? null;
      lineStyle.native = true;
      lineStyle.width = 1;
    }
    const [first, second] = graphicsData;
    // Two entries with one shape are what `#styleStroke` leaves behind. One outline is enough
    // then.
    if (second && second.shape === first.shape) second.lineStyle.visible = false;
    this.pathGraphicsData = first;
    return isChanged;
  }

  /** The stroke of the first shape, as wide as it is. */
  #styleStroke(): boolean {
    const [first, second] = this.graphicsData;
    this.pathGraphicsData = undefined;
    // Nothing is drawn yet, so there is nothing to style and no change to report.
    if (!first) return false;
    makePlain(first.fillStyle, false);
    makePlain(first.lineStyle, true);
    // Clears what `#styleShapes` may have left if this element filled its shape before.
    first.fillStyle.texture = first.fillStyle.matrix = null;
    const hasGradient = showsGradient(this.displayStyle?.stroke);
    styleStrokeLine(first.lineStyle, this, hasGradient ? this.getStrokeGradientTexture() : undefined);
    // The second entry draws the same shape once more: the outline that shows when the pointer is over it.
    if (!second)
      this.graphicsData.push({
        shape: first.shape,
        fillStyle: { ...first.fillStyle, visible: false },
        lineStyle: { ...HOVER_LINE },
      });
    // Hovering tints this entry, not the stroke itself. Its line is a copy of `HOVER_LINE`, so
    // tinting it leaves the constant alone.
    this.pathGraphicsData = this.graphicsData[1];
    // `#styleShapes` hides this outline, so it has to be shown again after a stay in the other
    // view.
    this.pathGraphicsData.lineStyle.visible = true;
    return true;
  }

  getFillGradientTexture(): GradientTexture | undefined {
    const { parent } = this;
    const sharesBox = this.useParentBoundForGradient && parent;
    const box = sharesBox ? parent.getLocalBounds() : this.getLocalBounds();
    // The box is in the parent's coordinates, so the element's turn and position have to be added
    // to reach it. One gradient can thus run across several children.
    const extra = sharesBox ? new Matrix().rotate(this.rotation).translate(this.x, this.y) : null;
    return paintOrLog(() => {
      // A shared texture goes first; one of the element's own is created just when there is none.
      const texture = this.getSharedFillTexture() ?? (this.fillTexture ??= newGradientTexture());
      return paintFillGradient(this.displayStyle, box, extra, texture);
    });
  }

  getStrokeGradientTexture(): GradientTexture | undefined {
    const { parentBounds, toParentPosition } = this;
    const extra = parentBounds
      ? new Matrix().rotate(this.owner?.rotation ?? 0).translate(toParentPosition?.x ?? 0, toParentPosition?.y ?? 0)
      : null;
    const { stroke } = this.displayStyle ?? {};
    // The stroke of a line lies on it, whatever side it was given.
    const alignment = hasStrokeMask(this, stroke?.alignment) ? stroke?.alignment : 0.5;
    // The alignment goes into a copy of the stroke, so that the margin is reckoned with it while
    // `displayStyle` stays unchanged.
    return paintOrLog(() => {
      const texture = this.getSharedStrokeTexture() ?? (this.strokeTexture ??= newGradientTexture());
      return paintStrokeGradient(
        { stroke: { ...stroke, alignment } },
        parentBounds ?? this.originStrokeLocalBounds,
        extra,
        texture,
      );
    });
  }

  // ---- hover

  setUpHoverEvent(): void {
    this.on('pointerover', this.highlightBound, this);
    this.on('pointerout', this.reset, this);
  }

  highlightBound(_event?: unknown): void {
    this.isHighlight = true;
    this.#tintOutline(this.config.hoverColor ?? 0, 1);
    // In the print view the stroke may belong to a display of its own, which has to light up
    // together with the element.
    this.strokeDisplay?.highlightBound();
  }

  reset(): void {
    this.isHighlight = false;
    // Undefined takes the entry's own tint away. On a stroke display the hover outline is an extra
    // line, so it is hidden with alpha 0 instead.
    this.#tintOutline(undefined, this.isStrokeDisplay ? 0 : undefined);
    this.strokeDisplay?.reset();
  }

  #tintOutline(tint: number | undefined, tintAlpha: number | undefined): void {
    // There is no such shape before the first styling or on an element without shapes; hovering
    // then changes no line.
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
    // Values are pushed one by one: spreading a very long contour into a single `push` could
    // exceed the limit on arguments.
    for (const shape of shapesOf(this))
      for (const contour of getShapePoints(shape, curves)) for (const value of contour) points.push(value);
    return points;
  }

  override addOutline(path: PathData): void {
    for (const shape of shapesOf(this)) addShape(path, shape);
  }

  getRealPoints(container?: SceneNode | null): PointLike[][] {
    return getGraphicRealPoints(this, container);
  }

  /**
   * Bounds that are passed in are added to, not cleared, so one object can gather the box of
   * several elements.
   */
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
    // The transform has to be in step with the owner's before `worldTransform` is read below.
    this.owner?.syncOutlineDisplayTransform();
    const [data] = this.graphicsData;
    if (!data) return;
    this.strokeRealBounds.clear();
    // With alignment 0 the stroke doesn't reach beyond the outline, so the owner's own box is
    // taken.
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
    // An element hands the question to its stroke display, which then measures afresh. The caller
    // gets a copy and may change it without touching the stored bounds.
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
    // A local height of 100 at scale 2 is written as 200; `parseJSON` divides by the scale and
    // gets 100 back.
    record.height = height * record.scale!.y;
    record.isFill = this.isFill;
    record.lineColor = this.config.lineColor;
    record.fillColor = this.config.fillColor;
    return record;
  }

  override parseJSON(record: ElementRecord): void {
    // Has to be read before `super.parseJSON` takes over the record, or the former paint type
    // would be lost.
    if (record.fill?.paintType) this.lastFillType = this.displayStyle?.fill?.paintType;
    super.parseJSON(record);
    const { config } = this;
    if ('viewType' in record) {
      // No view type counts as the laser view. Another view builds its shapes differently, so the
      // next `reDraw` must not stop early.
      if (record.viewType !== (config.viewType ?? DISPLAY_VIEW_TYPE.LASER)) this.isRedrawed = false;
      config.viewType = record.viewType;
    }
    if (record.hoverColor !== undefined) config.hoverColor = record.hoverColor;
    // Comes before the restyling below, which reads it along with the hover colour.
    if (record.enableFill !== undefined) this.enableFill = record.enableFill;
    // A record that merely moves or turns the element skips the restyling.
    if (RESTYLING_FIELDS.some(key => key in record)) {
      if (record.lineColor !== undefined) config.lineColor = record.lineColor;
      if (record.fillColor !== undefined) config.fillColor = record.fillColor;
      this.toggleFill(record.isFill ?? this.isFill);
    }
    const scale = record.scale ?? this.scale;
    // Uses the record's own scale if it brings one, since its width was measured with that. A
    // scale of 0 gives 0 instead of a division by zero.
    if (record.width !== undefined) this.originWidth = scale.x ? record.width / Math.abs(scale.x) : 0;
    if (record.height !== undefined) this.originHeight = scale.y ? record.height / Math.abs(scale.y) : 0;
  }

  override destroy(options?: unknown): void {
    // A second call would otherwise run the base class's clean-up again.
    if (this.destroyed) return;
    super.destroy(options);
    this.fillTexture?.destroy();
    this.strokeTexture?.destroy();
    this.fillTexture = this.strokeTexture = null;
    // Shared textures may still be in use by other elements, so just the references are dropped.
    this.sharedFillTexture = this.sharedStrokeTexture = null;
  }
}

/**
 * A record with one of these keys is restyled, even if the value is the same as before. A new
 * field that affects colours or styles belongs here too.
 */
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
