import { copyFileSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Frame } from 'puppeteer-core';
import sharp from 'sharp';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { SerialSide, SimulatedMachine } from '../simulator/machine';
import { App, waitFor } from './app';
import { canMount, LyingDrive } from './helpers/lying-drive';
import { Maker } from './helpers/maker';
import { timeToPause } from './helpers/time-to-pause';

/** So slow that the job doesn't end by itself. */
const SLOW = 0.002;
/** How soon a machine hears an order, also while tests keep the processors busy. */
const SOON = 1000;
const PHOTOS = Number(process.env.PHOTOS ?? 8);

const machine = new SimulatedMachine({ speed: 200, power: 20, name: 'Workshop' });
const cable = new SerialSide(machine);
const folder = mkdtempSync(join(tmpdir(), 'loomwork-photos-'));
let drive: LyingDrive;
let app: App;
let home: Frame;
let maker: Maker;

const pause = (time: number) => new Promise(done => setTimeout(done, time));
describe.runIf(canMount)('While a laser burns', () => {
  beforeAll(async () => {
    drive = await LyingDrive.plugIn();
    maker = await Maker.start({ cable });
    ({ app } = maker);
    home = await app.view('home');
    await maker.connect('Workshop');
    await maker.draw('M50 50H110V110H50Z');
    machine.head.speed = SLOW;
    await maker.start();
    await waitFor(() => machine.work.isAt('START_PROCESS'), 'the job');
  }, 180_000);
  afterAll(async () => {
    await drive.pull();
    await app?.close();
    await cable.dispose();
    machine.dispose();
    rmSync(folder, { recursive: true });
  });

  it('stops it soon though photos are read', { timeout: 240_000 }, async () => {
    const photo = join(folder, '0.jpg');
    const noise = { type: 'gaussian', mean: 128, sigma: 30 } as const;
    const grain = sharp({ create: { width: 4000, height: 3000, channels: 3, background: '#888', noise } });
    await sharp(await grain.png({ compressionLevel: 0 }).toBuffer())
      .resize(8000, 6000)
      .jpeg()
      .toFile(photo);
    const photos = Array.from({ length: PHOTOS }, (_, i) => join(folder, `${i}.jpg`));
    for (const copy of photos.slice(1)) copyFileSync(photo, copy);
    await home.evaluate(paths => {
      const read = paths.map(path => HxApi.imageOptimize(path, { maxArea: 16e6, maxSideLength: 16384 }));
      const done = Promise.all(read).then(all => all.map(({ image }) => image.length));
      void done.then(sizes => Object.assign(globalThis, { sizes }));
    }, photos);
    const times: number[] = [];
    const sizes = () => home.evaluate(() => (globalThis as unknown as { sizes?: number[] }).sizes);
    while (!(await sizes())) times.push(await timeToPause(maker, machine));
    expect(await sizes()).toHaveLength(PHOTOS);
    expect(times.sort((a, b) => a - b)[times.length >> 1]).toBeLessThan(SOON);
  });

  it(
    'stops it soon though a recent project sleeps, which opens when its drive wakes up',
    { timeout: 180_000 },
    async () => {
      await drive.put({ 'plan.kvx': '' });
      await maker.project.evaluate(path => {
        kvxStores.project.updatePath(path);
        return kvxStores.project.projectSave();
      }, `${drive.folder}/plan.kvx`);
      await waitFor(async () => (await drive.files()).get('plan.kvx')?.length, 'the saved project');
      const bar = await app.view('common');
      await maker.click('#home', bar);
      await drive.feel('silent');
      await maker.click('.recent-card', home);
      await maker.sees('does not answer yet', home);
      await app.look('silent-drive');
      await maker.show();
      expect(await timeToPause(maker, machine)).toBeLessThan(SOON);
      await maker.click('#home', bar);
      await drive.feel('well');
      const isInFront = () => bar.evaluate(tab => document.getElementById(tab)?.ariaSelected === 'true', maker.id);
      await waitFor(isInFront, 'the project');
      const isTold = () => home.evaluate(() => document.body.innerText.includes('does not answer yet'));
      await waitFor(async () => !(await isTold()), 'the end of the message');
    },
  );

  it('ends while files of the user don’t answer', { timeout: 60_000 }, async () => {
    await drive.feel('silent');
    await home.evaluate(path => {
      for (let i = 0; i < 200; i++) void HxApi.fs.stat(`${path}/${i}.kvx`).catch(() => {});
      // The page itself stands still for this one.
      setTimeout(() => HxApi.fileHelper.exists(`${path}/last.kvx`));
    }, drive.folder);
    await pause(500);
    const start = Date.now();
    app.host.kill('SIGTERM');
    await app.exited();
    // Pages may write what isn't kept yet, and the one that stands still is waited for.
    expect(Date.now() - start).toBeLessThan(20_000);
  });
});
