/*
 * Takes a simulated machine away from a running application by a pulled cable, by silence, by a
 * new address or by a crash, and checks that it is found again or can still be stopped. One
 * application serves the tests, while beforeEach gives each of them a fresh machine and a fresh
 * project. The tests plug or listen first, connect through the project, cause the loss, and then
 * wait on what the page shows or on what the simulated machine itself is doing. Sides are closed
 * in finally blocks, before afterEach disposes of the machine.
 */
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, beforeEach, expect, it } from 'vitest';
import { NetworkSide, SerialSide, SimulatedMachine } from '../simulator/machine';
import { COMMAND } from '../src/protocol/machine-commands';
import { TASK_LIST_FILE } from '../src/protocol/tasks';
import { App, waitFor } from './app';
import { Maker } from './helpers/maker';
import { network } from './helpers/own-network';

const PATIENCE = 60_000;

let app: App;
/** For the application, and for the ports at which cables show. */
const folder = mkdtempSync(join(tmpdir(), 'loomwork-losing-'));
/**
 * The application gets this folder through its environment and each SerialSide as an argument; a
 * cable plugged anywhere else would not show.
 */
const ports = join(folder, 'ports');
let count = 0;
let machine: SimulatedMachine;
/** In a project of its own. */
let maker: Maker;

/**
 * The name raises the count before snCode reads it, so both carry the same number: Room 1 goes
 * with MARLO1. With the properties swapped they would be one apart.
 */
const createMachine = () => new SimulatedMachine({ speed: 20, name: `Room ${++count}`, snCode: `MARLO${count}` });
/**
 * Ten addresses for each machine, so that no test meets one that an earlier test used: while count
 * is 3, address(2) ends in .32 and address(3) in .33. Call it after createMachine, which moves the
 * count.
 */
const address = (last: number) => `${network}.${10 * count + last}`;

beforeAll(async () => {
  // Both variables are set before Maker.start, because the application is started once and later
  // tests rely on the same values.
  process.env.LOOMWORK_SERIAL_PORTS = ports;
  process.env.LOOMWORK_DISCOVERY_ADDRESS = `${network}.1`;
  const first = createMachine();
  const cable = await new SerialSide(first, ports).plug();
  // Fills two variables at once: maker gets the whole result and app its field. The outer
  // parentheses keep the brace from being read as a block.
  ({ app } = maker = await Maker.start({ dataFolder: join(folder, 'data') }));
  await maker.connect(first.facts.name);
  await cable.dispose();
  first.dispose();
}, 3 * PATIENCE);
afterAll(async () => {
  await app.close();
  rmSync(folder, { recursive: true });
});

beforeEach(async () => {
  // Before the first test this closes the project that beforeAll left open, later the one of the
  // previous test. The application itself stays.
  await maker.close();
  machine = createMachine();
  maker = await Maker.begin(app);
});
afterEach(() => machine.dispose());

/**
 * The default is evaluated at each call, so it means the machine of the current test and not the
 * one that existed when this was defined.
 */
const connect = ({ connectIdentity, type }: { connectIdentity: string; type: string }, to = machine) =>
  maker.workWith({ name: to.facts.name, connectIdentity, type, extId: to.model });
const byCable = ({ path }: SerialSide) => ({ connectIdentity: path, type: 'SERIAL' });
const byNetwork = (side: NetworkSide) => ({ connectIdentity: side.address, type: 'WIFI' });

const isChoosing = () => maker.project.evaluate(() => document.querySelector('.machine-row') !== null);

/** The dot beside the machine's name. */
const hasState = (state: string) =>
  waitFor(
    () => maker.project.evaluate(name => document.querySelector(`#deviceConnect .dot-status.${name}`) !== null, state),
    `a machine that ${state}`,
    PATIENCE,
  );

/** It rests a second after a Stop, and at once when it hears another one. */
const hasStopped = () => waitFor(() => machine.work.isAt('CANCEL_PROCESS', 'IDLE'), 'the end of the job', PATIENCE);

/** By hand: it would stay in the list. */
async function endJob(): Promise<void> {
  machine.answer(COMMAND.stop);
  await hasStopped();
}

/** A machine doesn't come back by itself while someone chooses one. */
const isConnected = async () => {
  await hasState('is-connected');
  await waitFor(async () => !(await isChoosing()), 'the end of the dialog');
};

it('lists a machine when it is plugged in, and brings it back when its cable was pulled', async () => {
  const cable = new SerialSide(machine, ports);
  try {
    // The dialog is open before the cable is plugged in, so the machine has to appear in a list
    // that is already on the screen.
    await maker.click('#deviceSwitch');
    await maker.press('Connect device');
    await cable.plug();
    await maker.press(machine.facts.name);
    await isConnected();
    await cable.unplug();
    // Waiting for the loss first matters: a dot that still showed the old connection would let the
    // next isConnected pass at once.
    await hasState('is-notConnected');
    await cable.plug();
    await isConnected();
    expect(cable.isOpen).toBe(true);
  } finally {
    await cable.dispose();
  }
});

it('brings back a machine that was plugged in behind a dialog', async () => {
  const cable = await new SerialSide(machine, ports).plug();
  try {
    await connect(byCable(cable));
    await cable.unplug();
    await hasState('is-notConnected');
    await maker.click('#deviceSwitch');
    await maker.sees('Manage devices');
    await cable.plug();
    // For the news of it, which finds the dialog open.
    await new Promise(done => setTimeout(done, 2000));
    await maker.closeDialogs();
    await isConnected();
  } finally {
    await cable.dispose();
  }
});

it('goes on over the Wi-Fi that the machine has joined, once its cable is pulled', async () => {
  const side = await new NetworkSide(machine, address(2)).listen();
  const cable = await new SerialSide(machine, ports).plug();
  try {
    await connect(byCable(cable));
    await maker.click('#btn-device-setting');
    await maker.click('#machine-wifi');
    await maker.fill('#wifi-config input[type=password]', machine.password);
    await maker.press('Next');
    await maker.press('Complete');
    await cable.unplug();
    // Runs in the page, where nothing of this module exists. The address therefore comes in as an
    // argument, which hides the helper of the same name.
    const isThere = (address: string) => ext?.connected && ext.deviceInfo.connectIdentity === address;
    await waitFor(() => maker.project.evaluate(isThere, side.address), 'the machine in its network', PATIENCE);
  } finally {
    await Promise.all([side.close(), cable.dispose()]);
  }
});

it('notices that a machine in the network has fallen silent, and brings it back', async () => {
  const side = await new NetworkSide(machine, address(2)).listen();
  try {
    await connect(byNetwork(side));
    // The side goes on listening and nothing is closed, so the loss can be told only from answers
    // that fail to come.
    machine.faults.silent = true;
    await hasState('is-notConnected');
    machine.faults.silent = false;
    await isConnected();
  } finally {
    await side.close();
  }
});

it('finds a machine at the address that the router gives it in the middle of a job, and stops no other one', async () => {
  // The twin has the same name and differs in its serial number, so a search that went by name or
  // by address could end at the wrong machine.
  const twin = new SimulatedMachine({ speed: 20, name: machine.facts.name, snCode: 'MARLOTWIN' });
  const [first, second] = [address(2), address(3)];
  let sides = [new NetworkSide(machine, first), new NetworkSide(twin, second)];
  try {
    await sides[0].listen();
    await connect(byNetwork(sides[0]));
    await sides[1].listen();
    await maker.draw('M50 50H110V110H50Z');
    // Slow enough that the job is still running after both addresses have changed hands.
    machine.head.speed = 0.005;
    await maker.start();
    await waitFor(() => machine.work.isAt('START_PROCESS'), 'the job', PATIENCE);
    await maker.sees('Pause');
    // Both sides close before either address is used again. Then the twin listens where the
    // machine was, and the machine where the twin was. The variable is replaced too, so that the
    // finally block closes the new sides.
    await Promise.all(sides.map(side => side.close()));
    sides = await Promise.all([new NetworkSide(twin, first).listen(), new NetworkSide(machine, second).listen()]);
    await maker.sees('Device disconnected');
    await waitFor(() => maker.pressIfThere('Pause'), 'the brakes of the job', PATIENCE);
    await waitFor(() => machine.work.isAt('PAUSE_PROCESS'), 'the pause', PATIENCE);
    // The twin now sits at the address the job was started from, so a pause sent to the old
    // address would be among its commands.
    expect(twin.commands.filter(command => command.startsWith(COMMAND.pause))).toEqual([]);
    await endJob();
  } finally {
    await Promise.all(sides.map(side => side.close()));
    twin.dispose();
  }
});

it('lets the list stop a machine that was lost in the middle of a job, while its project works with another one', async () => {
  const garage = new SimulatedMachine({ name: 'Garage', snCode: 'MARLOGARAGE' });
  const cable = await new SerialSide(machine, ports).plug();
  const otherCable = await new SerialSide(garage, ports).plug();
  try {
    const bar = await app.view('common');
    const state = (wanted: 'START_PROCESS' | 'PAUSE_PROCESS') =>
      waitFor(() => machine.work.isAt(wanted), `the machine at ${wanted}`, PATIENCE);
    await connect(byCable(cable));
    await maker.draw('M50 50H110V110H50Z');
    machine.head.speed = 0.005;
    await maker.start();
    await state('START_PROCESS');
    // Its report has arrived as well: without one, nobody knows that there is a job to look for.
    await maker.sees('Pause');
    await cable.unplug();
    await maker.sees('Device disconnected');
    await maker.press('OK');
    // From here on the project belongs to the other machine. Whatever stops the first one has to
    // come from the list in the common view.
    await connect(byCable(otherCable), garage);
    await cable.plug();
    await maker.click('#taskListButton', bar);
    await maker.press('Pause', bar);
    await state('PAUSE_PROCESS');
    await maker.press('Cancel task', bar);
    await maker.sees('Are you sure you want to cancel it?', bar);
    // The same label a second time: the first press brings up the question, this one confirms it.
    await maker.press('Cancel task', bar);
    await hasStopped();
    // The list is part of the application that the tests share, so it is closed again for the next
    // one.
    await maker.click('#taskListButton', bar);
  } finally {
    await Promise.all([cable.dispose(), otherCable.dispose()]);
    garage.dispose();
  }
});

it('begins no job with a head that was changed while its cable stayed, before it has asked', async () => {
  const cable = await new SerialSide(machine, ports).plug();
  try {
    await connect(byCable(cable));
    await maker.draw('M50 50H110V110H50Z');
    machine.facts.power = 20;
    await maker.start();
    await maker.sees('Different laser power');
    expect(machine.job).toBeUndefined();
    await maker.press('Switch');
    // Starting again before the page knows the new power could bring back the same question.
    await waitFor(() => maker.project.evaluate(() => ext?.connected && ext.deviceInfo.power === 20), 'the new head');
    await maker.start();
    await waitFor(() => machine.work.isAt('START_PROCESS'), 'the job', PATIENCE);
    await endJob();
  } finally {
    await cable.dispose();
  }
});

it('lets the list stop a machine in the network after a crash, before its project is open again', async () => {
  const side = await new NetworkSide(machine, address(2)).listen();
  // Kept before app is replaced: the restarted application must read the folder in which the
  // killed one left its notes.
  const { dataFolder } = app;
  try {
    await connect(byNetwork(side));
    await maker.draw('M50 50H110V110H50Z');
    machine.head.speed = 0.005;
    await maker.start();
    await waitFor(() => machine.work.isAt('START_PROCESS'), 'the job', PATIENCE);
    const isNoted = (file: string) => {
      const path = join(dataFolder, 'kvx', file);
      return existsSync(path) && readFileSync(path, 'utf8').includes(machine.work.status.taskId);
    };
    // SIGKILL leaves no time to write anything, so both files must name the task before the kill.
    // A file that doesn't exist yet counts as not noted.
    await waitFor(() => [TASK_LIST_FILE, 'machinesAtWork.json'].every(isNoted), 'notes of the job');
    app.host.kill('SIGKILL');
    await app.exited();
    app = await App.start({ dataFolder });
    // No project is open after the restart, so this maker works on the common view, and the
    // presses below go there.
    maker = new Maker(app, await app.view('common'));
    await app.launched();
    // What was left unsaved is offered first, also over the list, unless the machine was found before that.
    const pressCancel = async () => {
      await maker.pressIfThere('Discard');
      // Tried again and again by waitFor, so it clicks only while the list is closed; a plain
      // click would close it at every second try.
      await maker.clickIfThere('#taskListButton[aria-expanded="false"]');
      return maker.pressIfThere('Cancel task');
    };
    await waitFor(pressCancel, 'the button in the list of jobs', PATIENCE);
    await maker.sees('Are you sure you want to cancel it?');
    await maker.press('Cancel task');
    await hasStopped();
  } finally {
    await side.close();
  }
});
