/*
 * Follows a user from a first drawing to new firmware, with a laser that has both a cable and a
 * network side and a cutter on a second cable. The tests run in order and build on each other: the
 * drawing is made once and processed again over Wi-Fi, and the cutter connected by the model
 * change is the one unplugged and updated later. Pages are driven through maker, while results are
 * read from the simulated machines themselves.
 */
import { createHash } from 'node:crypto';
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { NetworkSide, SerialSide, SimulatedMachine } from '../simulator/machine';
import { type App, waitFor } from './app';
import { Maker } from './helpers/maker';
import { network } from './helpers/own-network';

const laser = new SimulatedMachine({ speed: 200, name: 'Bench laser' });
const laserCable = new SerialSide(laser);
const laserNetwork = new NetworkSide(laser, `${network}.2`);
const cutter = new SimulatedMachine({ model: 'KM610', speed: 200, name: 'Plate cutter' });
/**
 * Shares the laser's folder of ports, so the application sees both cables. It is plugged in only
 * when the change of model needs it.
 */
const cutterCable = new SerialSide(cutter, laserCable.folder);
let app: App;
let maker: Maker;

beforeAll(async () => {
  laser.wifiAddress = laserNetwork.address;
  await laserNetwork.listen();
  process.env.LOOMWORK_DISCOVERY_ADDRESS = `${network}.1`;
  maker = await Maker.start({ cable: laserCable });
  ({ app } = maker);
});
afterAll(async () => {
  await app?.close();
  await Promise.all([laserNetwork.close(), laserCable.dispose(), cutterCable.dispose()]);
  laser.dispose();
  cutter.dispose();
});

/** Takes the way from the drawing to the finished piece. */
async function finishJob(): Promise<void> {
  await maker.start();
  await maker.press('OK');
}

/**
 * Compares the model and the way to it, because the laser keeps its model when it goes from cable
 * to network. The model alone would pass before the change had happened.
 */
const becomes = (id: string, connectIdentity: string) =>
  waitFor(
    () =>
      maker.project.evaluate(
        (model, way) => {
          return ext?.id === model && ext.connected && ext.deviceInfo.connectIdentity === way;
        },
        id,
        connectIdentity,
      ),
    `${id} at ${connectIdentity}`,
    30_000,
  );

/** With the mouse, as a user would. Gives its place in millimetres. */
async function drawRectangle() {
  await maker.keys('r');
  await maker.mouse.drag([300, 220], [430, 320]);
  // Repeats until the canvas has an element, and takes the first one. The drawing must be empty
  // beforehand, or an older shape would be measured.
  const drawn = await maker.project.waitForFunction(() => {
    const [element] = QCanvasManager.canvas.exportCanvasJSON();
    return element && { x: element.x, y: element.y, width: element.width, height: element.height };
  });
  const {
    x: left,
    y: top,
    width,
    height,
  } = (await drawn.jsonValue()) as Record<'x' | 'y' | 'width' | 'height', number>;
  return { left, top, right: left + width, bottom: top + height };
}

/** Sums of all that the project has computed. */
const computedJobs = () => {
  // Goes through the subfolders as well and sums every file, so a test can ask whether the bytes
  // that reached the machine are among them without knowing the file's name.
  const folder = join(app.dataFolder, 'kvx');
  const files = readdirSync(folder, { recursive: true, withFileTypes: true }).filter(entry => entry.isFile());
  return files.map(({ parentPath, name }) => md5Of(readFileSync(join(parentPath, name))));
};
const md5Of = (bytes: Buffer) => createHash('md5').update(bytes).digest('hex');

it('leads from a drawing to a finished piece over the cable', async () => {
  await maker.connect('Bench laser');
  await becomes('Marlo', laserCable.path);
  const drawn = await drawRectangle();
  await finishJob();
  const worked = laser.head.record.bounds()!;
  // One digit means a difference below 0.05 mm: for a side at 20, 20.04 passes and 20.06 does not.
  for (const [side, place] of Object.entries(drawn)) expect(worked[side as 'left'], side).toBeCloseTo(place, 1);
  expect(computedJobs()).toContain(laser.job!.md5);
});

it('asks nothing of the editor over a job’s screens, where its brakes are', async () => {
  const asks = () => maker.project.evaluate(() => document.body.innerText.includes('too large to be displayed'));
  await maker.press('Process');
  await maker.sees('Start processing');
  await maker.project.evaluate(() => void kvxStores.editor.updateFitSizeVisible(true));
  // An absence can't be waited for, so the question gets half a second in which it could wrongly
  // appear.
  await new Promise(done => setTimeout(done, 500));
  expect(await asks()).toBe(false);
  await maker.press('Back');
  // The question was held back, not dropped: it comes once the editor is in view again.
  await waitFor(asks, 'the question');
  await maker.press('Yes, scale it to fit on canvas');
  await waitFor(async () => !(await asks()), 'its end');
});

it('shows what holds for the whole job when it is asked for', async () => {
  const isShown = () => maker.project.evaluate(() => document.body.innerText.includes('Processing settings'));
  expect(await isShown()).toBe(false);
  await maker.click('#processSet');
  await waitFor(isShown, 'the processing settings');
  await maker.keys('Escape');
  await waitFor(async () => !(await isShown()), 'their end');
});

it('gives the machine another name and brings it into a Wi-Fi network', async () => {
  await maker.click('#btn-device-setting');
  await maker.fill('.machine-settings__name input', 'Corner laser');
  // Whatever it tells of itself meanwhile: the typed name stays.
  await maker.project.evaluate(() => (ext.deviceInfo = {}));
  await maker.press('Save');
  await waitFor(() => laser.facts.name === 'Corner laser', 'the new name');
  await maker.click('#machine-wifi');
  await maker.fill('#wifi-config input[type=password]', 'sawdust42');
  await maker.press('Next');
  await maker.press('Switch to Wi-Fi');
  await becomes('Marlo', laserNetwork.address);
  expect(laser.network).toBe('Workshop');
});

it('works over the network as well', async () => {
  // The laser still holds the record and the job of the first piece. A longer record and another
  // path show that a new job arrived, even though the drawing is the same.
  const before = laser.head.record.length;
  const { path } = laser.job!;
  await finishJob();
  expect(laser.head.record.length).toBeGreaterThan(before);
  expect(laser.job!.path).not.toBe(path);
  expect(computedJobs()).toContain(laser.job!.md5);
});

it('changes to another model and back', async () => {
  await cutterCable.plug();
  await maker.click('#deviceSwitch');
  await maker.press('Connect device');
  await maker.press('Plate cutter');
  await maker.press('Switch');
  await becomes('KM610', cutterCable.path);

  await maker.click('#deviceSwitch');
  await maker.click('.device-card__switch');
  await maker.press('Switch');
  await becomes('Marlo', laserNetwork.address);

  // A third change, so that the cutter is connected for the tests that follow.
  await maker.click('#deviceSwitch');
  await maker.click('.device-card__switch');
  await maker.press('Switch');
  await becomes('KM610', cutterCable.path);
});

it('comes back by itself after it was unplugged', async () => {
  await cutterCable.unplug();
  // Without this wait, becomes could pass on the old connection before its loss was noticed.
  await maker.project.waitForFunction(() => !ext.connected);
  await cutterCable.plug();
  await becomes('KM610', cutterCable.path);
});

it('gets new firmware', async () => {
  const image = Buffer.alloc(3000, 7);
  // The escape \x00 takes exactly two digits, so 40.70.021 after it is plain text. A short \0
  // before the 4 would be an octal escape, which modules don't allow. The marker starts at byte
  // 2048 and the version nine bytes later, at 2057.
  image.write('QARRO\0\0\0\x0040.70.021\0', 2048, 'latin1');
  const file = join(app.dataFolder, 'new.bin');
  writeFileSync(file, image);
  await maker.click('#btn-device-setting');
  await maker.click('#machine-firmware');
  const field = await maker.project.waitForSelector('.firmware input[type=file]');
  await field!.uploadFile(file);
  await maker.press('Update');
  await waitFor(() => cutter.facts.version === 'V40.70.021', 'the new version', 60_000);
  // The new version alone isn't enough: the machine must also be connected again at its cable
  // afterwards.
  await becomes('KM610', cutterCable.path);
});
