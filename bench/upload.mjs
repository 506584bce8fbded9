// The first upload of a project with 100 pictures of 2 MB, beside sending the same bytes to the same storage plainly.
import { randomBytes } from 'node:crypto';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { openTestHelpers } from '../scripts/test-helpers.mjs';

const [COUNT, WIDTH, HEIGHT, AT_ONCE] = [100, 832, 800, 10];
const [MOST_TIMES, MOST_MEMORY] = [2, 300];

const helpers = await openTestHelpers();
const { App, waitFor } = await helpers.load('/tests/app.ts');
const { Maker } = await helpers.load('/tests/helpers/maker.ts');
const { startServices } = await helpers.load('/simulator/services/index.ts');

const folder = mkdtempSync(join(tmpdir(), 'loomwork-upload-'));
const services = await startServices(join(folder, 'services'));
const { simulator } = services;
process.env.LOOMWORK_SERVICES = join(folder, 'services.json');
writeFileSync(process.env.LOOMWORK_SERVICES, JSON.stringify(simulator.settings));
const { token } = services.accounts.register('ann@example.com', 'secret');

/** Noise, which nothing can compress. Its length is a multiple of three, so that more can follow its text. */
const pixels = randomBytes(WIDTH * HEIGHT * 3);
const png = await sharp(pixels, { raw: { width: WIDTH, height: HEIGHT, channels: 3 } })
  .png()
  .toBuffer();
const picture = Buffer.concat([png, Buffer.alloc((3 - (png.length % 3)) % 3)]);

/** The bytes alone, as many at once as the application sends. */
async function sendPlainly() {
  const reply = await fetch(`${simulator.address}/v1/storage/config?name=kvx-storage`, { headers: { utoken: token } });
  const { stsToken } = (await reply.json()).data;
  const rest = Array.from({ length: COUNT }).keys();
  const work = async () => {
    for (const index of rest)
      await fetch(`${simulator.address}/azure/plain/${index}?${stsToken}`, { method: 'PUT', body: picture });
  };
  const start = performance.now();
  await Promise.all(Array.from({ length: AT_ONCE }, work));
  return performance.now() - start;
}

/** In megabytes. */
const memoryOf = (pid, field) =>
  Number(new RegExp(`${field}:\\s+(\\d+)`).exec(readFileSync(`/proc/${pid}/status`, 'utf8'))[1]) / 1024;

const app = await App.start();
let failed = false;
try {
  const bar = await app.view('common');
  const login = { from: 'qarro-passport-web', platform: 'loomwork', data: { ut: token } };
  await bar.evaluate(data => HxApi.postMessageToMain('COMMON_VIEW:Login', data), login);
  const maker = await Maker.begin(app);
  const { project } = maker;
  await project.evaluate(
    async (picture, count) => {
      for (let index = 0; index < count; index++) {
        // What follows a picture's end belongs to nobody, and makes each a file of its own.
        const base64 = `data:image/png;base64,${picture}${btoa(String(index).padStart(3, '0'))}`;
        const place = { x: (index % 10) * 40, y: Math.floor(index / 10) * 30, width: 36, height: 26 };
        const record = { id: `p${index}`, type: 'BITMAP', base64, scale: { x: 1, y: 1 }, ...place };
        QCanvasManager.canvas.importDisplayJSON([record], { createNewID: false, autoSelected: false });
        await new Promise(resolve => setTimeout(resolve));
      }
    },
    picture.toString('base64'),
    COUNT,
  );
  const plain = await sendPlainly();
  // The pictures lie in the recovery folder a moment after they were drawn.
  const isWritten = () => project.evaluate(() => pinia.state.value.cloudStorageAction.resUploadPendingQueue.size === 0);
  await waitFor(isWritten, 'the recovery copy', 300_000);

  const click = text =>
    waitFor(
      () =>
        project.evaluate(wanted => {
          const button = [...document.querySelectorAll('.n-dialog button')].find(
            ({ textContent }) => textContent.trim() === wanted,
          );
          button?.click();
          return Boolean(button);
        }, text),
      `"${text}"`,
    );
  const before = memoryOf(app.host.pid, 'VmRSS');
  await maker.keys('Control+s');
  await click('Save to My Space');
  await click('Save');
  const start = performance.now();
  const state = () => project.evaluate(() => pinia.state.value.cloudSyncQueue.syncStatus);
  await waitFor(async () => (await state()) === 'sync_success', 'the upload', 600_000);
  const upload = performance.now() - start;

  const memory = memoryOf(app.host.pid, 'VmHWM');
  const megabytes = (COUNT * picture.length) / 1024 ** 2;
  const times = upload / plain;
  console.log(`  ${megabytes.toFixed(0)} MB: ${upload.toFixed(0)} ms, plainly ${plain.toFixed(0)} ms`);
  console.log(`  ${times.toFixed(2)} times as long (limit ${MOST_TIMES})`);
  console.log(`  host: ${memory.toFixed(0)} MB at most (limit ${MOST_MEMORY}), ${before.toFixed(0)} MB before`);
  failed = times > MOST_TIMES || memory > MOST_MEMORY;
} finally {
  await app.close();
  await simulator.close();
  await helpers.close();
  rmSync(folder, { recursive: true, force: true });
}
process.exit(failed ? 1 : 0);
