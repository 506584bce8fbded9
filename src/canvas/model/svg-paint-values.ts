import { PaintType } from '../enums';
import type { GradientStop, PaintRecord } from './record';
import type { SvgNode } from './svg-hooks';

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
