// Time, memory and size for the G-code of a photo of 100 × 100 mm at 500 dpi, in greys and dithered, beside the same
// moves written in full.
import { fork } from 'node:child_process';
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import sharp from 'sharp';

const dist = resolve(process.env.LOOMWORK_DIST ?? join(import.meta.dirname, '../dist'));
const folder = mkdtempSync(join(tmpdir(), 'loomwork-bench-'));
/**
 * Pixels along one side: 100 mm / 25.4 × 500 dpi is 1968.5, cut to 1968.
 */
const SIDE = 1968;

/** Soft shapes with a fine grain, as photographs have. */
const makePhoto = () => {
  // The memory comes uncleared, which does no harm because the loops write every byte.
  const pixels = Buffer.allocUnsafe(SIDE * SIDE);
  let seed = 1;
  for (let y = 0, at = 0; y < SIDE; y++) {
    for (let x = 0; x < SIDE; x++, at++) {
      seed = (seed * 1103515245 + 12345) & 0x7fffffff;
      // The waves give 38 to 218 and the grain adds 0 to 6, so the sum stays within a byte. The
      // fixed seed makes the same photo in each run.
      pixels[at] = 128 + 90 * Math.sin(x / 90) * Math.cos(y / 70) + ((seed >> 16) % 7);
    }
  }
  return pixels;
};

/** Black and white only; each pixel hands its error on to its neighbours. */
const dither = photo => {
  // Floats, since the handed-on errors leave fractions and may push a value below 0 or above 255
  // before its turn comes.
  const greys = Float32Array.from(photo);
  for (let at = 0; at < greys.length; at++) {
    const white = greys[at] < 128 ? 0 : 255;
    const error = greys[at] - white;
    greys[at] = white;
    // The shares of Floyd and Steinberg in sixteenths: right, below left, below, below right. A
    // grey of 100 turns black with an error of 100, so the right neighbour gains 43.75 and the one
    // below 31.25. All four lie ahead of the current pixel, so none that is already decided
    // changes.
    for (const [step, part] of [
      [1, 7],
      [SIDE - 1, 3],
      [SIDE, 5],
      [SIDE + 1, 1],
    ])
      if (at + step < greys.length) greys[at + step] += (error * part) / 16;
  }
  return Buffer.from(greys);
};

/**
 * Linux gives the highest resident memory of a process as VmHWM in kB, here turned into MB.
 * Without /proc the result is undefined, which the report prints as "?". The process must still
 * run when this is read.
 */
const peakMemory = pid => {
  const status = `/proc/${pid}/status`;
  if (!existsSync(status)) return undefined;
  return Number(/VmHWM:\s+(\d+)/.exec(readFileSync(status, 'utf8'))?.[1]) / 1024;
};

/**
 * Takes the next message for the answer without comparing ids, so only one request may be under
 * way at a time.
 */
const request = (worker, message) =>
  new Promise((done, fail) => {
    worker.once('message', ({ result, error }) => (error ? fail(new Error(error)) : done(result)));
    worker.send(message);
  });

/** Every move with all its words, in text. */
const writeInFull = lines => {
  // The last known value of each word. A move that leaves a word out takes it from here, as G-code
  // words stay in force until changed.
  const place = { X: 0, Y: 0, S: 0 };
  let isRelative = false;
  const full = [];
  for (const line of lines) {
    if (line === 'G90' || line === 'G91') isRelative = line === 'G91';
    // Only G0 and G1 directly followed by X or Y count as moves; other lines are left out of the
    // full text.
    if (!/^G[01][XY]/.test(line)) continue;
    for (const [, letter, digits] of line.matchAll(/([XYS])(-?[\d.]+)/g)) {
      // After G91 the digits of X and Y are distances: from X10, "G1X0.5" leads to X10.5. S is a
      // plain value in both modes.
      place[letter] = Number(digits) + (isRelative && letter !== 'S' ? place[letter] : 0);
    }
    full.push(`${line.slice(0, 2)} X${place.X.toFixed(3)} Y${place.Y.toFixed(3)} S${place.S}`);
  }
  return full.join('\n');
};

try {
  const photo = makePhoto();
  for (const [name, pixels] of Object.entries({ 'in greys': photo, dithered: dither(photo) })) {
    const raw = { width: SIDE, height: SIDE, channels: 1 };
    await sharp(pixels, { raw }).png().toFile(join(folder, 'a.png'));
    const element = { layer_id: 0, type: 'Bitmap', filename: 'a.png', x: 20, y: 20, cWidth: 100, cHeight: 100 };
    const params = { acceleration: 3000, travelSpeed: 18000, area: { x: 0, y: 0, width: 400, height: 300 } };
    const elements = [{ ...element, dpi: [500], power: 80, speed: 12000 }];
    writeFileSync(join(folder, 'manifest.json'), JSON.stringify({ params, elements }));

    const module = join(dist, 'resources/@qarro/kvx_cpp_module/kvx_cpp_module.js');
    // Each photo gets a new process, so that its peak memory doesn't include the photo before it.
    const worker = fork(join(dist, 'compute/kvq-worker.js'), [module], { serialization: 'advanced' });
    const outputFile = join(folder, 'gcode.txt');
    const payload = { inputDir: folder, outputFile };
    // Begins the worker, which counts for no job.
    await request(worker, { id: '0', method: 'sliceImage', payload: {} }).catch(() => {});
    let start = performance.now();
    const result = await request(worker, { id: '1', method: 'genGCode', payload });
    const seconds = (performance.now() - start) / 1000;
    // Must come before the kill, since the entry in /proc goes with the process.
    const memory = peakMemory(worker.pid);
    worker.kill();
    if (result.code !== 0) throw new Error(result.msg);

    const text = readFileSync(outputFile, 'utf8');
    const lines = text.split('\n');
    start = performance.now();
    const full = writeInFull(lines);
    const fullSeconds = (performance.now() - start) / 1000;
    // Share of the short text in the full one: 0.4 means that it takes 40 % of the characters.
    const part = text.length / full.length;
    const million = (lines.length / 1e6).toFixed(1);
    console.log(`A photo ${name}: ${seconds.toFixed(1)} s, ${memory?.toFixed(0) ?? '?'} MB of memory at most`);
    console.log(`  ${million} million lines, ${(text.length / 1e6).toFixed(0)} MB`);
    console.log(
      `  in full ${(full.length / 1e6).toFixed(0)} MB in ${fullSeconds.toFixed(1)} s; size ${part.toFixed(2)} (at most 0.5)`,
    );
    if (part > 0.5) process.exitCode = 1;
  }
} finally {
  rmSync(folder, { recursive: true, force: true });
}
