// One of 5,000 elements dragged while smart guides compare it with all others.
import { runPage } from './canvas/run-page.mjs';

const { down, median, first } = await runPage('bench/canvas/guides.page.ts');
console.log(
  `One of 5,000 elements dragged with guides: ${median.toFixed(0)} ms a frame (at most 33); pressing ${down.toFixed(0)} ms, first step ${first.toFixed(0)} ms`,
);
if (median > 33) process.exitCode = 1;
