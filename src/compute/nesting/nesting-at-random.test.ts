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

type Element = SmartComposingRequest['element'][number];

/** As many parts as the sheet has room for; on some of them lies a line, noted with its part. */
function drawParts(random: Random, { w, h }: SmartComposingRequest['sheet'], spacing: number) {
  const element: Element[] = [];
  const partOfLine = new Map<string, string>();
  let room = w * h * random.between(0.05, 0.45);
  for (let i = 0; ; i++) {
    const size = random.between(12, 60);
    if ((room -= (size + spacing) ** 2) < 0 && i > 0) return { element, partOfLine };
    const [x, y] = [random.between(0, 900), i * 100];
    const part = drawPart(random, x, y, size);
    element.push({ id: `p${i}`, displays: [{ displayId: `p${i}`, path: part }] });
    // Only what begins with a corner at the top left is surely below it.
    if (!random.chance(0.3) || !/h.*z$/.test(part)) continue;
    const path = `M${x + size * 0.05} ${y + size * 0.1}l${size * 0.3} ${size * 0.05}`;
    element.push({ id: `l${i}`, displays: [{ displayId: `l${i}`, path }] });
    partOfLine.set(`l${i}`, `p${i}`);
  }
}

function checkOnSheet(parts: readonly SmartComposingPlacement[], { w, h }: SmartComposingRequest['sheet']): void {
  for (const { displayId, path, matrix } of parts) {
    const points = flattenPath(path, `matrix(${Object.values(matrix).join()})`).flatMap(contour => contour.points);
    const [xs, ys] = [0, 1].map(axis => points.filter((_, i) => i % 2 === axis));
    const room = Math.min(...xs, ...ys, w - Math.max(...xs), h - Math.max(...ys));
    expect(room, displayId).toBeGreaterThan(-0.002);
  }
}

function checkApart(parts: readonly SmartComposingPlacement[], spacing: number): void {
  // A hundredth of a millimetre is forgiven.
  const areas = parts.map(({ path, matrix }) => areaOf(path, matrix, Math.max(0, spacing / 2 - 0.005)));
  areas.forEach((area, one) =>
    areas.slice(one + 1).forEach((next, index) => {
      const shared = clipper.AreaPathsD(clipper.IntersectD(area, next, clipper.FillRule.NonZero, 4));
      expect(shared, `${parts[one].displayId} and ${parts[one + 1 + index].displayId}`).toBeLessThan(0.02);
    }),
  );
}

it(
  'places random parts whole, apart and on the sheet, with what lies on them',
  async () => {
    await inRandomRounds({ rounds: 6 }, async random => {
      const sheet = { w: random.between(250, 500), h: random.between(200, 400) };
      const spacing = random.pick([0, 1, 5]);
      const auto_rotate = random.chance();
      const { element, partOfLine } = drawParts(random, sheet, spacing);
      const request = { element, sheet, spacing, auto_rotate, is_same_side: spacing === 0, includeIsOne: true };
      const placements = (await nestParts(request)) as SmartComposingPlacement[];
      expect(placements.map(({ displayId }) => displayId).sort()).toEqual(element.map(({ id }) => id).sort());

      const matrixOf = new Map(placements.map(({ displayId, matrix }) => [displayId, matrix]));
      for (const [line, part] of partOfLine) expect(matrixOf.get(line), line).toEqual(matrixOf.get(part));
      const parts = placements.filter(({ displayId }) => !partOfLine.has(displayId));
      checkOnSheet(parts, sheet);
      checkApart(parts, spacing);
    });
  },
  limitOf(600_000),
);
