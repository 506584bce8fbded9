// Pointing, clicking and dragging in a drawing of 5,000 elements, beside another canvas library.
import { runPage } from './canvas/run-page.mjs';

const { ours, fabric } = await runPage('bench/canvas/crowd.page.ts', { timeout: 120_000 });
for (const [what, key, most] of [
  ['pointing at one', 'hover', 4],
  ['clicking one', 'click', 16],
  ['dragging all', 'drag', 16],
]) {
  const ratio = ours[key] / fabric[key];
  console.log(
    `5,000 elements, ${what}: ${ours[key].toFixed(1)} ms (at most ${most}); fabric ${fabric[key].toFixed(1)} ms`,
  );
  if (ours[key] > most && ratio > 0.5) process.exitCode = 1;
}
