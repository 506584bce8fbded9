// A photograph of 50 megapixels, taken upright: from its drop until it lies on the canvas, beside the browser alone
// showing the same file.
import { randomBytes } from 'node:crypto';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { build } from '../scripts/build.mjs';
import { openTestHelpers } from '../scripts/test-helpers.mjs';
import { median } from './helpers/median.mjs';

const [WIDTH, HEIGHT, ROUNDS] = [8192, 6144, 5];
const [MOST, MOST_TIMES] = [3000, 4];

/** Spots of many sizes, as pictures of the world have them; files of plain colours are read much faster. */
async function takePhoto(file) {
  const spots = async (width, height) => {
    const raw = { width, height, channels: 3 };
    const size = { width: WIDTH, height: HEIGHT, fit: 'fill', kernel: 'cubic' };
    return sharp(randomBytes(width * height * 3), { raw })
      .resize(size)
      .png({ compressionLevel: 0 })
      .toBuffer();
  };
  const [large, ...finer] = await Promise.all([8, 64, 512, 4096].map(columns => spots(columns, columns * 0.75)));
  await sharp(large)
    .composite(finer.map(input => ({ input, blend: 'soft-light' })))
    .withMetadata({ orientation: 6, density: 72 })
    .jpeg({ quality: 93 })
    .toFile(file);
}

await build();
const folder = mkdtempSync(join(tmpdir(), 'loomwork-photo-'));
const file = join(folder, 'photo.jpg');
const helpers = await openTestHelpers();
const { App } = await helpers.load('/tests/app.ts');
const { Maker } = await helpers.load('/tests/helpers/maker.ts');
await takePhoto(file);
const app = await App.start();
try {
  const maker = await Maker.begin(app);
  const { project } = maker;
  // The answer to the question that comes with large pictures.
  await project.evaluate(() => localStorage.setItem('FIT_RESIZE', 'true'));
  // The driver would get a copy of all that the page receives.
  await project.client.send('Network.disable');
  const input = await app.page.createCDPSession();
  const own = [];
  const browser = [];
  for (let round = 0; round < ROUNDS; round++) {
    await project.evaluate(() => {
      const { canvas } = globalThis.QCanvasManager;
      const painted = () => new Promise(done => requestAnimationFrame(() => setTimeout(done)));
      globalThis.dropped = new Promise(done => {
        const onDrop = async ({ dataTransfer }) => {
          const start = performance.now();
          const photo = dataTransfer.files[0];
          while (canvas.selected[0]?.type !== 'BITMAP') await painted();
          await painted();
          done({ photo, time: performance.now() - start });
        };
        addEventListener('drop', onDrop, { capture: true, once: true });
      });
    });
    const data = { items: [], files: [file], dragOperationsMask: 1 };
    for (const type of ['dragEnter', 'dragOver', 'drop'])
      await input.send('Input.dispatchDragEvent', { type, x: 700, y: 450, data });
    const times = await project.evaluate(async () => {
      const { photo, time } = await globalThis.dropped;
      await new Promise(done => setTimeout(done, 2000));
      const start = performance.now();
      const image = new Image();
      image.src = URL.createObjectURL(photo);
      image.style = 'position: fixed; inset: 100px auto auto 100px; height: 600px; z-index: 1';
      await image.decode();
      document.body.append(image);
      await new Promise(done => requestAnimationFrame(() => setTimeout(done)));
      const browserTime = performance.now() - start;
      image.remove();
      URL.revokeObjectURL(image.src);
      return { own: time, browser: browserTime };
    });
    own.push(times.own);
    browser.push(times.browser);
    await maker.keys('Delete');
    await new Promise(done => setTimeout(done, 1000));
  }
  const [time, reference] = [median(own), median(browser)];
  const ratio = time / reference;
  console.log(
    `A photo of 50 megapixels lies on the canvas after ${time.toFixed(0)} ms (at most ${MOST} on a quiet machine); the browser alone shows it after ${reference.toFixed(0)} ms; ratio ${ratio.toFixed(2)} (at most ${MOST_TIMES})`,
  );
  if (ratio > MOST_TIMES) process.exitCode = 1;
} finally {
  await app.close();
  await helpers.close();
  rmSync(folder, { recursive: true });
}
