/*
 * Runs the app against a simulated machine on a serial cable and works its page as a user does, by
 * visible text. Machine, cable and app live for the whole file, and the app starts only once its
 * environment points at that cable. The helpers look into the page repeatedly until what they seek
 * is there, so no step relies on a fixed delay.
 */
import type { Frame } from 'puppeteer-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { SerialSide, SimulatedMachine } from '../simulator/machine';
import { App, waitFor } from './app';

const machine = new SimulatedMachine({ speed: 20, name: 'Küche' });
const cable = new SerialSide(machine);
let app: App;
let project: Frame;

beforeAll(async () => {
  process.env.LOOMWORK_SERIAL_PORTS = cable.folder;
  // Derives a loopback address from the process id, so that runs side by side rarely share one:
  // 12345 gives 127.95.48.1.
  process.env.LOOMWORK_DISCOVERY_ADDRESS = `127.${process.pid % 250}.${(process.pid >> 8) % 250}.1`;
  app = await App.start();
  project = await app.openProject();
});
afterAll(async () => {
  await app?.close();
  await cable.dispose();
  machine.dispose();
});

const click = (label: string) =>
  waitFor(
    () =>
      project.evaluate(text => {
        const found = [...document.querySelectorAll<HTMLElement>('button, [role=button]')].find(
          one => one.checkVisibility() && one.innerText.includes(text),
        );
        // Finding and clicking happen in one evaluation, so the page can't change in between;
        // false makes waitFor look again.
        found?.click();
        return found !== undefined;
      }, label),
    `the button "${label}"`,
    60_000,
  );
const shows = (selector: string, text: string) =>
  waitFor(
    () =>
      project.evaluate(
        (place, part) => document.querySelector<HTMLElement>(place)?.innerText.includes(part) ?? false,
        selector,
        text,
      ),
    `"${text}" in ${selector}`,
    60_000,
  );

/** The dot beside the machine's name. */
const hasState = (state: string) =>
  waitFor(
    () => project.evaluate(name => document.querySelector(`#deviceConnect .dot-status.${name}`) !== null, state),
    `a machine that ${state}`,
    60_000,
  );

it('lists a machine when it is plugged in, connects it with one click, and brings it back by itself', async () => {
  await click('Connect');
  await shows('body', 'Connect device');
  await cable.plug();
  await click('Küche');
  await shows('#deviceConnect', 'Küche');
  await hasState('is-connected');
  // A machine doesn't come back by itself while someone chooses one.
  await waitFor(() => project.evaluate(() => !document.querySelector('.machine-row')), 'the end of the dialog');

  await cable.unplug();
  // Without seeing the loss first, the state left from the first connection could satisfy the last
  // check at once.
  await hasState('is-notConnected');
  await cable.plug();
  await hasState('is-connected');
  expect(cable.isOpen).toBe(true);
});
