import { Matrix } from '@/geometry/matrix';
import { getPathBounds } from '@/geometry/path-bounds';
import { PathData } from '@/geometry/path-data';
import { isGradientPaint } from './display-style';
import type { CanvasElement, StrokeDisplay } from './element';
import { getElementSvgWriter, type SvgDataOptions, type SvgNode } from './svg-hooks';
import type { SvgAttributes } from './svg-paint-values';
import { toMatrixText } from './svg-transform';

/** A stroke wider than its path is drawn along straight lines: curves would show their inner side. */
function straightenOversizeStroke(path: PathData | string, strokeWidth: number | string): PathData | string {
  const { width, height } = getPathBounds(path);
  const drawn = Number.parseFloat(String(strokeWidth));
  if (!(drawn > width || drawn > height)) return path;
  const data = typeof path === 'string' ? new PathData().addString(path) : path.clone();
  const lines = data.convertToLines();
  return typeof path === 'string' ? lines.toString() : lines;
}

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
  if (options.tryMergeFillAndStroke && !element.willExportSplitFillAndStroke() && !masksFill)
    return exportAsSVGPathMergeOne(element, options);

  const outline = element.toPathData({ useOutline: true });
  const stroke = element.isStrokeStyleVisible() ? traceStroke(element, outline) : undefined;
  const attributes = getElementSvgWriter().getStyleAttributes(element, {
    ...options,
    pathForStrokeMask: stroke?.d ?? '',
    strokeGradientTransform: stroke?.gradientTransform,
  });
  const nodes: SvgNode[] = [];
  if (!element.hasVisiblePaintArea() || element.isFillStyleVisible())
    nodes.push(toFillPath(element, outline, attributes));
  if (stroke) nodes.push(toStrokePath(element, stroke, attributes, options));
  return nodes.length === 1 ? nodes[0] : { tag: 'g', attrs: {}, children: nodes };
}

const toFillPath = (element: CanvasElement, outline: PathData, attributes: SvgAttributes): SvgNode => ({
  tag: 'path',
  attrs: {
    class: 'fill-path',
    transform: toMatrixText(element.localTransform),
    d: outline.toString(),
    ...getFillRule(element),
    ...pickAttributes(attributes, name => FILL_ATTRIBUTES.includes(name)),
  },
});

const toStrokePath = (
  element: CanvasElement,
  { d, transform }: TracedStroke,
  attributes: SvgAttributes,
  options: SvgDataOptions,
): SvgNode => ({
  tag: 'path',
  attrs: {
    class: 'stroke-path',
    d: fitStroke(d, attributes, options),
    ...(transform && { transform }),
    ...getFillRule(element),
    ...pickAttributes(attributes, name => !FILL_ATTRIBUTES.includes(name)),
    fill: 'none',
  },
});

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
