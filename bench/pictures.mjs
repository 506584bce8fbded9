// A drawing of 10,000 paths from its text to elements, beside Inkscape's plain export; a DXF drawing of 5,000 entities
// and a traced picture of 2000 × 2000 pixels beside other libraries.
import { spawnSync } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { runPage } from './canvas/run-page.mjs';

const PATHS = 10_000;

const wave = index => {
  const [x, y] = [(index % 100) * 10, Math.floor(index / 100) * 10];
  const parts = Array.from({ length: 12 }, (_, i) => {
    const place = step => `${(x + i * 0.7 + step).toFixed(3)} ${(y + 4 + Math.sin(index + i + step) * 3).toFixed(3)}`;
    return `C${place(0.2)} ${place(0.4)} ${place(0.7)}`;
  });
  return `<path class="c${index % 5}" d="M${x} ${y}${parts.join('')}"/>`;
};
const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="1000mm" height="1000mm" viewBox="0 0 1000 1000">
<style>.c0{fill:#f00}.c1{fill:#0a0}.c2{fill:none;stroke:#00f}.c3{fill:none;stroke:#000}.c4{fill:#ff0}</style>
${Array.from({ length: PATHS }, (_, index) => wave(index)).join('\n')}</svg>`;

const exportPlainly = () => {
  const folder = mkdtempSync(join(tmpdir(), 'loomwork-bench-'));
  try {
    const file = join(folder, 'drawing.svg');
    writeFileSync(file, svg);
    const begin = performance.now();
    const { error, status } = spawnSync('inkscape', ['--export-plain-svg', '-o', join(folder, 'plain.svg'), file]);
    return error || status ? undefined : performance.now() - begin;
  } finally {
    rmSync(folder, { recursive: true });
  }
};

const times = await runPage('bench/canvas/pictures.page.ts', { files: { 'drawing.svg': svg }, timeout: 180_000 });
const peer = exportPlainly();
const ms = value => `${value.toFixed(0)} ms`;
const compare = (what, own, name, other, most) => {
  const ratio = own / other;
  console.log(`${what}: ${ms(own)}; ${name} ${ms(other)}; ratio ${ratio.toFixed(2)} (at most ${most})`);
  if (ratio > most) process.exitCode = 1;
};
const size = `${(svg.length / 1e6).toFixed(1)} MB`;
if (peer) compare(`An SVG drawing of ${times.elements} paths, ${size}`, times.svg, 'Inkscape’s plain export', peer, 1);
else
  console.log(`An SVG drawing of ${times.elements} paths, ${size}: ${ms(times.svg)}; to compare, install "inkscape"`);
compare('A DXF drawing of 5,000 entities', times.dxf, 'dxf', times.dxfPeer, 1);
compare(`A picture traced to ${times.outlines} outlines`, times.trace, 'potrace', times.tracePeer, 2);
