import { rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { boxOf } from '@/geometry/outline-index';
import type { JobElement, JobManifest } from '@/protocol/job-manifest';
import { joinFills } from '../geometry/join-fills';
import { readDrawing } from '../geometry/read-drawing';
import type { SvgShape } from '../geometry/read-svg';
import { groupElements, isFill } from '../job-groups';
import { linesPerMillimetre, scanWay } from './picture-of-job';

/** Drawing a larger picture would fill the memory; its pixels become several scan lines. */
const MOST_PIXELS = 4e7;

/** In black, with a pixel for each scan line. Nothing where there is no area. */
const pictureOf = (shapes: readonly SvgShape[], lines: number) => {
  const { minX, minY, maxX, maxY } = boxOf({
    points: shapes.flatMap(({ contours }) => contours.flatMap(({ points }) => points)),
  });
  const [width, height] = [maxX - minX, maxY - minY];
  if (!(width > 0 && height > 0)) return undefined;
  const scale = Math.min(lines, Math.sqrt(MOST_PIXELS / (width * height)));
  const [columns, rows] = [width, height].map(length => Math.max(1, Math.round(length * scale)));
  const paths = shapes.map(({ contours, evenOdd }) => {
    const data = contours.map(({ points }) => `M${points.join(' ')}Z`).join('');
    return `<path fill-rule="${evenOdd ? 'evenodd' : 'nonzero'}" d="${data}"/>`;
  });
  const svg =
    `<svg xmlns="http://www.w3.org/2000/svg" width="${columns}" height="${rows}" preserveAspectRatio="none" ` +
    `viewBox="${minX} ${minY} ${width} ${height}" shape-rendering="crispEdges">${paths.join('')}</svg>`;
  return { svg, place: { x: minX, y: minY, cWidth: width, cHeight: height } };
};

/**
 * On a workpiece that isn't flat, areas are scanned as pictures: those that overlap as one. `use` gets what is to be done,
 * in its order; the pictures are there until it ends.
 */
export const withPicturesOfAreas = async <Result>(
  folder: string,
  { elements, params = {} }: JobManifest,
  use: (elements: JobElement[]) => Promise<Result>,
): Promise<Result> => {
  const pictures: string[] = [];
  const draw = async (group: JobElement[]): Promise<JobElement[]> => {
    const [element] = group;
    if (!isFill(element)) return group;
    const drawings = await Promise.all(group.map(({ filename }) => readDrawing(join(folder, filename))));
    const { overscan } = scanWay(element, params);
    const drawn: JobElement[] = [];
    for (const areas of joinFills(drawings, element.fillPlanning, 2 * overscan, { x: 0, y: 0 })) {
      const picture = pictureOf(areas, linesPerMillimetre(element));
      if (!picture) continue;
      const filename = `${element.filename}.${drawn.length}.svg`;
      pictures.push(join(folder, filename));
      await writeFile(join(folder, filename), picture.svg);
      drawn.push({ ...element, ...picture.place, type: 'Bitmap', filename });
    }
    return drawn;
  };
  try {
    return await use((await Promise.all(groupElements(elements, params).map(draw))).flat());
  } finally {
    await Promise.all(pictures.map(file => rm(file, { force: true }).catch(() => {})));
  }
};
