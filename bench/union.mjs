// The union of 1,000 circles of 64 points, beside another library for polygons.
import { runPage } from './canvas/run-page.mjs';

const { ours, clipper2 } = await runPage('bench/canvas/union.page.ts');
const ratio = ours / clipper2;
console.log(
  `Union of 1,000 circles: ${ours.toFixed(0)} ms; clipper2 ${clipper2.toFixed(0)} ms; ratio ${ratio.toFixed(1)} (at most 5)`,
);
if (ratio > 5) process.exitCode = 1;
