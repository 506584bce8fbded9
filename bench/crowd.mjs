// Pointing, clicking and dragging in a drawing of 5,000 elements, beside another canvas library.
import { runPage } from './canvas/run-page.mjs';

const { ours, fabric } = await runPage('bench/canvas/crowd.page.ts', { timeout: 120_000 });
for (const [what, key, most] of [
  ['pointing at one', 'hover', 0.5],
  ['clicking one', 'click', 0.1],
  ['dragging all', 'drag', 0.1],
]) {
  const ratio = ours[key] / fabric[key];
  const times = `${ours[key].toFixed(1)} ms; fabric ${fabric[key].toFixed(1)} ms`;
  console.log(`5,000 elements, ${what}: ${times}; ratio ${ratio.toFixed(2)} (at most ${most})`);
  if (ratio > most) process.exitCode = 1;
}
