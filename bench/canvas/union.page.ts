/*
 * Puts a measure function on window that times the union of the same circles in two ways, with
 * combinePaths and with Clipper2 in WebAssembly. The circles are made once at load from a seeded
 * generator, so both sides get equal input in every round. It resolves to the median time of each
 * side and the contour counts of the last round, by which a caller can compare the results.
 */
import createClipper from 'clipper2-wasm/dist/es/clipper2z.js';
import clipperUrl from 'clipper2-wasm/dist/es/clipper2z.wasm?url';
import { combinePaths, type BoolPathInfo } from '@/workers/path-boolean';
import { PATH_VERB, type LibraryCommand } from '../../src/geometry/library-commands';
import { median } from './median';

// The union of 1,000 circles of 64 points, half of them touching others.

const CIRCLES = 1000;
const POINTS = 64;
const ROUNDS = 9;

let seed = 1;
/**
 * The state stays between 1 and 2147483646, so the result lies strictly between 0 and 1. The
 * product stays below 2^53 and is therefore exact.
 */
const random = () => (seed = (seed * 16807) % 2147483647) / 2147483647;

const circles = Array.from({ length: CIRCLES }, () => {
  const [cx, cy, radius] = [random() * 1000, random() * 1000, 5 + random() * 15];
  return Array.from({ length: POINTS }, (_, i) => {
    const angle = (i / POINTS) * Math.PI * 2;
    return [cx + Math.cos(angle) * radius, cy + Math.sin(angle) * radius];
  });
});

Object.assign(window, {
  measure: async () => {
    const clipper = await createClipper({ locateFile: () => clipperUrl });
    const pathInfos = circles.map((points): BoolPathInfo => {
      const steps = points.map(([x, y], i): LibraryCommand => [i ? PATH_VERB.lineTo : PATH_VERB.moveTo, x, y]);
      return [[...steps, [PATH_VERB.closePath]], null, 'nonzero'];
    });
    const ours: number[] = [];
    const clipper2: number[] = [];
    let contours: number[] = [];
    for (let round = 0; round < ROUNDS; round++) {
      let begin = performance.now();
      const union = await combinePaths({ op: 'union', pathInfos });
      ours.push(performance.now() - begin);

      begin = performance.now();
      const paths = new clipper.PathsD();
      // Objects of the WebAssembly heap aren't freed by the garbage collector, hence the calls of
      // delete here and below.
      for (const points of circles) {
        const path = clipper.MakePathD(points.flat());
        paths.push_back(path);
        path.delete();
      }
      const united = clipper.UnionSelfD(paths, clipper.FillRule.NonZero, 4);
      const found = Array.from({ length: united.size() }, (_, i) => united.get(i).view().slice());
      clipper2.push(performance.now() - begin);
      paths.delete();
      united.delete();
      // Each contour begins with one M, so the split gives one part too many: "M…ZM…Z" gives three
      // parts for two contours.
      contours = [union!.dPath.split('M').length - 1, found.length];
    }
    return { ours: median(ours), clipper2: median(clipper2), contours };
  },
});
