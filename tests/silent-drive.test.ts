import { afterAll, beforeAll, expect, it } from 'vitest';
import { SerialSide, SimulatedMachine } from '../simulator/machine';
import { App, waitFor } from './app';
import { Maker } from './helpers/maker';
import { silentDrive } from './helpers/silent-drive';

/** So slow that the job doesn't end by itself. */
const SLOW = 0.002;
const SOON = 1000;

const machine = new SimulatedMachine({ speed: 200, power: 20, name: 'Workshop' });
const cable = new SerialSide(machine);
const drive = silentDrive();
let app: App;
let maker: Maker;

beforeAll(async () => {
  maker = await Maker.start({ cable });
  ({ app } = maker);
  await maker.connect('Workshop');
  await maker.draw('M50 50H110V110H50Z');
}, 180_000);
afterAll(async () => {
  drive.pull();
  await app?.close();
  await cable.dispose();
  machine.dispose();
});

const state = (wanted: string, limit?: number) =>
  waitFor(() => machine.work.isAt(wanted as never), `the machine at ${wanted}`, limit);

it('stops a machine, and ends, while ten files of the user don’t answer', async () => {
  machine.head.speed = SLOW;
  await maker.start();
  await state('START_PROCESS');
  const home = await app.view('home');
  await home.evaluate(folder => {
    for (let i = 0; i < 10; i++) void HxApi.fs.stat(`${folder}/${i}.kvx`).catch(() => {});
    // The page itself stands still for this one.
    setTimeout(() => HxApi.fileHelper.exists(`${folder}/last.kvx`));
  }, drive.folder);
  await new Promise(done => setTimeout(done, 500));
  await maker.press('Pause');
  await state('PAUSE_PROCESS', SOON);

  const ended = new Promise(done => app.host.once('exit', () => done('ended')));
  app.host.kill('SIGTERM');
  expect(await Promise.race([ended, new Promise(done => setTimeout(done, 20_000))])).toBe('ended');
});
