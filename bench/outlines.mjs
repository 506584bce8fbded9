// Time for the G-code of 400 boxes that touch, cut out beside 200 single lines: drawn line by line, as other programs do,
// beside the same boxes as outlines.
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { median } from './helpers/median.mjs';

const dist = resolve(process.env.LOOMWORK_DIST ?? join(import.meta.dirname, '../dist'));
const { genGCodeSync } = await import(join(dist, 'resources/@qarro/kvx_cpp_module/kvx_cpp_module.js'));
const MOST = 4;
const ROUNDS = 9;

/**
 * The corners follow one another around a square with sides of 8, so each pair of neighbours is
 * one side.
 */
const corners = (x, y) => [`${x} ${y}`, `${x + 8} ${y}`, `${x + 8} ${y + 8}`, `${x} ${y + 8}`];
/**
 * Ten rows of 40 without gaps: box 41 begins at (8, 8) and shares its sides with the boxes around
 * it.
 */
const boxes = Array.from({ length: 400 }, (_, at) => corners(8 * (at % 40), 8 * Math.floor(at / 40)));
/**
 * They begin at y = 90, clear of the boxes, which end at 80.
 */
const single = Array.from({ length: 200 }, (_, at) => `M${1.5 * at} 90l1 8`);
/**
 * The same geometry twice: 1,600 separate sides, where a side between two boxes appears once for
 * each, or 400 closed outlines. The remainder by 4 leads the last corner back to the first.
 */
const drawings = {
  lines: boxes.flatMap(box => box.map((corner, at) => `M${corner}L${box[(at + 1) % 4]}`)),
  outlines: boxes.map(box => `M${box.join('L')}Z`),
};

const folder = mkdtempSync(join(tmpdir(), 'loomwork-bench-'));
try {
  const element = { layer_id: 0, type: 'Vector', power: 80, speed: 600, kerf: 0.15, common_edge: true };
  const times = { lines: [], outlines: [] };
  // Both drawings take turns in every round, so changes in the computer's load touch them alike.
  for (let round = 0; round < ROUNDS; round++)
    for (const [name, paths] of Object.entries(drawings)) {
      writeFileSync(join(folder, 'a.svg'), `<svg><path d="${[...paths, ...single].join('')}"/></svg>`);
      writeFileSync(join(folder, 'manifest.json'), JSON.stringify({ elements: [{ ...element, filename: 'a.svg' }] }));
      // Starts after both files are written, so only the making of the G-code is timed.
      const start = performance.now();
      const { code, msg } = await genGCodeSync({ inputDir: folder, outputFile: join(folder, 'gcode.txt') });
      if (code !== 0) throw new Error(msg);
      times[name].push(performance.now() - start);
    }
  // The order follows the keys of times, so lines must stay before outlines there.
  const [lines, outlines] = Object.values(times).map(median);
  // Tells how many times longer the single lines take: 200 ms against 50 ms gives 4, which still
  // passes.
  const ratio = lines / outlines;
  console.log(
    `400 boxes line by line: ${lines.toFixed(0)} ms; as outlines ${outlines.toFixed(0)} ms; ratio ${ratio.toFixed(1)} (at most ${MOST})`,
  );
  if (ratio > MOST) process.exitCode = 1;
} finally {
  rmSync(folder, { recursive: true, force: true });
}
