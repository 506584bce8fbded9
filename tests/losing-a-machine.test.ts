import { join } from 'node:path';
import type { Frame } from 'puppeteer-core';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { NetworkSide, SerialSide, SimulatedMachine } from '../simulator/machine';
import { App, waitFor } from './app';
import { network } from './helpers/own-network';

const PATIENCE = 60_000;

let machine: SimulatedMachine;
let app: App;
let project: Frame;

beforeEach(async () => {
  machine = new SimulatedMachine({ speed: 20, name: 'Küche' });
  process.env.LOOMWORK_SERIAL_PORTS = join(machine.folder, 'ports');
  process.env.LOOMWORK_DISCOVERY_ADDRESS = `${network}.1`;
  app = await App.start();
  project = await app.openProject();
});
afterEach(async () => {
  await app?.close();
  machine.dispose();
});

const click = (text: string) =>
  waitFor(
    () =>
      project.evaluate(label => {
        const all = [...document.querySelectorAll<HTMLElement>('button, [role=tab]')];
        const found = all.find(one => one.checkVisibility() && one.innerText.includes(label));
        found?.click();
        return found !== undefined;
      }, text),
    `the button "${text}"`,
    PATIENCE,
  );
const isChoosing = () => project.evaluate(() => document.querySelector('.machine-row') !== null);

/** The dot beside the machine's name. */
const hasState = (state: string) =>
  waitFor(
    () => project.evaluate(name => document.querySelector(`#deviceConnect .dot-status.${name}`) !== null, state),
    `a machine that ${state}`,
    PATIENCE,
  );

/** A machine doesn't come back by itself while someone chooses one. */
const isConnected = async () => {
  await hasState('is-connected');
  await waitFor(async () => !(await isChoosing()), 'the end of the dialog');
};

it('lists a machine when it is plugged in, and brings it back when its cable was pulled', async () => {
  const cable = new SerialSide(machine);
  try {
    await click('Connect');
    await waitFor(() => project.evaluate(() => document.body.innerText.includes('Connect device')), 'the dialog');
    await cable.plug();
    await click('Küche');
    await isConnected();
    await cable.unplug();
    await hasState('is-notConnected');
    await cable.plug();
    await isConnected();
    expect(cable.isOpen).toBe(true);
  } finally {
    await cable.dispose();
  }
});

it('notices that a machine in the network has fallen silent, and brings it back', async () => {
  const side = await new NetworkSide(machine, `${network}.2`).listen();
  try {
    await click('Connect');
    await click('Wi-Fi');
    await click('Küche');
    await isConnected();
    machine.faults.silent = true;
    await hasState('is-notConnected');
    machine.faults.silent = false;
    await isConnected();
  } finally {
    await side.close();
  }
});
