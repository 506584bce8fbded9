import { OutlineIndex } from '@/geometry/outline-index';
import { Areas } from './areas';
import { DECIMALS, loadClipper } from './clipper';
import type { Contour } from './flatten-path';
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

/** Moves the outlines of a drawing: parts grow by the distance on all sides, and holes in them shrink. Open lines stay. */
export const dilateSvg = async (svg: string, distance: number): Promise<string> => {
  if (!distance) return svg;
  const shapes = readSvg(svg);
  const index = new OutlineIndex(shapes.flatMap(shape => shape.contours.filter(({ closed }) => closed)));
  const areas = new Areas(await loadClipper());
  const changes = shapes.flatMap(shape => {
    const moved = shape.contours.flatMap(contour => {
      if (!contour.closed) return [contour];
      const moved = areas.move(areas.of([contour]), index.outside(contour).length % 2 ? -distance : distance);
      return areas.outlines(moved);
    });
    areas.free();
    return changeShape(shape, toOwnCoordinates(writePath(moved), shape.transform, DECIMALS));
  });
  return replaceAttributes(svg, changes);
};
