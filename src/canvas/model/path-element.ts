import { isClosedContour } from '@/geometry/closed';
import type { PathMatrixOptions } from '@/geometry/command-mapper';
import { exactCurves, type CurveSettingsOptions } from '@/geometry/curve-settings';
import { Matrix, type MatrixLike } from '@/geometry/matrix';
import { getPathDomBBox } from '@/geometry/path-bounds';
import { PathData } from '@/geometry/path-data';
import { getPathFitMatrix } from '@/geometry/path-fit';
import { addRoundRect } from '@/geometry/round-rect';
import { tokenizePathString } from '@/geometry/tokenize-path';
import { PATH_FILL_RULE, type PathFillRule } from '@/geometry/path-kit';
import { scanPathText } from '@/geometry/path-text';
import { PathCommandWalker } from '@/geometry/path-walker';
import type { PointLike } from '@/geometry/point';
import { mapPointsToContainer, scaleWithin } from '@/geometry/real-points';
import type { Rectangle } from '@/geometry/rectangle';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import type { SceneNode } from '../scene';
import type { ElementRecord, OutlineOptions, SvgDataOptions, SvgNode } from './element';
import { QGraphic } from './graphic';
import { PathShapeBuilder } from './path-shape';
import { getSvgLength, getSvgPoints } from './shapes/svg-lengths';
import { SVGGraphicsNode, type SceneContext } from './svg-node';

/**
 * The bound of paths that bring none of their own; 0 leaves all as they are. Whoever gives an element the place that its
 * path asks for doesn't know of a bound, and would show it smaller.
 */
export const DPATH_AUTO_OPTIMIZE_CONFIG = { onUpdatePath: { enabled: true, maxSize: 0 } };

export interface ParsePathOptions extends Omit<PathMatrixOptions, 'relMat'> {
  /** A larger path is stored smaller; 0 sets no bound. */
  maxSize?: number;
  /** Is applied to the path and taken back by the element's own transform. */
  matrix?: MatrixLike;
}

export interface ParsePathStyle {
  fillRule?: PathFillRule;
  isClosePath?: boolean;
}

const SMALLEST_EXTENT = 0.001;

/** The general vector element: an outline given as path text. */
export class PathElement extends SVGGraphicsNode {
  fillRule: PathFillRule = PATH_FILL_RULE.NONZERO;
  /** The path has more than one contour. */
  isCompoundPath = false;
  /** The path is a line that encloses nothing. */
  isNoArea = false;
  #dPath = '';
  #pathData: PathData | null = null;

  constructor(context?: SceneContext | null, record?: ElementRecord | null) {
    super(context);
    this.type = DISPLAY_TYPE.PATH;
    if (record) this.parseJSON(record);
    this.interactive = true;
  }

  get dPath(): string {
    return this.#dPath;
  }
  set dPath(value: string) {
    if (value === this.#dPath) return;
    this.#dPath = value;
    this.#pathData = null;
  }

  /** The parsed form of `dPath`; read only. */
  get pathData(): PathData {
    return (this.#pathData ??= new PathData().addString(this.#dPath));
  }

  override toPathData(options?: OutlineOptions): PathData {
    return options?.unArc === false ? new PathData({ unArc: false }).addString(this.#dPath) : this.pathData.clone();
  }

  /** Draws the path anew, from a record or as it stands. */
  updatePath(record: ElementRecord = {}, options: ParsePathOptions = {}): void {
    this.clear();
    this.isRedrawed = false;
    const { dPath = this.dPath, fillRule = this.fillRule, maxSize } = record;
    this.parsePath(dPath, { fillRule }, { maxSize, ...options });
    this.originStrokeLocalBounds.copyFrom(this.getLocalBounds());
    this.addHitArea();
    this.draw();
    this.shouldRedrawStroke = true;
  }

  /** Adds what a path text draws to the element's shapes. */
  parsePath(text: string, style: ParsePathStyle = {}, options?: ParsePathOptions): void {
    const d = this._setDPath(text, options);
    if (!d.trim()) return;
    const builder = new PathShapeBuilder();
    const walker = new PathCommandWalker({ path: builder });
    let commands = 0;
    scanPathText(d, command => {
      commands++;
      walker.nextCommand(command);
    });
    if (!commands) console.error('Error parsing path data:', d.slice(0, 100));
    this.takeShape(builder, style);
  }

  protected takeShape(builder: PathShapeBuilder, style: ParsePathStyle): void {
    const { shape } = builder;
    if (shape.isEmpty) return;
    this.fillRule = shape.fillRule = style.fillRule ?? PATH_FILL_RULE.NONZERO;
    this.drawShape(shape);
    this.isClosePath = style.isClosePath ?? builder.isClosePath;
    this.isCompoundPath = builder.isCompoundPath;
    this.isNoArea = builder.isNoArea;
  }

  /** Stores the path text, brought within its bound; the element's transform keeps the drawing where it is. */
  _setDPath(d: string | undefined, { maxSize, matrix, fractionPrecision }: ParsePathOptions = {}): string {
    const { onUpdatePath } = DPATH_AUTO_OPTIMIZE_CONFIG;
    if (maxSize === undefined && !matrix && onUpdatePath.enabled) maxSize = onUpdatePath.maxSize;
    if (d && maxSize) {
      const { width, height } = getPathDomBBox(d);
      if (width > maxSize || height > maxSize) matrix = getPathFitMatrix({ dPath: d, maxSize }) ?? matrix;
    }
    if (d && matrix) {
      d = tokenizePathString(d, matrix, { fractionPrecision }).toString();
      const isOwn = this.localTransform.equals(matrix);
      this.setFromMatrix(isOwn ? new Matrix() : Matrix.product(this.localTransform, Matrix.from(matrix).invert()));
    }
    this.dPath = d ?? '';
    return this.dPath;
  }

  // ---- points and bounds

  /** Every contour of the drawn path; closed ones return to their first point. */
  get graphicsPoints(): PointLike[][] {
    return this.#flatten();
  }

  #flatten(curves?: CurveSettingsOptions | null): PointLike[][] {
    const contours: PointLike[][] = [];
    for (const contour of this.pathData.iterateContoursAsPathData()) {
      const flat = contour.getPoints(curves ?? undefined);
      const { length } = flat;
      // A contour that was closed already gets its start once more from the closing command.
      if (isClosedContour(flat.slice(0, -2)) && isClosedContour(flat)) flat.length = length - 2;
      const points: PointLike[] = [];
      for (let i = 0; i < flat.length; i += 2) points.push({ x: flat[i], y: flat[i + 1] });
      if (points.length > 1) contours.push(points);
    }
    return contours;
  }

  override getRealPoints(container?: SceneNode | null): PointLike[][] {
    const contours = this.#flatten(container && exactCurves(scaleWithin(this, container)));
    if (container) for (const contour of contours) mapPointsToContainer(contour, this, container);
    return contours;
  }

  override getLocalBounds(out?: Rectangle): Rectangle {
    const bounds = super.getLocalBounds(out);
    if (bounds.width && !bounds.height) bounds.height = SMALLEST_EXTENT;
    else if (bounds.height && !bounds.width) bounds.width = SMALLEST_EXTENT;
    return bounds;
  }

  override hasVisiblePaintArea(): boolean {
    if (this.isPrintView && this.isNoArea && !this.isStrokeStyleVisible()) return false;
    return super.hasVisiblePaintArea();
  }

  enterEditMode(): void {}

  // ---- record

  override toJSON(container?: SceneNode | null, options?: Record<string, unknown>): ElementRecord {
    // Not the polygon's: its points stand in the path text already.
    const record = QGraphic.prototype.toJSON.call(this, container, options);
    record.dPath = this.dPath;
    record.fillRule = this.fillRule;
    record.graphicX = record.offsetX;
    record.graphicY = record.offsetY;
    record.isCompoundPath = this.isCompoundPath;
    return record;
  }

  override parseJSON(record: ElementRecord): void {
    super.parseJSON(record);
    if (record.dPath !== undefined && record.dPath !== this.dPath) this.updatePath(record);
    else if (record.fillRule && record.fillRule !== this.fillRule) this.#changeFillRule(record.fillRule);
  }

  #changeFillRule(fillRule: PathFillRule): void {
    this.fillRule = fillRule;
    for (const { shape } of this.graphicsData) shape.fillRule = fillRule;
    this.invalidateGeometry();
  }

  override getSVGData(options?: SvgDataOptions): SvgNode {
    const node = QGraphic.prototype.getSVGData.call(this, options);
    return { ...node, tag: 'path', attrs: { ...node.attrs, d: this.dPath, 'fill-rule': this.fillRule } };
  }

  // ---- shapes of an imported drawing

  embedPath(path: Element, fillRule?: PathFillRule, options?: ParsePathOptions): void {
    const ownRule = path.getAttribute('fill-rule') as PathFillRule | null;
    this.parsePath(path.getAttribute('d') ?? '', { fillRule: fillRule ?? ownRule ?? undefined }, options);
  }

  embedPoly(poly: Element, fillRule?: PathFillRule): void {
    const points = getSvgPoints(poly);
    if (points.length < 4) return;
    const isClosePath = poly.localName === 'polygon';
    this.parsePath(`M${points.join(' ')}${isClosePath ? 'Z' : ''}`, { fillRule, isClosePath });
  }

  override embedRect(
    rect: Element,
    { rx, ry, fillRule }: { rx?: number; ry?: number; fillRule?: PathFillRule } = {},
  ): void {
    const [x, y, width, height] = ['x', 'y', 'width', 'height'].map(name => getSvgLength(rect, name));
    const path = new PathData();
    if (rx === 0 || ry === 0) path.rect(x, y, width, height);
    else addRoundRect(path, x, y, width, height, rx, ry);
    this.parsePath(path.toString(), { fillRule, isClosePath: true });
  }
}

/** A path whose curves are drawn in as many pieces as its own setting says, whatever the page's quality. */
export class CustomCurvePathElement extends PathElement {
  curveSetting: CurveSettingsOptions;

  constructor(
    context?: SceneContext | null,
    { curveSetting, dataJSON }: { curveSetting?: CurveSettingsOptions; dataJSON?: ElementRecord } = {},
  ) {
    super(context);
    this.curveSetting = curveSetting ?? { adaptive: false, defaultSegments: 8 };
    if (dataJSON) this.parseJSON(dataJSON);
  }

  override parsePath(text: string, style: ParsePathStyle = {}, options?: ParsePathOptions): void {
    if (!this._setDPath(text, options).trim()) return;
    const builder = new PathShapeBuilder();
    this.pathData.clone().convertToLines(this.curveSetting).runOn({ path: builder });
    this.takeShape(builder, style);
  }
}
