/*
 * Runs one simulated machine as a program of its own, steered from the terminal. Options choose
 * the model and its facts; then the network side and the serial side are opened around the same
 * machine object, and what the machine says is printed. After that each typed line is tried as a
 * sheet, then as a deed, and at last as a command for the machine. A signal closes both sides
 * before the machine goes.
 */
import { createInterface } from 'node:readline';
import { parseArgs } from 'node:util';
import { type ModelName, NetworkSide, SerialSide, SimulatedMachine } from '.';
import { MACHINE_LIMITS } from '../../src/protocol/machine-commands';
import { noFaults } from './faults';

const { values } = parseArgs({
  options: {
    model: { type: 'string', default: 'Marlo' },
    speed: { type: 'string', default: '1' },
    power: { type: 'string' },
    name: { type: 'string' },
    sn: { type: 'string' },
    address: { type: 'string', default: '127.0.0.2' },
    ports: { type: 'string' },
  },
});
if (!Object.hasOwn(MACHINE_LIMITS, values.model)) {
  console.error(`There are these models: ${Object.keys(MACHINE_LIMITS).join(', ')}.`);
  process.exit(1);
}

/**
 * A speed that is 0 or no number becomes 1. Options that weren't given are left out instead of
 * being passed as undefined.
 */
const machine = new SimulatedMachine({
  model: values.model as ModelName,
  speed: Number(values.speed) || 1,
  ...(values.power && { power: Number(values.power) }),
  ...(values.name && { name: values.name }),
  ...(values.sn && { snCode: values.sn }),
});
const network = await new NetworkSide(machine, values.address).listen();
const serial = new SerialSide(machine, values.ports);
// Without a serial port the machine goes on in the network alone, whereas a failing listen() ends
// the program.
await serial.plug().catch(error => console.warn('It has no serial port:', error.message));
machine.hear(line => console.log(line));

const home = values.address.replace(/\d+$/, '1');
console.log(`${machine.facts.name} answers on ${network.address} and on ${serial.path}.
Start Loomwork with
  LOOMWORK_DISCOVERY_ADDRESS=${home} LOOMWORK_SERIAL_PORTS=${serial.folder}
Type sheet CODE (puts one with that QR code on the bed), ball (puts a curved workpiece there), button, unplug, plug, cut (the network), silent, slow, wrong, half, noise (bad checksums), lose (every 50th ok),
well (no faults), moves, or a command such as M2010.`);

/**
 * Both sides read this same object at each sending, so a deed works at once, and faults add up
 * until "well".
 */
const { faults } = machine;
const deeds: Record<string, () => unknown> = {
  button: () => machine.pressButton(),
  unplug: () => serial.unplug(),
  plug: () => serial.plug(),
  cut: () => network.cutOff(),
  silent: () => (faults.silent = true),
  slow: () => (faults.delay = 800),
  wrong: () => (faults.wrong = true),
  half: () => (faults.cutOff = true),
  noise: () => (faults.badChecksum = true),
  lose: () => (faults.lostOk = 50),
  ball: () => (machine.heightAt = (x, y) => Math.sqrt(Math.max(0, 90 ** 2 - (x - 200) ** 2 - (y - 150) ** 2)) / 3),
  well: () => Object.assign(faults, noFaults),
  moves: () => {
    const { record } = machine.head;
    console.log({
      moves: record.length,
      burns: record.burns().length,
      standingBurns: record.standingBurns().length,
      seconds: record.seconds,
      bounds: record.bounds(),
    });
  },
};
const layDown = (code: string) => {
  machine.sheets = [{ x: 60, y: 50, width: 240, height: 180, picture: 'basswood', ...(code && { code }) }];
};
createInterface({ input: process.stdin }).on('line', async line => {
  // "sheet ABC" gives "ABC", "sheet" alone gives an empty code and so a sheet without one; other
  // lines give undefined and go on.
  const [, code] = /^sheet ?(.*)$/.exec(line) ?? [];
  if (code !== undefined) return layDown(code);
  const deed = Object.hasOwn(deeds, line) ? deeds[line] : undefined;
  if (deed) await deed();
  else if (line) console.log(machine.answer(line) ?? 'There is no such command.');
});

/**
 * unplug() within dispose() removes the port's link; left behind, it would make symlinkSync fail
 * at the next start with the same folder and name.
 */
const end = async () => {
  await Promise.all([network.close(), serial.dispose()]);
  machine.dispose();
  process.exit();
};
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => void end());
