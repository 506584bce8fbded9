import { Matrix, type MatrixLike } from '@/geometry/matrix';
import { getPathBounds } from '@/geometry/path-bounds';
import { PathData } from '@/geometry/path-data';
import { matrixToArray } from '@/geometry/transforms';
import { PaintType } from '../enums';
import { isGradientPaint } from './display-style';
import type { CanvasElement, StrokeDisplay } from './element';
import type { GradientStop, PaintRecord } from './record';
import { getElementSvgWriter, type SvgDataOptions, type SvgNode } from './svg-hooks';

export type SvgAttributes = Record<string, unknown>;

/** Presentation attributes with these values are left out. */
export const SVG_PRESENTATION_DEFAULTS: Readonly<SvgAttributes> = {
  'fill-opacity': 1,
  'stroke-opacity': 1,
  'stroke-width': 1,
  'stroke-linecap': 'butt',
  'stroke-linejoin': 'miter',
  'stroke-miterlimit': 4,
};

function toColorText(color = 0): string {
  return `#${(color & 0xffffff).toString(16).padStart(6, '0')}`;
}

function toMatrixText(matrix: MatrixLike, fractionPrecision?: number): string {
  return `matrix(${matrixToArray(matrix, { fractionPrecision }).join()})`;
}

const RADIANS = Math.PI / 180;
const TRANSFORM_FUNCTIONS: Record<string, (...values: number[]) => Matrix> = {
  matrix: (a, b, c, d, e, f) => new Matrix(a, b, c, d, e, f),
  translate: (x, y = 0) => new Matrix(1, 0, 0, 1, x, y),
  scale: (x, y = x) => new Matrix(x, 0, 0, y, 0, 0),
  rotate: (angle, x = 0, y = 0) =>
    new Matrix()
      .translate(-x, -y)
      .rotate(angle * RADIANS)
      .translate(x, y),
  skewX: angle => new Matrix(1, 0, Math.tan(angle * RADIANS), 1),
  skewY: angle => new Matrix(1, Math.tan(angle * RADIANS)),
};

/** One matrix for an SVG transform text, or the matrix of a transform object; nothing for anything else. */
export function parseSvgTransform(transform: unknown): Matrix | undefined {
  if (transform && typeof transform === 'object') {
    const { matrix } = transform as { matrix?: MatrixLike & Partial<Record<'e' | 'f', number>> };
    if (!matrix) return undefined;
    return new Matrix(matrix.a, matrix.b, matrix.c, matrix.d, matrix.tx ?? matrix.e, matrix.ty ?? matrix.f);
  }
  if (typeof transform !== 'string' || !transform.trim() || transform === 'none') return undefined;
  const result = new Matrix();
  for (const [, name, text] of transform.matchAll(/([a-z]+)\s*\(([^)]*)\)/gi)) {
    const values = text
      .split(/[\s,]+/)
      .filter(Boolean)
      .map(Number.parseFloat);
    if (Object.hasOwn(TRANSFORM_FUNCTIONS, name) && values.every(Number.isFinite))
      result.append(TRANSFORM_FUNCTIONS[name](...values));
  }
  return result;
}

export function toStopNode({ color, alpha, offset }: GradientStop): SvgNode {
  const attrs: SvgAttributes = { offset, 'stop-color': toColorText(color) };
  if (alpha !== 1) attrs['stop-opacity'] = alpha;
  return { tag: 'stop', attrs };
}

/** Builds the definition of a gradient; it belongs to the document's writer, which hands it in. */
export type GradientWriter = (paint: PaintRecord, id: string) => SvgNode;

/** The value of a `fill` or `stroke` attribute; a gradient's definition goes into the list. */
export function getPaintValue(
  paint: PaintRecord,
  idPrefix: string,
  definitions: SvgNode[],
  writeGradient: GradientWriter,
): string {
  const color = toColorText(paint.color);
  if (paint.paintType !== PaintType.GRADIENT || !paint.gradient) return color;
  const id = `${idPrefix}-gradient`;
  definitions.push(writeGradient(paint, id));
  return `url(#${id}) ${color}`;
}

/** Adds a transform after the node's own, or before it. */
export function addTransform(node: SvgNode, transform: string, prepend = false): SvgNode {
  const own = node.attrs.transform;
  const parts = prepend ? [transform, own] : [own, transform];
  node.attrs.transform = parts.filter(Boolean).join(' ');
  return node;
}

/** A stroke wider than its path is drawn along straight lines: curves would show their inner side. */
function straightenOversizeStroke(path: PathData | string, strokeWidth: number | string): PathData | string {
  const { width, height } = getPathBounds(path);
  const drawn = Number.parseFloat(String(strokeWidth));
  if (!(drawn > width || drawn > height)) return path;
  const data = typeof path === 'string' ? new PathData().addString(path) : path.clone();
  const lines = data.convertToLines();
  return typeof path === 'string' ? lines.toString() : lines;
}

// ---- elements of the print view as paths

const FILL_ATTRIBUTES = ['fill', 'fill-opacity'];

function pickAttributes(attributes: SvgAttributes, wanted: (name: string) => boolean): SvgAttributes {
  return Object.fromEntries(Object.entries(attributes).filter(([name]) => wanted(name)));
}

function getFillRule(element: CanvasElement): SvgAttributes {
  return (element as { fillRule?: string }).fillRule === 'evenodd' ? { 'fill-rule': 'evenodd' } : {};
}

function fitStroke(d: string, attributes: SvgAttributes, options: SvgDataOptions): string {
  const width = attributes['stroke-width'];
  if (options.convertStrokeOversizePath === false || !d || width === undefined) return d;
  return String(straightenOversizeStroke(d, width as number));
}

/** The path that draws the element's stroke; a pen's belongs to the line within it. */
export function strokeDisplayOf(element: CanvasElement): StrokeDisplay | null {
  return element.strokeDisplay ?? (element as { lineGraphics?: CanvasElement }).lineGraphics?.strokeDisplay ?? null;
}

interface TracedStroke {
  d: string;
  transform?: string;
  gradientTransform?: string;
}

/** The path along which an element is stroked: one of its own, or the element's outline in its parent's coordinates. */
function traceStroke(element: CanvasElement, outline: PathData): TracedStroke {
  const { localTransform, angle, displayStyle } = element;
  const ownPath = strokeDisplayOf(element);
  const path = ownPath ? ownPath.toPathData().clone() : outline.clone().transform(localTransform);
  const isGradient = isGradientPaint(displayStyle?.stroke);
  if (isGradient) path.convertZeroSizePath();
  const d = path.toString();
  if (ownPath) return { d, transform: toMatrixText(Matrix.product(localTransform, ownPath.localTransform)) };
  if (!isGradient || !angle) return { d };
  const { cx = 0.5, cy = 0.5 } = displayStyle?.stroke?.gradient ?? {};
  return { d, gradientTransform: `rotate(${[angle, cx, cy].join(', ')})` };
}

/** The element as one path with fill and stroke, or as a group of a fill path and a stroke path. */
export function exportAsSVGPath(element: CanvasElement, options: SvgDataOptions): SvgNode {
  // The mask of a stroke that lies outside would hide the fill, too.
  const masksFill =
    element.isFillStyleVisible() && element.isStrokeStyleVisible() && element.displayStyle?.stroke?.alignment === 1;
  if (options.tryMergeFillAndStroke && !element.willExportSplitFillAndStroke() && !masksFill) {
    return exportAsSVGPathMergeOne(element, options);
  }
  const outline = element.toPathData({ useOutline: true });
  const stroke = element.isStrokeStyleVisible() ? traceStroke(element, outline) : undefined;
  const attributes = getElementSvgWriter().getStyleAttributes(element, {
    ...options,
    pathForStrokeMask: stroke?.d ?? '',
    strokeGradientTransform: stroke?.gradientTransform,
  });
  const fillRule = getFillRule(element);
  const nodes: SvgNode[] = [];
  if (!element.hasVisiblePaintArea() || element.isFillStyleVisible()) {
    nodes.push({
      tag: 'path',
      attrs: {
        class: 'fill-path',
        transform: toMatrixText(element.localTransform),
        d: outline.toString(),
        ...fillRule,
        ...pickAttributes(attributes, name => FILL_ATTRIBUTES.includes(name)),
      },
    });
  }
  if (stroke) {
    nodes.push({
      tag: 'path',
      attrs: {
        class: 'stroke-path',
        d: fitStroke(stroke.d, attributes, options),
        ...(stroke.transform && { transform: stroke.transform }),
        ...fillRule,
        ...pickAttributes(attributes, name => !FILL_ATTRIBUTES.includes(name)),
        fill: 'none',
      },
    });
  }
  return nodes.length === 1 ? nodes[0] : { tag: 'g', attrs: {}, children: nodes };
}

export function exportAsSVGPathMergeOne(element: CanvasElement, options: SvgDataOptions): SvgNode {
  const path = element.toPathData({ useOutline: true }).clone().transform(element.localTransform);
  if (isGradientPaint(element.displayStyle?.stroke)) path.convertZeroSizePath();
  const d = path.toString();
  const attributes = getElementSvgWriter().getStyleAttributes(element, { ...options, pathForStrokeMask: d });
  return {
    tag: 'path',
    attrs: { d: fitStroke(d, attributes, options), ...getFillRule(element), ...attributes },
  };
}
