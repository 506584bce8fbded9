// A traced picture as one path of 300,000 points: how long it holds the page, and how long another library takes to read it.
import { runPage } from './canvas/run-page.mjs';

const times = await runPage('bench/canvas/trace.page.ts');
const ms = value => `${value.toFixed(0)} ms`;
const read = times.read + times.outline;
console.log(
  `A path of 300,000 points: read and outlined in ${ms(read)} (at most 300 on a quiet machine); fabric reads it in ${ms(times.fabric)}`,
);
console.log(
  `  longest hold when the fill arrives ${ms(times.filled)}, panning ${ms(times.pan)}, dragging ${ms(times.drag)}, recolouring ${ms(times.recolour)}, drawn with a wide line ${ms(times.stroked)} (at most 50)`,
);
