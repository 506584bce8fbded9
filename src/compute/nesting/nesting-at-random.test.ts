import { beforeAll, expect, it } from 'vitest';
import { letterPath } from '../../../tests/helpers/letter-path';
import { inRandomRounds, limitOf, type Random } from '../../../tests/helpers/random';
import { type Clipper, loadClipper } from '../geometry/clipper';
import { flattenPath } from '../geometry/flatten-path';
import { nestParts, type SmartComposingPlacement, type SmartComposingRequest } from './nest-parts';

let clipper: Clipper;
beforeAll(async () => void (clipper = await loadClipper()));

/** Outlines with corners, curves, bays and holes. */
const drawPart = (random: Random, x: number, y: number, size: number): string => {
  const [a, b] = [size, size * random.between(0.4, 1)];
  const hole = `M${x + a * 0.3} ${y + b * 0.3}h${a * 0.3}v${b * 0.3}h${-a * 0.3}z`;
  const star = Array.from({ length: 10 }, (_, i) => {
    const reach = (i % 2 ? 0.22 : 0.5) * size;
    return `${x + size / 2 + reach * Math.cos((i * Math.PI) / 5)} ${y + size / 2 + reach * Math.sin((i * Math.PI) / 5)}`;
  });
  return random.pick([
    `M${x} ${y}h${a}v${b}h${-a}z`,
    `M${x} ${y}h${a}v${b * 0.3}h${-a * 0.6}v${b * 0.7}h${-a * 0.4}z`,
    `M${x} ${y + b / 2}a${a / 2} ${b / 2} 0 1 0 ${a} 0a${a / 2} ${b / 2} 0 1 0 ${-a} 0z`,
    `M${x} ${y}h${a}v${b}h${-a}z${hole}`,
    `M${star.join('L')}z`,
    letterPath(random.pick([...'BRgsW8']), x, y + size, size),
  ]);
};

/** The outlines of a placed part, in the library's own form; wider by as much as it has to keep free. */
const areaOf = (path: string, { a, b, c, d, tx, ty }: SmartComposingPlacement['matrix'], room: number) => {
  const paths = new clipper.PathsD();
  for (const { points } of flattenPath(path, `matrix(${[a, b, c, d, tx, ty].join()})`, 0.002))
    paths.push_back(clipper.MakePathD(points));
  const united = clipper.UnionSelfD(paths, clipper.FillRule.EvenOdd, 4);
  const { Round } = clipper.JoinType;
  return room ? clipper.InflatePathsD(united, room, Round, clipper.EndType.Polygon, 2, 4, 0.001) : united;
};

it(
  'places random parts whole, apart and on the sheet, with what lies on them',
  async () => {
    await inRandomRounds({ rounds: 6 }, async random => {
      const sheet = { w: random.between(250, 500), h: random.between(200, 400) };
      const spacing = random.pick([0, 1, 5]);
      const auto_rotate = random.chance();
      const element: SmartComposingRequest['element'] = [];
      /** Lines, by the part that they lie on. */
      const lines = new Map<string, string>();
      let room = sheet.w * sheet.h * random.between(0.05, 0.45);
      for (let i = 0; ; i++) {
        const size = random.between(12, 60);
        if ((room -= (size + spacing) ** 2) < 0 && i > 0) break;
        const [x, y] = [random.between(0, 900), i * 100];
        element.push({ id: `p${i}`, displays: [{ displayId: `p${i}`, path: drawPart(random, x, y, size) }] });
        if (!random.chance(0.3)) continue;
        lines.set(`l${i}`, `p${i}`);
        const path = `M${x + size * 0.05} ${y + size * 0.1}l${size * 0.3} ${size * 0.05}`;
        if (/h.*z$/.test(element.at(-1)!.displays[0].path))
          element.push({ id: `l${i}`, displays: [{ displayId: `l${i}`, path }] });
        else lines.delete(`l${i}`);
      }
      const request = { element, sheet, spacing, auto_rotate, is_same_side: spacing === 0, includeIsOne: true };
      const placements = (await nestParts(request)) as SmartComposingPlacement[];
      expect(placements.map(({ displayId }) => displayId).sort()).toEqual(element.map(({ id }) => id).sort());

      const matrixOf = new Map(placements.map(({ displayId, matrix }) => [displayId, matrix]));
      for (const [line, part] of lines) expect(matrixOf.get(line), line).toEqual(matrixOf.get(part));
      const parts = placements.filter(({ displayId }) => !lines.has(displayId));
      const bounds = parts.map(({ path, matrix }) => {
        const points = flattenPath(path, `matrix(${Object.values(matrix).join()})`).flatMap(contour => contour.points);
        const [xs, ys] = [0, 1].map(axis => points.filter((_, i) => i % 2 === axis)) as [number[], number[]];
        return { left: Math.min(...xs), top: Math.min(...ys), right: Math.max(...xs), bottom: Math.max(...ys) };
      });
      for (const { left, top, right, bottom } of bounds) {
        expect(Math.min(left, top, sheet.w - right, sheet.h - bottom)).toBeGreaterThan(-0.002);
      }
      // A hundredth of a millimetre is forgiven.
      const areas = parts.map(({ path, matrix }) => areaOf(path, matrix, Math.max(0, spacing / 2 - 0.005)));
      areas.forEach((area, one) =>
        areas.slice(one + 1).forEach((next, index) => {
          const shared = clipper.AreaPathsD(clipper.IntersectD(area, next, clipper.FillRule.NonZero, 4));
          expect(shared, `${parts[one].displayId} and ${parts[one + 1 + index].displayId}`).toBeLessThan(0.02);
        }),
      );
    });
  },
  limitOf(600_000),
);
