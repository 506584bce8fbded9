/*
 * Keeps the cable plugged while the machine behind it falls silent or gets another head. Unlike a
 * pulled cable, this leaves the port in place. Every test starts its own application, because the
 * ports lie in the folder of its own machine, and afterEach closes the application before it
 * disposes of that machine.
 */
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { SerialSide, SimulatedMachine } from '../simulator/machine';
import { waitFor } from './app';
import { Maker } from './helpers/maker';
import { network } from './helpers/own-network';

const PATIENCE = 60_000;

let machine: SimulatedMachine;
let maker: Maker | undefined;

beforeEach(async () => {
  machine = new SimulatedMachine({ speed: 20, name: 'Küche' });
  process.env.LOOMWORK_SERIAL_PORTS = join(machine.folder, 'ports');
  process.env.LOOMWORK_DISCOVERY_ADDRESS = `${network}.1`;
  maker = await Maker.start();
});
afterEach(async () => {
  await maker?.app.close();
  // If the next Maker.start fails, afterEach finds nothing here instead of closing the old
  // application a second time.
  maker = undefined;
  machine.dispose();
});

it('lets go of a machine at a cable that is switched off at work, and finds it when it speaks again', async () => {
  const cable = await new SerialSide(machine).plug();
  try {
    await maker!.connect('Küche');
    await maker!.draw('M50 50H110V110H50Z');
    machine.head.speed = 0.005;
    await maker!.start();
    await waitFor(() => machine.work.isAt('START_PROCESS'), 'the job', PATIENCE);
    machine.faults.silent = true;
    // Until then neither its project nor the application could be closed.
    await maker!.sees('Device disconnected');
    const bar = await maker!.app.view('common');
    // Asks the main process until it no longer reports a running job. Only then does the machine
    // speak again, so the Pause below must come from finding it anew.
    await waitFor(async () => !(await bar.evaluate(() => HxApi.postMessageToMain('COMMON_VIEW:GetJobRuns'))), 'rest');
    machine.faults.silent = false;
    await maker!.press('Pause');
    await waitFor(() => machine.work.isAt('PAUSE_PROCESS'), 'the pause', PATIENCE);
  } finally {
    await cable.dispose();
  }
});

it('begins no job with a head that was changed while its cable stayed, before it has asked', async () => {
  const cable = await new SerialSide(machine).plug();
  try {
    await maker!.connect('Küche');
    await maker!.draw('M50 50H110V110H50Z');
    machine.facts.power = 20;
    await maker!.start();
    await maker!.sees('Different laser power');
    // Nothing may have reached the machine while the question is open.
    expect(machine.job).toBeUndefined();
    await maker!.press('Switch');
    await waitFor(() => maker!.project.evaluate(() => ext?.connected && ext.deviceInfo.power === 20), 'the new head');
    await maker!.start();
    await waitFor(() => machine.work.isAt('START_PROCESS'), 'the job', PATIENCE);
  } finally {
    await cable.dispose();
  }
});
