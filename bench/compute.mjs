// Time and memory for the G-code of a 300 × 300 mm picture at 10 lines a millimetre, beside reading and writing as much.
import { execFileSync, fork } from 'node:child_process';
import { copyFileSync, existsSync, mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import sharp from 'sharp';

const dist = resolve(process.env.LOOMWORK_DIST ?? join(import.meta.dirname, '../dist'));
const folder = mkdtempSync(join(tmpdir(), 'loomwork-bench-'));

/** Soft shapes with grain, as photographs have: hardly two pixels alike. */
const makePicture = async (side, file) => {
  const pixels = Buffer.allocUnsafe(side * side);
  let seed = 1;
  for (let y = 0, at = 0; y < side; y++) {
    for (let x = 0; x < side; x++, at++) {
      seed = (seed * 1103515245 + 12345) & 0x7fffffff;
      pixels[at] = 128 + 90 * Math.sin(x / 90) * Math.cos(y / 70) + ((seed >> 16) % 24);
    }
  }
  await sharp(pixels, { raw: { width: side, height: side, channels: 1 } })
    .png()
    .toFile(file);
};

const peakMemory = pid => {
  const status = `/proc/${pid}/status`;
  if (!existsSync(status)) return undefined;
  return Number(/VmHWM:\s+(\d+)/.exec(readFileSync(status, 'utf8'))?.[1]) / 1024;
};

const request = (worker, message) =>
  new Promise((done, fail) => {
    worker.once('message', ({ result, error }) => (error ? fail(new Error(error)) : done(result)));
    worker.send(message);
  });

try {
  await makePicture(3000, join(folder, 'a.png'));
  const element = { layer_id: 0, type: 'Bitmap', filename: 'a.png', x: 0, y: 0, cWidth: 300, cHeight: 300 };
  const settings = { dpi: [254], overDist: 3, power: 80, speed: 12000 };
  writeFileSync(join(folder, 'manifest.json'), JSON.stringify({ elements: [{ ...element, ...settings }] }));

  const module = join(dist, 'resources/@qarro/kvx_cpp_module/kvx_cpp_module.js');
  const worker = fork(join(dist, 'compute/kvq-worker.js'), [module], { serialization: 'advanced' });
  const outputFile = join(folder, 'gcode.txt');
  const start = performance.now();
  const result = await request(worker, { id: '1', method: 'genGCode', payload: { inputDir: folder, outputFile } });
  const seconds = (performance.now() - start) / 1000;
  const memory = peakMemory(worker.pid);
  worker.kill();
  if (result.code !== 0) throw new Error(result.msg);

  const copyStart = performance.now();
  copyFileSync(outputFile, join(folder, 'copy.txt'));
  const copySeconds = (performance.now() - copyStart) / 1000;
  const size = statSync(outputFile).size / 1e6;
  const lines = Number(execFileSync('wc', ['-l', outputFile], { encoding: 'utf8' }).trim().split(' ')[0]);
  console.log(`G-code of a 300 × 300 mm picture: ${seconds.toFixed(1)} s, ${memory?.toFixed(0) ?? '?'} MB at most`);
  console.log(
    `  ${(lines / 1e6).toFixed(1)} million lines, ${size.toFixed(0)} MB; copying the file takes ${copySeconds.toFixed(1)} s`,
  );
} finally {
  rmSync(folder, { recursive: true, force: true });
}
