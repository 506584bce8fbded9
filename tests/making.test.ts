import { createHash } from 'node:crypto';
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Frame } from 'puppeteer-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { NetworkSide, SerialSide, SimulatedMachine } from '../simulator/machine';
import { App, waitFor } from './app';
import { network } from './helpers/own-network';

const laser = new SimulatedMachine({ speed: 200, name: 'Bench laser' });
const laserCable = new SerialSide(laser);
const laserNetwork = new NetworkSide(laser, `${network}.2`);
const cutter = new SimulatedMachine({ model: 'KM610', speed: 200, name: 'Plate cutter' });
const cutterCable = new SerialSide(cutter, laserCable.folder);
let app: App;
let project: Frame;

beforeAll(async () => {
  laser.wifiAddress = laserNetwork.address;
  await laserNetwork.listen();
  await laserCable.plug();
  process.env.LOOMWORK_DISCOVERY_ADDRESS = `${network}.1`;
  process.env.LOOMWORK_SERIAL_PORTS = laserCable.folder;
  app = await App.start();
  await app.launched();
  const bar = await app.view('common');
  await bar.evaluate(() => HxApi.postMessageToMain('COMMON_VIEW:PrepareAddNewTab', {}));
  project = await waitFor(() => app.projects().at(-1), 'the project');
  await project.waitForSelector('.no-machine__connect', { timeout: 30_000 });
  await project.waitForFunction(() => globalThis.kvxStores?.editor?.canvas, { timeout: 30_000 });
});
afterAll(async () => {
  await app?.close();
  await Promise.all([laserNetwork.close(), laserCable.dispose(), cutterCable.dispose()]);
  laser.dispose();
  cutter.dispose();
});

/** Cards with messages may lie over the machine's buttons for a while. */
const click = async (selector: string) => {
  const control = await project.waitForSelector(selector);
  await control!.evaluate(one => (one as HTMLElement).click());
};

/** Clicks the button if it can be used now. */
const tryPress = (label: string, within = 'body') =>
  project.evaluate(
    (text, place) => {
      const buttons = document.querySelectorAll<HTMLButtonElement>(`${place} button`);
      const button = [...buttons].find(one => one.innerText.trim() === text && !one.disabled && one.checkVisibility());
      button?.click();
      return Boolean(button);
    },
    label,
    within,
  );
const press = (label: string, within?: string) =>
  waitFor(() => tryPress(label, within), `the button "${label}"`, 30_000);

/** Takes the way from the drawing to the finished piece. */
async function finishJob(): Promise<void> {
  await press('Process');
  // The button also shows for a moment before the new path is computed.
  const isDone = async () => (await tryPress('OK')) || (await tryPress('Start processing'), false);
  await waitFor(isDone, 'the end of the job', 40_000);
}

const pressRow = async (name: string) => {
  const has = (text: string) =>
    project.evaluate(wanted => {
      const row = [...document.querySelectorAll<HTMLElement>('.machine-row')].find(one =>
        one.innerText.includes(wanted),
      );
      row?.click();
      return Boolean(row);
    }, text);
  await waitFor(() => has(name), `the machine "${name}"`);
};

const fill = (selector: string, text: string) =>
  project.$eval(
    selector,
    (field, value) => {
      Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!.call(field, value);
      field.dispatchEvent(new Event('input', { bubbles: true }));
      field.dispatchEvent(new Event('change', { bubbles: true }));
    },
    text,
  );

const becomes = (id: string, connectIdentity: string) =>
  waitFor(
    () =>
      project.evaluate(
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
  const canvas = await project.waitForSelector('#editorContainer canvas');
  const { x, y } = (await canvas!.boundingBox())!;
  const { mouse, keyboard } = app.page;
  // A dialog keeps the keys until it has left.
  await waitFor(async () => !(await project.$('.n-modal-mask')), 'the end of the dialog');
  await keyboard.press('r');
  await mouse.move(x + 200, y + 160);
  await mouse.down();
  await mouse.move(x + 330, y + 260, { steps: 5 });
  await mouse.up();
  const drawn = await project.waitForFunction(() => {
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
  const folder = join(app.dataFolder, 'kvx');
  const files = readdirSync(folder, { recursive: true, withFileTypes: true }).filter(entry => entry.isFile());
  return files.map(({ parentPath, name }) => md5Of(readFileSync(join(parentPath, name))));
};
const md5Of = (bytes: Buffer) => createHash('md5').update(bytes).digest('hex');

it('leads from a drawing to a finished piece over the cable', async () => {
  await click('.no-machine__connect');
  await pressRow('Bench laser');
  await becomes('Marlo', laserCable.path);
  // The window is introduced first, then the machine offers its guide.
  const bar = await app.view('common');
  const goOn = () => document.querySelector<HTMLElement>('.driver-popover-next-btn')?.click();
  await waitFor(
    async () => (await tryPress('Later')) || (await bar.evaluate(goOn), false),
    'the machine’s guide',
    60_000,
  );
  const drawn = await drawRectangle();
  await finishJob();
  const worked = laser.head.record.bounds()!;
  for (const [side, place] of Object.entries(drawn)) expect(worked[side as 'left'], side).toBeCloseTo(place, 1);
  expect(computedJobs()).toContain(laser.job!.md5);
});

it('shows what holds for the whole job when it is asked for', async () => {
  const isShown = () => project.evaluate(() => document.body.innerText.includes('Processing settings'));
  expect(await isShown()).toBe(false);
  await click('#processSet');
  await waitFor(isShown, 'the processing settings');
  await app.page.keyboard.press('Escape');
  await waitFor(async () => !(await isShown()), 'their end');
});

it('gives the machine another name and brings it into a Wi-Fi network', async () => {
  await click('#btn-device-setting');
  await project.waitForSelector('.machine-settings__name input');
  await fill('.machine-settings__name input', 'Corner laser');
  await press('Save', '.machine-settings');
  await waitFor(() => laser.facts.name === 'Corner laser', 'the new name');
  await click('#machine-wifi');
  await project.waitForSelector('#wifi-config input[type=password]');
  await fill('#wifi-config input[type=password]', 'sawdust42');
  await press('Next', '#wifi-config');
  await press('Switch to Wi-Fi', '#wifi-config');
  await becomes('Marlo', laserNetwork.address);
  expect(laser.network).toBe('Workshop');
});

it('works over the network as well', async () => {
  const before = laser.head.record.length;
  const { path } = laser.job!;
  await finishJob();
  expect(laser.head.record.length).toBeGreaterThan(before);
  expect(laser.job!.path).not.toBe(path);
  expect(computedJobs()).toContain(laser.job!.md5);
});

it('changes to another model and back', async () => {
  await cutterCable.plug();
  await click('#deviceSwitch');
  await press('Connect device', '#manage-devices');
  await pressRow('Plate cutter');
  await press('Switch');
  await becomes('KM610', cutterCable.path);

  await click('#deviceSwitch');
  await click('.device-card__switch');
  await press('Switch');
  await becomes('Marlo', laserNetwork.address);

  await click('#deviceSwitch');
  await click('.device-card__switch');
  await press('Switch');
  await becomes('KM610', cutterCable.path);
});

it('comes back by itself after it was unplugged', async () => {
  await cutterCable.unplug();
  await project.waitForFunction(() => !ext.connected);
  await cutterCable.plug();
  await becomes('KM610', cutterCable.path);
});

it('gets new firmware', async () => {
  const image = Buffer.alloc(3000, 7);
  image.write('QARRO\0\0\0\x0040.70.021\0', 2048, 'latin1');
  const file = join(app.dataFolder, 'new.bin');
  writeFileSync(file, image);
  await click('#btn-device-setting');
  await click('#machine-firmware');
  const field = await project.waitForSelector('.firmware input[type=file]');
  await field!.uploadFile(file);
  await press('Update', '.firmware');
  await waitFor(() => cutter.facts.version === 'V40.70.021', 'the new version', 60_000);
  await becomes('KM610', cutterCable.path);
});
