// Script time a frame for a drawing of 10,000 curved paths, beside other canvas libraries and a bare stage.
import { runPage } from './canvas/run-page.mjs';

const { ours, plainStage, fabric, konva } = await runPage('bench/canvas/drawing.page.ts', { timeout: 120_000 });
for (const [what, key] of [
  ['panned', 'pan'],
  ['one dragged', 'drag'],
]) {
  const value = ours[key].median;
  const peers = { fabric, konva, 'a bare stage': plainStage };
  const beside = Object.entries(peers).map(([name, times]) => `${name} ${times[key].median.toFixed(1)} ms`);
  const ratio = value / Math.min(fabric[key].median, konva[key].median);
  const above = value - plainStage[key].median;
  console.log(`10,000 paths, ${what}: ${value.toFixed(1)} ms a frame; ${beside.join(', ')}`);
  console.log(`  ratio ${ratio.toFixed(4)} (at most 0.1); ${above.toFixed(1)} ms above the bare stage (at most 2)`);
  if (ratio > 0.1 || above > 2) process.exitCode = 1;
}
