import { GradientType, PaintType } from '@/canvas/enums';
import type { DisplayStyle, PaintRecord } from '@/canvas/model/record';

const hex = (color = 0) => `#${color.toString(16).padStart(6, '0')}`;
const SIDE = 58;
/** Pixels a point: strokes show as on a word of the usual size. */
const STROKE_SCALE = 0.65;

/** A gradient for the whole text, and the name by which its paint finds it. */
function define(paint: PaintRecord | undefined, name: string): { definition: string; value: string } {
  if (!paint?.visible) return { definition: '', value: 'none' };
  const { gradient } = paint;
  if (paint.paintType !== PaintType.GRADIENT || !gradient) return { definition: '', value: hex(paint.color) };
  const stops = gradient.stops.map(({ color, offset }) => `<stop offset="${offset}" stop-color="${hex(color)}"/>`);
  const value = `url(#${name})`;
  if (gradient.type === GradientType.RADIAL) {
    const { cx, cy, r } = gradient;
    const place = `cx="${cx}" cy="${cy}" r="${r}"`;
    return { definition: `<radialGradient id="${name}" ${place}>${stops.join('')}</radialGradient>`, value };
  }
  const angle = ((gradient.angle ?? 0) * Math.PI) / 180;
  const [x, y] = [Math.cos(angle) / 2, Math.sin(angle) / 2];
  const ends = `x1="${0.5 - x}" y1="${0.5 - y}" x2="${0.5 + x}" y2="${0.5 + y}"`;
  return { definition: `<linearGradient id="${name}" ${ends}>${stops.join('')}</linearGradient>`, value };
}

/** The address of a picture that shows a style on two letters. */
export function drawStyle({ fill, stroke }: DisplayStyle): string {
  const [inside, outline] = [define(fill, 'fill'), define(stroke, 'stroke')];
  const width = stroke?.visible ? (stroke.width ?? 0) * STROKE_SCALE : 0;
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${SIDE}" height="${SIDE}" viewBox="0 0 ${SIDE} ${SIDE}">
    <defs>${inside.definition}${outline.definition}</defs>
    <text x="50%" y="40" text-anchor="middle" font-family="Arial Black, Arial, Helvetica, sans-serif" font-weight="900"
      font-size="30" fill="${inside.value}" stroke="${outline.value}" stroke-width="${width}" stroke-linejoin="round">Aa</text></svg>`;
  return `data:image/svg+xml,${encodeURIComponent(svg.replaceAll(/\s+/g, ' '))}`;
}
