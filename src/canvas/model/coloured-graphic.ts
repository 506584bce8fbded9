/*
 * Turns an element's config or display style into tints, line styles and gradient textures. In the
 * print view the display style decides; elsewhere the config or the layer's colour does. The work
 * has two halves: `changeColor` sets only the tints, while `reDraw` rewrites the styles of the
 * drawn shapes and has them rebuilt when something in them calls for it. `toggleFill` runs both,
 * tints first. Gradient textures are made on first need unless a shared one is at hand.
 */
import { Matrix } from '@/geometry/matrix';
import { Rectangle } from '@/geometry/rectangle';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import { DEFAULT_DISPLAY_CONFIG, DEFAULT_DISPLAY_STYLE } from '../defaults';
import { DISPLAY_VIEW_TYPE, type PaintType } from '../enums';
import { GraphicsNode, type Picture, type GraphicsData } from '../scene';
import { GlobalCanvasConfig } from './core';
import { isGradientPaint, showsGradient } from './display-style';
import { ElementOf } from './element';
import {
  newGradientTexture,
  paintFillGradient,
  paintOrLog,
  paintStrokeGradient,
  type GradientTexture,
} from './gradient';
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

/**
 * As a shape's colour it leaves the final colour to the tint; as a tint it leaves the colours of a
 * gradient as they are.
 */
const WHITE = 0xffffff;

/** The colours, patterns and gradients that a vector element is drawn with. */
export abstract class ColouredGraphic extends ElementOf(GraphicsNode) {
  config: ElementConfig;
  /** Filled in the laser view. */
  isFill = false;
  isHighlight = false;
  /** The drawn shapes fit the present styles. */
  isRedrawed = false;
  lastFillType: PaintType | undefined = undefined;
  /** The shape whose line shows that the pointer is over the element. */
  pathGraphicsData: GraphicsData | undefined = undefined;
  /**
   * The box that a stroke gradient spans when there are no `parentBounds`.
   */
  originStrokeLocalBounds = new Rectangle();
  /**
   * Both textures belong to this element: they are made on first need, painted again on later
   * calls and destroyed with it.
   */
  fillTexture: Picture | null = null;
  strokeTexture: Picture | null = null;

  constructor(config?: ElementConfig) {
    super();
    // The defaults are copied because `setDefaultColor` writes into the config. A config that is
    // passed in is kept as the same object, so the caller's object gets those writes too.
    this.config = config ?? { ...DEFAULT_DISPLAY_CONFIG, originLayerData: {} };
    this.displayStyle = { fill: { ...DEFAULT_DISPLAY_STYLE.fill }, stroke: { ...DEFAULT_DISPLAY_STYLE.stroke } };
    this.type = DISPLAY_TYPE.LINE;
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

  /**
   * `isFill` has to be stored before the mode is set, as the colour change reads it from there.
   * Without arguments the present state is applied again.
   */
  toggleFill(isFill = this.isFill, redraw = true): void {
    this.isFill = isFill;
    if (isFill) this.setFillMode();
    else this.setLineMode();
    if (redraw) this.reDraw();
  }

  /**
   * A layer colour stands for both line and fill: "#ff0000" gives 0xff0000 twice. Text that can't
   * be read as a hexadecimal number gives 0.
   */
  getRenderColor(): { lineColor: number; fillColor: number } {
    const { skipLayerColor, lineColor = 0, fillColor = 0 } = this.config;
    if (!this.layerColor || skipLayerColor) return { lineColor, fillColor };
    const color = Number.parseInt(this.layerColor.replace('#', ''), 16) || 0;
    return { lineColor: color, fillColor: color };
  }

  setFillMode(): void {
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

  /**
   * The arguments count only outside the print view. There, a fill that is switched off gets alpha
   * 0 but stays in the shapes, so switching it needs no rebuild.
   */
  changeColor({ lineColor, fillColor, isFill }: { lineColor: number; fillColor: number; isFill?: boolean }): void {
    if (!this.isPrintView) {
      this.lineTint = lineColor;
      this.lineTintAlpha = 1;
      this.fillTint = fillColor;
      this.fillTintAlpha = this.enableFill && (isFill ?? this.isFill) ? 1 : 0;
      return;
    }
    const { fill, stroke } = this.displayStyle ?? {};
    const fillIsGradient = isGradientPaint(fill);
    // A gradient has colours and alphas in its stops, so it gets a white tint and alpha 1. A plain
    // paint with alpha 0.5 gives a tint alpha of 0.5.
    this.fillTint = fillIsGradient ? WHITE : (fill?.color ?? 0);
    this.fillTintAlpha = !fill?.visible ? 0 : fillIsGradient ? 1 : (fill.alpha ?? 1);
    // The stroke is not this element's to draw here, so its own line is made transparent;
    // `lineTint` keeps its last value.
    if (this.useStrokeDisplay) {
      this.lineTintAlpha = 0;
      return;
    }
    const strokeIsGradient = isGradientPaint(stroke);
    // The highlight changes the colour alone. Alpha still follows the stroke, so a hidden stroke
    // stays hidden under the pointer.
    if (this.isHighlight) this.lineTint = this.config.hoverColor ?? 0;
    else this.lineTint = strokeIsGradient ? WHITE : (stroke?.color ?? 0);
    const isDrawn = !!stroke?.visible && (stroke.width ?? 0) > 0;
    this.lineTintAlpha = !isDrawn ? 0 : strokeIsGradient ? 1 : (stroke.alpha ?? 1);
  }

  /** Brings the styles of the drawn shapes up to date; how they are built changes only when it has to. */
  reDraw(): void {
    const { graphicsData, isStrokeDisplay } = this;
    const [first, second] = graphicsData;
    // Gathers every reason for a rebuild; tints are not among them. Setting `isRedrawed` to false
    // forces one on the next call.
    let stale = !this.isRedrawed;
    const fillType = this.displayStyle?.fill?.paintType;
    if (this.lastFillType && fillType && this.lastFillType !== fillType) stale = true;

    const fillVisible = this.isPrintView || this.enableFill;
    const gradient =
      this.isPrintView && !isStrokeDisplay && showsGradient(this.displayStyle?.fill)
        ? this.getFillGradientTexture()
        : undefined;
    // With a stroke of its own, the element's second entry is the hover outline, whose style must
    // not be overwritten here.
    for (const { fillStyle, lineStyle } of isStrokeDisplay ? graphicsData.slice(0, 1) : graphicsData) {
      // A texture counts as a change even if it is the same object as last time, since its picture
      // may have been painted anew. One that has just gone counts as well.
      if (gradient || fillStyle.texture) stale = true;
      if (fillStyle.visible !== (fillVisible && !isStrokeDisplay)) stale = true;
      fillStyle.texture = gradient?.texture ?? null;
      fillStyle.matrix = gradient?.matrix.clone().invert() ?? null;
      fillStyle.color = WHITE;
      fillStyle.alpha = 1;
      fillStyle.visible = fillVisible && !isStrokeDisplay;
      // Has to be compared before the assignment below, which would hide the difference.
      if (!lineStyle.native || !lineStyle.visible) stale = true;
      Object.assign(lineStyle, { color: WHITE, alpha: 1, native: true, width: 1, visible: true });
    }

    if (isStrokeDisplay && first) {
      const { stroke } = this.displayStyle ?? {};
      // Replaces the plain white line that the loop has just given the first entry.
      styleStrokeLine(first.lineStyle, this, showsGradient(stroke) ? this.getStrokeGradientTexture() : undefined);
      stale = true;
      // The second entry draws the same shape once more: the outline that shows when the pointer is over it.
      if (!second)
        graphicsData.push({
          shape: first.shape,
          fillStyle: { ...first.fillStyle, visible: false },
          lineStyle: { ...HOVER_LINE },
        });
      // The other branch may have hidden this entry during an earlier call.
      graphicsData[1].lineStyle.visible = true;
      this.pathGraphicsData = graphicsData[1];
    } else {
      // Sharing the first entry's shape marks the second as the hover outline; a second entry with
      // a shape of its own stays visible.
      if (second && second.shape === first.shape) second.lineStyle.visible = false;
      this.pathGraphicsData = first;
    }
    if (stale) {
      this.invalidateStyles();
      this.isRedrawed = true;
    }
  }

  getFillGradientTexture(): GradientTexture | undefined {
    const { parent } = this;
    const sharesBox = this.useParentBoundForGradient && parent;
    const box = sharesBox ? parent.getLocalBounds() : this.getLocalBounds();
    // Places the element within its parent's box by rotation and position; its scale is not
    // included.
    const extra = sharesBox ? new Matrix().rotate(this.rotation).translate(this.x, this.y) : null;
    return paintOrLog(() => {
      const texture = this.getSharedFillTexture() ?? (this.fillTexture ??= newGradientTexture());
      return paintFillGradient(this.displayStyle, box, extra, texture);
    });
  }

  getStrokeGradientTexture(): GradientTexture | undefined {
    const { parentBounds, toParentPosition } = this;
    // Rotation comes from the owner, not from this element, and missing values count as 0.
    const extra = parentBounds
      ? new Matrix().rotate(this.owner?.rotation ?? 0).translate(toParentPosition?.x ?? 0, toParentPosition?.y ?? 0)
      : null;
    const { stroke } = this.displayStyle ?? {};
    // The stroke of a line lies on it, whatever side it was given.
    const alignment = hasStrokeMask(this, stroke?.alignment) ? stroke?.alignment : 0.5;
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

  override destroy(options?: unknown): void {
    // A second call must not reach the textures again.
    if (this.destroyed) return;
    super.destroy(options);
    this.fillTexture?.destroy();
    this.strokeTexture?.destroy();
    this.fillTexture = this.strokeTexture = null;
    // Shared textures are only let go, not destroyed, because other elements may still use them.
    this.sharedFillTexture = this.sharedStrokeTexture = null;
  }
}
