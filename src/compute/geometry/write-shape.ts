import svgPath from 'svgpath';
import type { SvgShape } from './read-svg';
import type { SvgAttribute } from './scan-svg';

/** Path data in millimetres as it stands in a shape's own coordinates. */
export const toOwnCoordinates = (data: string, transform: string, decimals: number): string => {
  if (!data || !transform) return svgPath(data).round(decimals).toString();
  const corners: number[] = [];
  svgPath('M0 0L1 0L0 1')
    .transform(transform)
    .abs()
    .iterate(segment => void corners.push(Number(segment[1]), Number(segment[2])));
  const [e, f, ax, ay, cx, cy] = corners as [number, number, number, number, number, number];
  const [a, b, c, d] = [ax - e, ay - f, cx - e, cy - f];
  const size = a * d - b * c;
  if (!size) throw new Error('A shape of the drawing has no size.');
  const back = [d / size, -b / size, -c / size, a / size, (c * f - d * e) / size, (b * e - a * f) / size];
  return svgPath(data)
    .matrix(back)
    .round(decimals + 2)
    .toString();
};

/** Gives a shape other path data; what was no path becomes one. */
export const changeShape = ({ tag, closing }: SvgShape, data: string): { attribute: SvgAttribute; value: string }[] => {
  const attribute = tag.attributes.get('d');
  if (attribute) return [{ attribute, value: data }];
  const opening = { attribute: tag.place, value: `path d="${data}"` };
  return closing ? [opening, { attribute: closing, value: 'path' }] : [opening];
};
