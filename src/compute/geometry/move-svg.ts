import svgPath from 'svgpath';
import { replaceAttributes, scanSvg } from './scan-svg';

/** The drawing with the data of all its paths moved. */
export const moveSvg = (svg: string, x: number, y: number): string => {
  if (!x && !y) return svg;
  const changes = [...scanSvg(svg)].flatMap(({ name, attributes }) => {
    const attribute = name === 'path' ? attributes.get('d') : undefined;
    return attribute ? [{ attribute, value: svgPath(attribute.value).translate(x, y).round(6).toString() }] : [];
  });
  return replaceAttributes(svg, changes);
};
