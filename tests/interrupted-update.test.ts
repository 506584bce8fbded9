/*
 * Updates the firmware of a simulated machine on a simulated cable, and interrupts it in two ways:
 * by closing the window and by pulling the cable. The first project starts the update, a second
 * one finds it interrupted and finishes it, and both must be connected again at the end.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { SerialSide, SimulatedMachine } from '../simulator/machine';
import { type App, waitFor } from './app';
import { Maker } from './helpers/maker';

const PATIENCE = 60_000;
const machine = new SimulatedMachine({ name: 'Workshop' });
const cable = new SerialSide(machine);
let app: App;
let maker: Maker;

beforeAll(async () => {
  maker = await Maker.start({ cable });
  ({ app } = maker);
  await maker.connect('Workshop');
}, 180_000);
// The app goes first, while the cable and the machine it talks to still exist.
afterAll(async () => {
  await app?.close();
  await cable.dispose();
  machine.dispose();
});

async function update(by: Maker, size: number): Promise<void> {
  const image = Buffer.alloc(size, 7);
  // The version is written at byte 2048, so size must be well above that. The machine reports it
  // afterwards with a V in front.
  image.write('QARRO\0\0\0\x0040.51.021\0', 2048, 'latin1');
  const file = join(app.dataFolder, 'new.bin');
  writeFileSync(file, image);
  const field = await by.project.waitForSelector('.firmware input[type=file]');
  await field!.uploadFile(file);
  // Waits for the button to be enabled, which it is only once the file has been accepted.
  await by.click('#firmware-install:enabled');
}

it('stays open while a machine gets new firmware, and brings back one that was unplugged meanwhile', async () => {
  await maker.press('Device settings');
  await maker.click('#machine-firmware:enabled');
  // So large that it is still being written when everything else is done.
  await update(maker, 2_000_000);
  await waitFor(() => cable.boot.isSilent, 'the boot loader', PATIENCE);

  const bar = await app.view('common');
  // Lets the page object to being closed, so that the question can appear.
  await app.page.close({ runBeforeUnload: true });
  await maker.sees('A device is getting new firmware', bar);
  await maker.press('Confirm', bar);

  await cable.unplug();
  await maker.sees('The firmware couldn’t be updated');
  await cable.plug();
  const next = await Maker.begin(app);
  await next.sees('The last update was interrupted');
  await app.look('interrupted update');
  // A small image this time, as this update should run to its end.
  await update(next, 5000);
  await next.sees('The device has restarted with its new firmware');
  expect(machine.facts.version).toBe('V40.51.021');
  const isConnected = () => (globalThis as any).pinia._s.get('connector').ext.connected as boolean;
  // The project that began the update must get the machine back too, not only the one that
  // finished it.
  for (const { project } of [next, maker])
    await waitFor(() => project.evaluate(isConnected), 'the machine’s return', PATIENCE);
});
