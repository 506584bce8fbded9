import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { SerialSide, SimulatedMachine } from '../simulator/machine';
import { type App, waitFor } from './app';
import { Maker } from './helpers/maker';

const workshop = new SimulatedMachine({ name: 'Workshop' });
const garage = new SimulatedMachine({ name: 'Garage', snCode: 'MARLO0002' });
const cable = new SerialSide(workshop);
const otherCable = new SerialSide(garage, cable.folder);
let app: App;
let maker: Maker;

beforeAll(async () => {
  await otherCable.plug();
  maker = await Maker.start({ cable });
  ({ app } = maker);
  await maker.connect('Workshop');
  await maker.press('Manage devices');
  await maker.press('Connect device');
  await maker.press('Garage');
  await worksWith('Garage', maker);
}, 180_000);
afterAll(async () => {
  await app?.close();
  await Promise.all([cable.dispose(), otherCable.dispose()]);
  workshop.dispose();
  garage.dispose();
});

const worksWith = (name: string, { project }: Maker) => {
  const read = () => document.querySelector('.machine-header__state')?.textContent;
  return waitFor(async () => (await project.evaluate(read)) === name, `a project for ${name}`, 60_000);
};

it('opens a project with the machine that was used last, and its settings', async () => {
  await app.saveInto(app.dataFolder);
  await maker.draw('M50 50H110V110H50Z');
  await maker.select(true);
  await maker.setParameter('speed', '77');
  await app.page.keyboard.down('Control');
  await app.page.keyboard.press('s');
  await app.page.keyboard.up('Control');
  const file = await waitFor(() => readdirSync(app.dataFolder).find(name => name.endsWith('.kvx')), 'the file');

  const before = new Set(app.projects().map(frame => frame.url()));
  const home = await app.view('home');
  const request = { path: join(app.dataFolder, file), name: 'plate.kvx' };
  await home.evaluate(
    serializedUrl =>
      HxApi.postMessageToMain('COMMON_VIEW:PrepareAddNewTab', { serializedUrl, type: 'local', addNewTab: true }),
    JSON.stringify(request),
  );
  const again = await Maker.of(app, before);
  await worksWith('Garage', again);
  await again.sees('77mm/s');
});

it('begins the next project with the machine that was switched to, and knows its new name everywhere', async () => {
  await maker.show();
  await maker.press('Manage devices');
  await (await maker.project.waitForSelector('.device-card__switch'))!.evaluate(entry =>
    (entry as HTMLElement).click(),
  );
  await worksWith('Workshop', maker);
  const next = await Maker.begin(app);
  await worksWith('Workshop', next);

  await maker.show();
  await maker.press('Device settings');
  // The dialog still moves when its field is there already.
  const field = await maker.project.waitForSelector('.machine-settings__name input:enabled');
  await waitFor(async () => {
    await field!.click({ count: 3 });
    return field!.evaluate(one => one === document.activeElement);
  }, 'the cursor in the name');
  await app.page.keyboard.type('Cellar');
  await app.page.keyboard.press('Enter');
  await worksWith('Cellar', next);
  expect(workshop.facts.name).toBe('Cellar');
});
