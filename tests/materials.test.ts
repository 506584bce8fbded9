/*
 * Follows one project through the ways of giving it a material: by hand from the library, by the
 * code or the look of a sheet under the simulated machine's camera, and from the maker's framed
 * site. The tests run in order and lean on each other, since the drawing, the processing mode, the
 * sheets on the machine and the recognition setting carry over from one to the next. The last test
 * closes the application and starts it again on the same data folder.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { NetworkSide, SerialSide, SimulatedMachine } from '../simulator/machine';
import { startServices } from '../simulator/services';
import { App, waitFor } from './app';
import { Maker } from './helpers/maker';
import { network } from './helpers/own-network';

const folder = mkdtempSync(join(tmpdir(), 'loomwork-materials-'));
const machine = new SimulatedMachine({ speed: 200, power: 20, name: 'Workshop' });
const cable = new SerialSide(machine);
const side = new NetworkSide(machine, `${network}.2`);
/** Known to the service alone, and only for a flat bed. */
const FLAT_ONLY = 3001;

let services: Awaited<ReturnType<typeof startServices>>;
let app: App;
let maker: Maker;

/**
 * Runs again in the last test, so it replaces both maker and app; helpers such as shown() read
 * these variables when called and so follow the new run. The unchanged data folder is what lets
 * the user's list outlive the restart.
 */
const start = async () => {
  maker = await Maker.start({
    cable,
    dataFolder: join(folder, 'data'),
    services: services.simulator.settings,
  });
  ({ app } = maker);
};

beforeAll(async () => {
  services = await startServices(join(folder, 'services'));
  services.accounts.register('ann@example.com', 'secret');
  const { records } = services.materials;
  const cork = records.get(1010)!;
  // Keeping just the LASER_PLANE rows makes a material that doesn't fit the roller, so applying it
  // there has to change the mode as well.
  const machineParas = cork.machineParas!.filter(row => row.processingMode?.code === 'LASER_PLANE');
  records.set(FLAT_ONLY, { ...cork, id: FLAT_ONLY, xcode: 'CORKTILE', name: { en: 'Cork tile' }, machineParas });
  // Its camera speaks through the network, whatever carries the commands.
  await side.listen();
  // Read after listen() has resolved and set before the application starts and connects.
  machine.address = side.address;
  await start();
  await maker.connect('Workshop');
  await maker.draw('M50 50H110V110H50Z');
}, 180_000);
afterAll(async () => {
  await app?.close();
  await Promise.all([side.close(), cable.dispose()]);
  machine.dispose();
  await services?.simulator.close();
  rmSync(folder, { recursive: true, force: true });
});

/**
 * Gives undefined while the button is missing, so that shows() goes on waiting instead of failing.
 */
const shown = () =>
  maker.project.evaluate(() => document.querySelector<HTMLElement>('#btn-material')?.innerText.trim());
const shows = (name: string) => waitFor(async () => (await shown()) === name, `the material ${name}`, 60_000);

it('is chosen by its picture, recommends its speed, and is taken back in one step', async () => {
  await maker.select(true);
  // The value for the unknown material. Both later checks compare with it, so the test needs no
  // fixed number for the recommended speed.
  const before = await waitFor(() => maker.parameter('speed'), 'the speed');
  await maker.press('Material: Unknown material');
  await maker.sees('Basswood 3 mm');
  await app.look('library');
  await maker.press('Walnut 3 mm');
  // What is marked counts, also while a search shows others.
  await maker.fill('.material-library__search input', 'cork');
  await maker.sees('Popular (1)');
  await maker.press('Confirm');
  await maker.dismiss();
  await shows('Walnut 3 mm');
  await waitFor(async () => (await maker.parameter('speed')) !== before, 'the recommended speed');
  // One Undo has to bring back the name and the speed. Were they two steps, one of the two waits
  // below would run out.
  await maker.press('Undo');
  await shows('Unknown material');
  await waitFor(async () => (await maker.parameter('speed')) === before, 'the speed as it was');
});

it('is recognised by the code on its sheet, applied with its mode, and taken back', async () => {
  await maker.press('Laser flatbed');
  // Starts from the roller on purpose: the cork tile is for a flat bed alone, so "Laser flatbed"
  // can appear again only through applying it.
  await maker.click('[data-mode=LASER_CYLINDER_ROLLER]');
  // The code equals the xcode of the record added in beforeAll. The sheet reaches from 60 to 300
  // in x and from 50 to 230 in y.
  machine.sheets = [{ x: 60, y: 50, width: 240, height: 180, picture: 'cork', code: 'CORKTILE' }];
  await maker.press('Refresh background');
  await maker.sees('Materials identified');
  await app.look('recognised');
  await maker.press('Apply');
  await shows('Cork tile');
  await maker.sees('Laser flatbed');
  await app.look('applied');
  // The warning of fire, and the guide to codes.
  await maker.dismiss();
  // Applied by hand, the change is taken back in two steps: the material is checked after the
  // first, the mode after the second.
  await maker.press('Undo');
  await shows('Unknown material');
  await maker.press('Undo');
  await maker.sees('Roller');
});

it('is applied at once if the user wants that, and the message takes all of it back', async () => {
  const bar = await app.view('common');
  await bar.evaluate(() =>
    HxApi.postMessageToMain('COMMON_VIEW:SetAutoApplyRecognition', { autoApplyRecognition: true }, 60_000),
  );
  // The sheet with the code still lies there from the test before, and the mode is the roller
  // again. Nothing in these tests switches the setting off afterwards.
  await maker.press('Refresh background');
  await shows('Cork tile');
  // One click on the message's link returns material and mode together, where the test above
  // pressed Undo twice.
  await maker.click('.text-and-link button');
  await maker.dismiss();
  await shows('Unknown material');
  await maker.sees('Roller');
});

it('is recommended by its look when no code names it', async () => {
  // The same rectangle without a code, so that only the picture is left to go by.
  machine.sheets = [{ x: 60, y: 50, width: 240, height: 180, picture: 'walnut' }];
  await maker.press('Refresh background');
  // Undefined until a card carries the mark, which keeps the wait below going while the library is
  // already open.
  const seen = () =>
    maker.project.evaluate(
      () => (document.querySelector('.material-card__mark.is-seen')?.closest('button') as HTMLElement)?.innerText,
    );
  await maker.press('Material: Unknown material');
  expect(await waitFor(seen, 'a material like that', 60_000)).toContain('Walnut');
  await app.look('seen');
  await maker.press('Cancel');
});

it('comes from the maker’s site, also a material of one’s own', async () => {
  const page = (path: string) =>
    waitFor(() => app.page.frames().find(frame => frame.url().includes(path)), `the page ${path}`);
  await maker.press('Material: Unknown material');
  await maker.press('More Qarro materials');
  await maker.click('[data-id="2001"]', await page('/search'));
  await maker.sees('Material added');

  await maker.press('Material: Unknown material');
  await maker.sees('Basswood 5 mm');
  await maker.press('Add');
  // Fills the fields by their name attribute and submits. As page() waits for a frame with the
  // given path, the second call can follow the first directly: it goes on once signing in has led
  // to the form.
  const send = async (path: string, fields: Record<string, string>) => {
    const site = await page(path);
    for (const [name, text] of Object.entries(fields)) await maker.fill(`[name=${name}]`, text, site);
    await maker.click('.main', site);
  };
  await send('/passport/', { email: 'ann@example.com', password: 'secret' });
  await send('/add-material', { name: 'My birch' });
  // The form's frame has to be gone before the drawing's own buttons are pressed again.
  await waitFor(() => !app.page.frames().some(frame => frame.url().includes('/add-material')), 'the drawing');
  await maker.press('Material: Unknown material');
  await maker.sees('My birch');
  await maker.press('Cancel');
});

it('stays in the list after a restart: added from the service, hidden by the user', async () => {
  await maker.press('Material: Unknown material');
  await maker.press('Recommended');
  await maker.press('Go to edit materials');
  await maker.press('Birch plywood 6 mm');
  await app.look('adding');
  await maker.press('Save and return');
  await maker.sees('Added successfully');
  await maker.press('Popular');
  await maker.press('Go to edit materials');
  await maker.press('Felt 3 mm');
  await app.look('editing');
  await maker.press('Save and return');
  await app.close();
  await start();
  await maker.press('Discard', await app.view('common'));
  const has = (name: string) => maker.project.evaluate(text => document.body.innerText.includes(text), name);
  await maker.press('Material: Unknown material');
  await maker.sees('Birch plywood 6 mm');
  // Checked after the birch plywood has appeared. On a list that is still empty, the absence of
  // the felt would prove nothing.
  expect(await has('Felt 3 mm')).toBe(false);
}, 180_000);
