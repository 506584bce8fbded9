/*
 * Translates the look of an element into SVG attributes, in one of two ways: the laser view uses
 * the layer's colour, the print view the element's own fill and stroke. Gradients and stroke masks
 * can't be written as plain values, so their definitions are pushed into a shared list and the
 * attributes refer to them by id. Ids are built from the element's id and the role, which keeps
 * fill, stroke and mask apart.
 */
import { getPathBounds } from '@/geometry/path-bounds';
import { DISPLAY_VIEW_TYPE } from '../../enums';
import { isGradientPaint, POINT_TO_MM } from '../../model/display-style';
import type { CanvasElement } from '../../model/element';
import { isLine } from '../../model/path-shape';
import type { PaintRecord } from '../../model/record';
import { strokeDisplayOf } from '../../model/svg-export';
import { getPaintValue, SVG_PRESENTATION_DEFAULTS, type SvgAttributes } from '../../model/svg-paint-values';
import type { SvgDataOptions, SvgNode } from '../../model/svg-hooks';
import { writeGradient } from './gradients';

/** Fill, stroke and their like of an element. Definitions they need go into `options.defsChildren`. */
export function getStyleAttributes(element: CanvasElement, options: SvgDataOptions): SvgAttributes {
  const isPrint = element.isPrintView;
  // The mask is taken out and put back only when there is one, so that no empty key is left
  // behind.
  const { mask, ...attributes } = isPrint ? getPrintStyle(element, options) : getLaserStyle(element, options);
  return {
    ...attributes,
    'data-view-type': isPrint ? DISPLAY_VIEW_TYPE.PRINT : DISPLAY_VIEW_TYPE.LASER,
    ...(mask ? { mask } : undefined),
  };
}

function getLaserStyle(element: CanvasElement, options: SvgDataOptions): SvgAttributes {
  const color = element.layerColor || '#000000';
  const { fillStrokeExportMode, fillAlwaysAddStroke } = options;
  // Only these two modes can fill; with no mode given, even an element marked as filled is written
  // as an outline.
  const isFilled =
    fillStrokeExportMode === 'as-fill' ||
    (fillStrokeExportMode === 'as-is' && !!(element as { isFill?: boolean }).isFill);
  if (!isFilled) return { stroke: color, fill: 'none', 'vector-effect': 'non-scaling-stroke' };
  if (!fillAlwaysAddStroke) return { fill: color, stroke: 'none' };
  return { fill: color, stroke: color, 'path-stroke': true, 'vector-effect': 'non-scaling-stroke' };
}

function getPrintStyle(element: CanvasElement, options: SvgDataOptions): SvgAttributes {
  const { fill, stroke } = element.displayStyle ?? {};
  // Without a list from the caller the definitions end up in an array that lives for this call
  // only, so pass one when gradients or masks are to be shown.
  const definitions: SvgNode[] = options.defsChildren ?? [];
  // These are functions so that a box is measured only when a gradient needs it.
  const boxes = {
    fill: () => element.getLocalBounds(),
    stroke: () => strokeDisplayOf(element)?.originStrokeLocalBounds ?? element.getLocalBounds(),
  };
  const paint = (record: PaintRecord, role: 'fill' | 'stroke') =>
    getPaintValue(record, `obj-${element.id}-${role}`, definitions, ({ gradient }, id) =>
      writeGradient(gradient!, id, boxes[role](), options[`${role}GradientTransform`]),
    );

  const isStroked = element.isStrokeStyleVisible();
  const attributes: SvgAttributes = {
    fill: fill && element.isFillStyleVisible() ? paint(fill, 'fill') : 'none',
    // The stops of a gradient have their own: on the canvas, too, nothing else counts.
    'fill-opacity': isGradientPaint(fill) ? undefined : fill?.alpha,
    stroke: stroke && isStroked ? paint(stroke, 'stroke') : 'none',
    'stroke-opacity': isGradientPaint(stroke) ? undefined : stroke?.alpha,
    'stroke-width': (stroke?.width ?? 1) * POINT_TO_MM,
    'stroke-linecap': stroke?.cap,
    'stroke-linejoin': stroke?.join,
    'stroke-miterlimit': stroke?.miterLimit,
  };
  // This has to follow the plain attributes, as it replaces the stroke width, and to precede the
  // removal of defaults below.
  if (isStroked) Object.assign(attributes, alignStroke(element, options.pathForStrokeMask, definitions));
  for (const [name, value] of Object.entries(SVG_PRESENTATION_DEFAULTS)) {
    if (attributes[name] === value || attributes[name] === undefined) delete attributes[name];
  }
  return attributes;
}

/** What a stroke beside the outline has besides; `d` is the path that it is drawn along. */
function alignStroke(element: CanvasElement, d: string | undefined, definitions: SvgNode[]): SvgAttributes {
  const { width = 1, miterLimit = 4, alignment = 0.5 } = element.displayStyle?.stroke ?? {};
  if (alignment === 0.5) return {};
  const attributes: SvgAttributes = { 'data-stroke-width': width, 'data-stroke-alignment': alignment };
  // A line has no side: its stroke lies on it, as on the canvas.
  if (!d || isLine(d)) return attributes;
  // A mitre reaches at most the limit times half the drawn width. As the drawn width is doubled,
  // that is width times limit: 1 point at limit 4 needs about 1.41 mm.
  const mask = writeStrokeMask(element, d, width * POINT_TO_MM * miterLimit, alignment);
  definitions.push(mask);
  return { ...attributes, 'stroke-width': 2 * width * POINT_TO_MM, mask: `url(#${mask.attrs.id})` };
}

/** A stroke beside the outline is drawn on it at twice its width; the mask hides the half that must not show. */
function writeStrokeMask(element: CanvasElement, d: string, margin: number, alignment: number): SvgNode {
  // Outside, a white rectangle is covered by the black path, so the rectangle must come first.
  // Inside, the white path alone is enough, since a mask hides what it doesn't paint. The path has
  // no fill of its own and inherits the mask's.
  const isOutside = alignment === 1;
  const { x, y, width, height } = getPathBounds(d).pad(margin);
  const box = { x, y, width, height };
  const path: SvgNode = {
    tag: 'path',
    attrs: { d, 'fill-rule': (element as { fillRule?: string }).fillRule === 'evenodd' ? 'evenodd' : undefined },
  };
  return {
    tag: 'mask',
    attrs: {
      id: `obj-${element.id}-stroke-mask-${isOutside ? 'outside' : 'inside'}`,
      ...box,
      maskUnits: 'userSpaceOnUse',
      fill: isOutside ? 'black' : 'white',
    },
    children: isOutside ? [{ tag: 'rect', attrs: { ...box, fill: 'white' } }, path] : [path],
  };
}
