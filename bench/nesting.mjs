// How densely 48 pieces of swimwear lie on a strip after nesting, and how long that takes, beside their boxes in rows.
// The outlines are "swim" of the nesting problems that ESICUP collects. Letters must always find their places.
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { create } from 'fontkit';

const dist = resolve(process.env.LOOMWORK_DIST ?? join(import.meta.dirname, '../dist'));
const { FxModifGraphSync } = await import(join(dist, 'resources/@qarro/kvx_cpp_module/kvx_cpp_module.js'));
const HEIGHT = 400;
const LEAST = 0.7;
const MOST_SECONDS = 8;

const { items, strip_height: drawnHeight } = JSON.parse(readFileSync(join(import.meta.dirname, 'swim.json'), 'utf8'));
/**
 * Repeats each shape as often as it is demanded and scales it so that the strip is 400 high. The
 * last point is left out; edgesOf and the Z of the path close the outline instead.
 */
const outlines = items.flatMap(({ demand, shape }) =>
  Array(demand).fill(shape.data.slice(0, -1).map(point => point.map(value => (value * HEIGHT) / drawnHeight))),
);
/**
 * Twice the signed area of the triangle a, b, c. The sign tells on which side of the line from a
 * to b the point c lies; 0 means on it.
 */
const cross = ([ax, ay], [bx, by], [cx, cy]) => (bx - ax) * (cy - ay) - (by - ay) * (cx - ax);
const edgesOf = points => points.map((point, i) => [point, points[(i + 1) % points.length]]);
/**
 * The shoelace formula, with triangles from the origin. The absolute value makes the direction of
 * the outline irrelevant.
 */
const areaOf = points => Math.abs(edgesOf(points).reduce((sum, [a, b]) => sum + cross([0, 0], a, b), 0)) / 2;
const area = outlines.reduce((sum, points) => sum + areaOf(points), 0);

/**
 * Counts the edges that a ray to the right of the point crosses; an odd count means inside. In a
 * square from 0 to 10, the point (5, 5) crosses only the right edge, so the result is 1. Level
 * edges fail the first test, so the division never meets a zero.
 */
const contains = (points, [x, y]) =>
  edgesOf(points).filter(([a, b]) => a[1] > y !== b[1] > y && x < a[0] + ((b[0] - a[0]) * (y - a[1])) / (b[1] - a[1]))
    .length % 2;
/**
 * Two outlines overlap when a corner of one lies in the other or when two edges truly cross. The
 * second test is needed for shapes that cross like a plus sign, with no corner inside. Edges that
 * merely touch give a product of 0 and don't count as crossing.
 */
const overlap = (one, other) =>
  one.some(point => contains(other, point)) ||
  other.some(point => contains(one, point)) ||
  edgesOf(one).some(([a, b]) =>
    edgesOf(other).some(([c, d]) => cross(a, b, c) * cross(a, b, d) < 0 && cross(c, d, a) * cross(c, d, b) < 0),
  );

/** The length that boxes take when they stand in rows, the largest first. */
function lengthOfRows() {
  const sizeOf = (points, axis) =>
    Math.max(...points.map(point => point[axis])) - Math.min(...points.map(point => point[axis]));
  // Short side first, so each box stands with its long side across the strip.
  const boxes = outlines.map(points => [sizeOf(points, 0), sizeOf(points, 1)].sort((one, other) => one - other));
  const rows = [];
  // With the widest first, the box that opens a row sets its width, and later ones fit within it.
  for (const [width, height] of boxes.sort((one, other) => other[0] - one[0])) {
    // Takes the first row with room left. Heights of 250, 150 and 100 give two rows: the first two
    // fill 400, and the third opens another.
    const row = rows.find(({ used }) => used + height <= HEIGHT);
    if (row) row.used += height;
    else rows.push({ width, used: height });
  }
  return rows.reduce((sum, { width }) => sum + width, 0);
}

const folder = mkdtempSync(join(tmpdir(), 'loomwork-bench-'));
async function nest(paths, sheet) {
  const [source, target] = [join(folder, 'parts.txt'), join(folder, 'places.txt')];
  const element = paths.map((path, i) => ({ id: `${i}`, displays: [{ displayId: `${i}`, path }] }));
  writeFileSync(source, JSON.stringify({ element, sheet, auto_rotate: true, spacing: 0 }));
  const start = performance.now();
  // The module reads its task from one file and writes the places to another, so only this call is
  // timed, not the making and parsing of the JSON.
  await FxModifGraphSync({ src_file: source, dst_file: target, mode: 5 });
  const seconds = (performance.now() - start) / 1000;
  return { placed: JSON.parse(readFileSync(target, 'utf8')), seconds };
}

/** Cut out at 72 points, in millimetres. */
function letterPaths(count) {
  const file = '../node_modules/lato-font/fonts/lato-normal/lato-normal.woff';
  const font = create(readFileSync(join(import.meta.dirname, file)));
  const capitals = Array.from({ length: 26 }, (_, i) => String.fromCharCode(65 + i)).join('');
  const letters = count > 26 ? capitals + capitals.toLowerCase() + '0123456789' : capitals;
  // 72 points are one inch, so one em becomes 25.4 mm.
  const scale = 25.4 / font.unitsPerEm;
  // Goes through the letters again when they run out: with 88 wanted and 62 at hand, number 62 is
  // an A once more. The negative scale turns the glyphs over, since y points up in fonts and down
  // in SVG.
  return Array.from({ length: count }, (_, i) =>
    font
      .glyphForCodePoint(letters.codePointAt(i % letters.length))
      .path.scale(scale, -scale)
      .toSVG(),
  );
}

try {
  const paths = outlines.map(points => `M${points.map(point => point.join(' ')).join('L')}Z`);
  // The sheet is twice as long as the parts would need without any gap, so a density of 50 % still
  // fits.
  const { placed: places, seconds } = await nest(paths, { w: area / HEIGHT / 0.5, h: HEIGHT });
  // The id is the index of the outline as text, which finds the outline again, and the matrix
  // moves its points to their place.
  const placed = places.map(({ displayId, matrix: { a, b, c, d, tx, ty } }) =>
    outlines[displayId].map(([x, y]) => [a * x + c * y + tx, b * x + d * y + ty]),
  );
  const densityOf = length => area / HEIGHT / length;
  // The length in use reaches from 0 to the rightmost point of any part.
  const density = densityOf(Math.max(...placed.flat().map(([x]) => x)));
  // Compares each part only with those after it, so a pair is counted once.
  const pairs = placed.flatMap((one, i) => placed.slice(i + 1).filter(other => overlap(one, other))).length;
  const percent = value => `${(value * 100).toFixed(1)} %`;
  console.log(
    `${placed.length} parts fill ${percent(density)} (at least ${percent(LEAST)}) in ${seconds.toFixed(1)} s`,
  );
  console.log(`  their boxes in rows ${percent(densityOf(lengthOfRows()))}; pairs that overlap: ${pairs}`);
  // Parts left out would lower the length and flatter the density, so their number is checked too.
  if (density < LEAST || seconds > MOST_SECONDS || pairs || placed.length !== outlines.length) process.exitCode = 1;

  for (const [count, w, h] of [
    [26, 90, 70],
    [88, 150, 140],
    [300, 300, 230],
  ]) {
    const { placed, seconds } = await nest(letterPaths(count), { w, h });
    const isWhole = placed.length === count;
    console.log(`${count} letters on ${w} × ${h} mm: ${isWhole ? 'placed' : 'refused'} in ${seconds.toFixed(1)} s`);
    if (!isWhole) process.exitCode = 1;
  }
} finally {
  rmSync(folder, { recursive: true, force: true });
}
