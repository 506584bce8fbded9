// A job of a million moves in the viewer, beside another viewer of G-code.
import { runPage } from './canvas/run-page.mjs';

const SIDE = 1000;

/** A picture, in the words that both viewers know: the other one draws only what has an amount. */
const makeJob = () => {
  const lines = ['G90', 'G0 X0 Y0 Z1'];
  for (let row = 0; row < SIDE; row++) {
    const y = (row / 10).toFixed(1);
    lines.push(`G0 X0 Y${y}`);
    for (let column = 1; column <= SIDE; column++) {
      const power = Math.round(500 + 400 * Math.sin(column / 40) * Math.cos(row / 30));
      lines.push(`G1 X${(column / 10).toFixed(1)} Y${y} E${power}`);
    }
  }
  return lines.join('\n');
};

const files = { 'job.txt': makeJob() };
const measure = name =>
  runPage('bench/canvas/preview.page.ts', { args: [name, '/job.txt'], files, timeout: 300_000, withMemory: true });
const ours = await measure('ours');
const tell = ({ seconds, longest, memory }) =>
  `${seconds.toFixed(1)} s, ${memory.toFixed(0)} MB, longest task ${longest.toFixed(0)} ms`;
console.log(`A million moves: ${tell(ours)}`);
const peer = await measure('peer');
const ratio = key => ours[key] / peer[key];
console.log(`  gcode-preview: ${tell(peer)}`);
console.log(`  time ${ratio('seconds').toFixed(2)}, memory ${ratio('memory').toFixed(2)} (at most 0.5 each)`);
if (ratio('seconds') > 0.5 || ratio('memory') > 0.5 || ours.longest > 100) process.exitCode = 1;
