import { flattenPath, type Contour } from './flatten-path';
import { scanSvg, type SvgAttribute, type SvgTag } from './scan-svg';

export interface SvgShape {
  /** Path data in the shape's own coordinates. */
  data: string;
  contours: Contour[];
  evenOdd: boolean;
  /** From the shape's own coordinates to millimetres. */
  transform: string;
  /** The tag it comes from, for those who write it back. */
  tag: SvgTag;
  /** The name in its closing tag, if it has one. */
  closing?: SvgAttribute;
}

/** What is only drawn where something else refers to it. */
const HIDDEN = new Set([
  'defs',
  'clipPath',
  'mask',
  'symbol',
  'pattern',
  'marker',
  'metadata',
  'style',
  'title',
  'desc',
]);
const MILLIMETRES: Record<string, number> = { mm: 1, cm: 10, in: 25.4 };

/** A drawing is in millimetres unless it says what size its view box has. */
const scaleOf = ({ attributes }: SvgTag): string => {
  const box = attributes
    .get('viewBox')
    ?.value.trim()
    .split(/[\s,]+/)
    .map(Number);
  const sides = ['width', 'height'].map((name, index) => {
    const [, number, unit] = /^\s*([\d.]+)\s*(mm|cm|in)\s*$/.exec(attributes.get(name)?.value ?? '') ?? [];
    return unit && box ? (Number(number) * MILLIMETRES[unit]) / box[index + 2] : NaN;
  });
  if (!sides.every(side => Number.isFinite(side) && side > 0)) return '';
  return `scale(${sides.join(' ')}) translate(${-box![0]} ${-box![1]})`;
};

const ellipse = (cx: number, cy: number, rx: number, ry: number) =>
  rx > 0 && ry > 0 ? `M${cx - rx} ${cy}A${rx} ${ry} 0 1 1 ${cx + rx} ${cy}A${rx} ${ry} 0 1 1 ${cx - rx} ${cy}Z` : '';

const rectangle = (x: number, y: number, w: number, h: number, rx: number, ry: number) => {
  if (!(w > 0 && h > 0)) return '';
  const [a, b] = [Math.min(rx, w / 2), Math.min(ry, h / 2)];
  if (!(a > 0 && b > 0)) return `M${x} ${y}H${x + w}V${y + h}H${x}Z`;
  const arc = `A${a} ${b} 0 0 1`;
  return (
    `M${x + a} ${y}H${x + w - a}${arc} ${x + w} ${y + b}V${y + h - b}${arc} ${x + w - a} ${y + h}` +
    `H${x + a}${arc} ${x} ${y + h - b}V${y + b}${arc} ${x + a} ${y}Z`
  );
};

const dataOf = ({ name, attributes }: SvgTag): string => {
  const text = (key: string) => attributes.get(key)?.value ?? '';
  const number = (key: string, fallback = 0) => (attributes.has(key) ? parseFloat(text(key)) || 0 : fallback);
  switch (name) {
    case 'path':
      return text('d');
    case 'rect': {
      const [rx, ry] = [number('rx', number('ry')), number('ry', number('rx'))];
      return rectangle(number('x'), number('y'), number('width'), number('height'), rx, ry);
    }
    case 'circle':
      return ellipse(number('cx'), number('cy'), number('r'), number('r'));
    case 'ellipse':
      return ellipse(number('cx'), number('cy'), number('rx'), number('ry'));
    case 'line':
      return `M${number('x1')} ${number('y1')}L${number('x2')} ${number('y2')}`;
    case 'polyline':
    case 'polygon':
      return text('points').trim() && `M${text('points')}${name === 'polygon' ? 'Z' : ''}`;
    default:
      return '';
  }
};

interface Level {
  transform: string;
  hidden: boolean;
  evenOdd: boolean;
  shape?: SvgShape;
}

/** The shapes that an SVG text draws, as straight lines in millimetres. */
export const readSvg = (svg: string): SvgShape[] => {
  const shapes: SvgShape[] = [];
  const levels: Level[] = [{ transform: '', hidden: false, evenOdd: false }];
  for (const tag of scanSvg(svg)) {
    if (tag.kind === 'close') {
      const { shape } = levels.length > 1 ? levels.pop()! : levels[0];
      if (shape) shape.closing = tag.place;
      continue;
    }
    const outer = levels.at(-1)!;
    const { attributes, name } = tag;
    const style = attributes.get('style')?.value ?? '';
    const rule = /fill-rule\s*:\s*(\w+)/.exec(style)?.[1] ?? attributes.get('fill-rule')?.value;
    const isOff = /display\s*:\s*none/.test(style) || attributes.get('display')?.value === 'none';
    const own = name === 'svg' ? scaleOf(tag) : (attributes.get('transform')?.value ?? '');
    const level: Level = {
      transform: `${outer.transform} ${own}`.trim(),
      hidden: outer.hidden || isOff || HIDDEN.has(name),
      evenOdd: rule ? rule === 'evenodd' : outer.evenOdd,
    };
    if (tag.kind === 'open') levels.push(level);
    const data = level.hidden ? '' : dataOf(tag);
    if (!data) continue;
    const { transform, evenOdd } = level;
    level.shape = { data, contours: flattenPath(data, transform), evenOdd, transform, tag };
    shapes.push(level.shape);
  }
  if (levels.length > 1) throw new Error('The drawing is cut off.');
  return shapes;
};
