import svgPath from 'svgpath';
import { readSvg } from './read-svg';
import { replaceAttributes } from './scan-svg';
import { changeShape, toOwnCoordinates } from './write-shape';

/** The drawing with all its shapes moved by millimetres. */
export const moveSvg = (svg: string, x: number, y: number): string => {
  if (!x && !y) return svg;
  const changes = readSvg(svg).flatMap(shape => {
    const moved = svgPath(shape.data).transform(shape.transform).translate(x, y).toString();
    return changeShape(shape, toOwnCoordinates(moved, shape.transform, 6));
  });
  return replaceAttributes(svg, changes);
};
