import { DECIMALS, loadClipper, offsetContour } from './clipper';
import type { Contour } from './flatten-path';
import { findContainers } from './contour-nesting';
import { readSvg } from './read-svg';
import { replaceAttributes } from './scan-svg';
import { changeShape, toOwnCoordinates } from './write-shape';

const writePath = (contours: Contour[]): string =>
  contours
    .map(({ points, closed }) => {
      const pairs: string[] = [];
      for (let at = 0; at < points.length; at += 2) pairs.push(`${points[at]} ${points[at + 1]}`);
      return `M${pairs.join('L')}${closed ? 'Z' : ''}`;
    })
    .join('');

/**
 * Moves the outlines of a drawing by half the width of the cut: parts grow, holes in them shrink, so that both come out
 * in the size that was drawn. Open lines stay.
 */
export const dilateSvg = async (svg: string, distance: number): Promise<string> => {
  if (!distance) return svg;
  const shapes = readSvg(svg);
  const all = shapes.flatMap(shape => shape.contours);
  const containers = findContainers(all);
  const clipper = await loadClipper();
  const depths = new Map(all.map((contour, index) => [contour, containers[index]!.length]));
  const changes = shapes.flatMap(shape => {
    const moved = shape.contours.flatMap(contour => {
      if (!contour.closed) return [contour];
      return offsetContour(clipper, contour, depths.get(contour)! % 2 ? -distance : distance);
    });
    return changeShape(shape, toOwnCoordinates(writePath(moved), shape.transform, DECIMALS));
  });
  return replaceAttributes(svg, changes);
};
