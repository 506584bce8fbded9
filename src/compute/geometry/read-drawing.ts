import { readFileSync } from 'node:fs';
import { readSvg, type SvgShape } from './read-svg';

/**
 * The shapes of an element, where the whole job has been moved to. Thousands are asked for at once, and no system lets
 * anybody hold so many files open: each is closed before the next one is opened.
 */
export const readDrawing = async (file: string, { x, y } = { x: 0, y: 0 }): Promise<SvgShape[]> => {
  const shapes = readSvg(readFileSync(file, 'utf8'));
  for (const { points } of shapes.flatMap(shape => shape.contours)) {
    for (let at = 0; at < points.length; at += 2) {
      points[at] += x;
      points[at + 1] += y;
    }
  }
  return shapes;
};
