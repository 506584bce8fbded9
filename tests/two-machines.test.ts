/*
 * Runs one application with two simulated machines whose cables share a folder, and checks which
 * machine a project opens with. The setup connects Workshop and then Garage, so the first test
 * expects Garage; the second switches back to Workshop and renames it, so their order matters.
 * worksWith waits until a project's header shows the wanted name.
 */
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
  // Maker.start gets the first cable only, so this one is plugged in by hand, before the
  // application starts.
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
  await maker.keys('Control+s');
  // find gives undefined until the file is there, which keeps waitFor going.
  const file = await waitFor(() => readdirSync(app.dataFolder).find(name => name.endsWith('.kvx')), 'the file');

  const again = await Maker.open(app, join(app.dataFolder, file));
  await worksWith('Garage', again);
  // The 77 was set before saving, so seeing it here shows that it came back from the file.
  await again.sees('77mm/s');
});

it('begins the next project with the machine that was switched to, and knows its new name everywhere', async () => {
  await maker.show();
  await maker.press('Manage devices');
  await maker.click('.device-card__switch');
  await worksWith('Workshop', maker);
  const next = await Maker.begin(app);
  await worksWith('Workshop', next);
  // While it connects, it hears no new name.
  await waitFor(() => next.project.evaluate(() => ext?.connected), 'the machine in the new project');

  await maker.show();
  await maker.press('Device settings');
  await maker.fill('.machine-settings__name input:enabled', 'Cellar');
  await maker.keys('Enter');
  await worksWith('Cellar', next);
  // The new name must have reached the machine itself, not just the header.
  expect(workshop.facts.name).toBe('Cellar');
});
