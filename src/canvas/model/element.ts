import type { Bounds } from '@/geometry/bounds';
import { Matrix, type MatrixLike } from '@/geometry/matrix';
import { PathData, type PathDataOptions } from '@/geometry/path-data';
import type { PointLike } from '@/geometry/point';
import { Rectangle, type RectangleLike } from '@/geometry/rectangle';
import { matrixToArray } from '@/geometry/transforms';
import { DISPLAY_EVENT, DISPLAY_VIEW_TYPE } from '../enums';
import { SceneNode, type Picture } from '../scene';
import { deepCopy } from './deep-copy';
import {
  changesStrokeForm,
  clonePickDisplayStyle,
  isGradientPaint,
  isPaintVisible,
  mergeDisplayStyle,
  normalizePaint,
  POINT_TO_MM,
} from './display-style';
import {
  decomposeMatrix,
  getMatrixWithin,
  getPointToRelativeElement,
  readTransform,
  writeTransform,
  type DecomposedTransform,
} from './element-transform';
import type { QGraphic } from './graphic';
import { getVisualBounds } from './masked-picture';
import type { DisplayStyle, ElementRecord, PaintRecord } from './record';
import { buildStrokeDisplay, buildStrokeMask } from './stroke-display';
import { getElementSvgWriter, type SvgDataOptions, type SvgNode } from './svg-hooks';

export type { DisplayStyle, ElementRecord, PaintRecord } from './record';
export type { SvgDataOptions, SvgNode } from './svg-hooks';

/** Options of `toPathData`; those of the path itself pass through. */
export interface OutlineOptions extends Partial<PathDataOptions> {
  useOutline?: boolean;
  withMask?: boolean;
}

export type Lazy<T> = T | (() => T | undefined);
const resolve = <T>(value: Lazy<T> | null | undefined) =>
  typeof value === 'function' ? (value as () => T | undefined)() : value;

export interface StrokeOwner extends SceneNode {
  syncOutlineDisplayTransform(): void;
  getRealBounds?(bounds?: Bounds): Bounds;
}

type NodeClass<T extends SceneNode = SceneNode> = new (...args: any[]) => T;

/**
 * What every element offers, whichever scene node it draws with: its record, its style, and in the print view a stroke
 * of true width. Use it as a base: `class Pen extends ElementOf(SceneNode)`.
 */
export function ElementOf<Base extends NodeClass>(Base: Base) {
  class Element extends Base {
    displayStyle: DisplayStyle | undefined = undefined;
    /** On a stroke display: the element whose stroke it draws. */
    owner: StrokeOwner | null = null;
    /** The stroke of the print view is drawn by a path of its own; false on that path itself. */
    useStrokeDisplay = true;
    /** The stroke display takes the fill, too. */
    strokeDisplayForFill = false;
    strokeBaseMatrix: Matrix | null = null;
    strokeSelfMatrix: Matrix | null = null;
    /** Stands in for the parent's world transform where elements are drawn inside another one, as glyphs are. */
    relativeParentTransform: Lazy<MatrixLike> | null = null;
    /** Gradients span the parent's box. */
    useParentBoundForGradient = false;
    parentBounds: RectangleLike | null = null;
    toParentPosition: PointLike | null = null;
    sharedFillTexture: Lazy<Picture> | null = null;
    sharedStrokeTexture: Lazy<Picture> | null = null;
    /** The gradient editor on the canvas that is attached to the element. */
    scaleLine: { updateEndPoints(rotation: number): void } | null = null;
    _shouldRedrawStroke = false;

    /** The stroke display has to be built anew before the next drawing. */
    get shouldRedrawStroke(): boolean {
      return this._shouldRedrawStroke;
    }
    set shouldRedrawStroke(value: boolean) {
      this._shouldRedrawStroke = value;
      if (value) this.invalidate(0);
    }

    get strokeDisplay(): StrokeDisplay | null {
      return this.overlay as StrokeDisplay | null;
    }
    set strokeDisplay(value: StrokeDisplay | null) {
      this.overlay = value;
    }

    get viewType(): DISPLAY_VIEW_TYPE | undefined {
      return undefined;
    }
    get isPrintView(): boolean {
      return this.viewType === DISPLAY_VIEW_TYPE.PRINT;
    }

    // ---- record

    /** The element as a record in the container's coordinates. */
    toJSON(container?: SceneNode | null, _options?: Record<string, unknown>): ElementRecord {
      const { x, y, ...transform } = writeTransform(this, container);
      const style = this.displayStyle;
      const record: ElementRecord = {
        id: this.id,
        name: this.name,
        type: this.type,
        x,
        y,
        ...transform,
        lockRatio: this.lockRatio,
        isClosePath: this.isClosePath,
        zOrder: this.zOrder,
        sourceId: this.sourceId,
        groupTag: this.groupTag,
        layerTag: this.layerTag,
        layerColor: this.layerColor,
        visible: this.visible,
        originColor: this.originColor,
        enableTransform: this.enableTransform,
        visibleState: this.visibleState,
        lockState: this.lockState,
        resourceOrigin: this.resourceOrigin,
        customData: deepCopy(this.customData),
      };
      return style ? Object.assign(record, clonePickDisplayStyle(style)) : record;
    }

    /** Takes over a record, whole or in part; what it leaves out stays. */
    parseJSON(record: ElementRecord): void {
      const redrawStroke = this.resolveShouldRedrawStroke(record);
      if (record.id) this.id = record.id;
      if ('groupTag' in record) this.groupTag = record.groupTag ?? '';
      if ('zOrder' in record) this.zOrder = record.zOrder ?? 0;
      if ('sourceId' in record) this.sourceId = record.sourceId;
      for (const key of PLAIN_FIELDS) if (record[key] !== undefined) (this as Record<string, any>)[key] = record[key];
      this.customData = { ...this.customData, ...deepCopy(record.customData) };
      readTransform(this, record);
      if (redrawStroke) this.shouldRedrawStroke = true;
      this.setDisplayStyle(record);
      const { strokeDisplay } = this;
      if (strokeDisplay) {
        const paints: ElementRecord = {};
        if (record.stroke) paints.stroke = record.stroke;
        if (record.fill && this.strokeDisplayForFill) paints.fill = record.fill;
        if (paints.stroke || paints.fill) strokeDisplay.parseJSON(paints);
      }
      this.emit(DISPLAY_EVENT.ATTRS_CHANGED, record);
    }

    getPointToRelativeElement(container?: SceneNode | null): PointLike {
      return getPointToRelativeElement(this, container);
    }

    isVaild(): boolean {
      return this.width > 0 || this.height > 0;
    }

    /** The outline as a path in the element's own coordinates. */
    toPathData(options?: OutlineOptions): PathData {
      const path = new PathData(options?.unArc === undefined ? undefined : { unArc: options.unArc });
      this.addOutline(path);
      return path;
    }

    /** Each kind adds what it draws; of one that says nothing, the box counts. */
    addOutline(path: PathData): void {
      const { x, y, width, height } = this.getLocalBounds();
      path.rect(x, y, width, height);
    }

    toPathString(options?: OutlineOptions): string {
      return this.toPathData(options).toString();
    }

    // ---- style

    setDisplayStyle(style: DisplayStyle): void {
      this.displayStyle = mergeDisplayStyle(this.displayStyle, style);
    }

    normalizeFillStyle<T extends PaintRecord>(paint: T): T {
      return normalizePaint(paint);
    }

    clonePickDisplayStyle(style: DisplayStyle | undefined, keys?: readonly (keyof DisplayStyle)[]): DisplayStyle {
      return clonePickDisplayStyle(style, keys);
    }

    resolveShouldRedrawStroke(record: ElementRecord): boolean {
      if (!this.useStrokeDisplay) return false;
      if (record.visible !== undefined && record.visible !== this.visible) return true;
      if ('scale' in record || 'skew' in record) return true;
      if ('viewType' in record && record.viewType !== this.viewType) return true;
      if (record.stroke && changesStrokeForm(this.displayStyle?.stroke, record.stroke)) return true;
      return this.strokeDisplayForFill && !!record.fill && record.fill.visible !== this.displayStyle?.fill?.visible;
    }

    hasVisiblePaintArea(): boolean {
      return this.hasVisibleFill() || this.hasVisibleStroke();
    }
    hasVisibleFill(): boolean {
      return this.isPrintView ? this.isFillStyleVisible() : this.enableFill && isFilled(this);
    }
    hasVisibleStroke(): boolean {
      return this.isPrintView ? this.isStrokeStyleVisible() : !this.enableFill || !isFilled(this);
    }
    isFillStyleVisible(): boolean {
      return this.isPrintView && isPaintVisible(this.displayStyle?.fill);
    }
    isStrokeStyleVisible(): boolean {
      const stroke = this.displayStyle?.stroke;
      return this.isPrintView && isPaintVisible(stroke) && (stroke?.width ?? 0) > 0;
    }

    getSharedFillTexture(): Picture | null | undefined {
      return resolve(this.sharedFillTexture);
    }
    getSharedStrokeTexture(): Picture | null | undefined {
      return resolve(this.sharedStrokeTexture);
    }
    setSharedFillTexture(texture: Lazy<Picture> | null): void {
      this.sharedFillTexture = texture;
    }
    setSharedStrokeTexture(texture: Lazy<Picture> | null): void {
      this.sharedStrokeTexture = texture;
    }

    // ---- the stroke of the print view

    getRelativeTransform(): DecomposedTransform {
      const parent = resolve(this.relativeParentTransform);
      if (!parent) return decomposeMatrix(this.localTransform);
      return decomposeMatrix(Matrix.from(parent).invert().append(this.worldTransform));
    }

    /** Scale and skew alone: strokes are laid around the shape as it is seen, not as it is stored. */
    calcStrokePathMatrix(): Matrix {
      const { matrix, position, rotation } = this.getRelativeTransform();
      matrix.translate(-position.x, -position.y).rotate(-rotation);
      if (matrix.d < 0) {
        matrix.b *= -1;
        matrix.d *= -1;
        matrix.ty *= -1;
      }
      return matrix;
    }

    calcStrokeTransformMatrix(base: MatrixLike): Matrix {
      return this.getRelativeTransform().matrix.append(Matrix.from(base).invert());
    }

    canRenderStrokeDisplay(): boolean {
      return this.useStrokeDisplay && this.isStrokeStyleVisible();
    }

    /** The stroke display lies in the element's coordinates: the shape's matrix is taken back, the rest follows. */
    syncOutlineDisplayTransform(): void {
      const { strokeDisplay, strokeBaseMatrix, strokeSelfMatrix } = this;
      if (!strokeDisplay || !strokeBaseMatrix?.determinant || !strokeSelfMatrix) return;
      strokeDisplay.setFromMatrix(strokeBaseMatrix.clone().invert().append(strokeSelfMatrix));
    }

    redrawStroke(extra?: ElementRecord): void {
      if (this.canRenderStrokeDisplay()) buildStrokeDisplay(this, extra);
    }

    setStrokeMask(): void {
      if (this.strokeDisplay) buildStrokeMask(this, this.strokeDisplay);
    }

    /** Brings the stroke display up to date; called before the element is drawn. */
    _renderStrokeDisplay(): void {
      if (!this.visible || !this.alpha) return;
      if (!this.canRenderStrokeDisplay()) {
        this.strokeDisplay?.destroy();
      } else if (this.shouldRedrawStroke || !this.strokeDisplay) {
        this.shouldRedrawStroke = false;
        this.redrawStroke();
      }
    }

    override prepareDrawing(): void {
      super.prepareDrawing();
      this._renderStrokeDisplay();
    }

    /** Settles when the element shows what its record says: pictures load, and texts are welded, beside the page. */
    async whenReady(): Promise<void> {}

    /** Whether it shows then what its record says. */
    get isAdjusted(): boolean {
      return true;
    }

    /** Kinds that have to compute something before an export wait for it here. */
    async asyncRenderComputeTask(): Promise<void> {}

    getStrokeLocalBounds(rect?: Rectangle): Rectangle {
      const strokeDisplay = this.useStrokeDisplay ? this.strokeDisplay : null;
      return (strokeDisplay ?? this).getLocalBounds(rect);
    }

    /** The world box with the stroke as it is drawn. */
    getStrokeBounds(_skipUpdate?: unknown, rect?: Rectangle): Rectangle {
      if (this.isPrintView && this.useStrokeDisplay) this._renderStrokeDisplay();
      const { strokeDisplay } = this;
      const outside = strokeDisplay && this.displayStyle?.stroke?.alignment !== 0;
      return outside ? strokeDisplay.getStrokeRealBounds().getRectangle(rect) : getVisualBounds(this, rect);
    }

    /** Turns a path into the outline of its stroke, when the element shows one. */
    createStrokeEffectHandler(): (path: PathData) => Promise<PathData> {
      return async path => {
        const stroke = this.displayStyle?.stroke;
        if (!stroke || !this.isStrokeStyleVisible()) return path;
        const width = (stroke.alignment ?? 0.5) * 2 * (stroke.width ?? 1) * POINT_TO_MM;
        return Number.isFinite(width) && width > 0 ? path.stroke({ ...stroke, width }) : path;
      };
    }

    // ---- SVG

    /** Tag and shape come from the kind; place and style are the same for all. */
    getSVGData(options: SvgDataOptions = {}): SvgNode {
      const matrix = options.relMat
        ? Matrix.from(options.relMat).invert().append(this.worldTransform)
        : getMatrixWithin(this, options.relativeObj);
      const numbers = matrixToArray(matrix, { fractionPrecision: options.fractionPrecision });
      return {
        tag: '',
        attrs: { transform: `matrix(${numbers.join()})`, ...getElementSvgWriter().getStyleAttributes(this, options) },
        children: [],
      };
    }

    willExportAsSVGPath(): boolean {
      return this.isPrintView && ((this.displayStyle?.stroke?.width ?? 0) > 0 || this.willExportSplitFillAndStroke());
    }
    willExportSplitFillAndStroke(): boolean {
      const { fill, stroke } = this.displayStyle ?? {};
      return this.isPrintView && (isGradientPaint(stroke) || isGradientPaint(fill));
    }
    exportAsSVGPath(options: SvgDataOptions): SvgNode {
      return getElementSvgWriter().exportAsSVGPath(this, options);
    }
    exportAsSVGPathMergeOne(options: SvgDataOptions): SvgNode {
      return getElementSvgWriter().exportAsSVGPathMergeOne(this, options);
    }
  }
  return Element;
}

const PLAIN_FIELDS = [
  'type',
  'lockRatio',
  'isClosePath',
  'layerTag',
  'layerColor',
  'visible',
  'originColor',
  'enableTransform',
  'visibleState',
  'lockState',
  'name',
  'resourceOrigin',
] as const;

const isFilled = (element: object) => !!(element as { isFill?: boolean }).isFill;

/** Any element of a canvas. */
export type CanvasElement = InstanceType<ReturnType<typeof ElementOf<NodeClass>>>;

/** The path that draws an element's stroke in the print view. */
export type StrokeDisplay = QGraphic & { dPath?: string; fillRule?: string };
