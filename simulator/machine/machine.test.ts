import { Readable } from 'node:stream';
import { afterEach, describe, expect, it, vi } from 'vitest';
import { COMMAND, FRAME_FILE } from '../../src/protocol/machine-commands';
import { SimulatedMachine } from '.';

let machine: SimulatedMachine;
afterEach(() => machine.dispose());

const start = async (speed: number, gcode: string) => {
  machine = new SimulatedMachine({ speed });
  await machine.store(
    'a.gcode',
    (async function* () {
      yield Buffer.from(gcode);
    })(),
  );
  expect(machine.answer(`${COMMAND.start} "a"`)).toBe(`${COMMAND.start} ok`);
};
const finish = () => vi.waitFor(() => expect(machine.work.status.status).toBe('FINISH_PROCESS'), 5000);

it('gives no command a name that begins another', () => {
  machine = new SimulatedMachine();
  const names = Object.values(COMMAND);
  expect(names.filter(name => names.some(other => other !== name && other.startsWith(name)))).toEqual([]);
});

describe('a job', () => {
  it('takes the time that speed and acceleration need', async () => {
    // 60 mm at 100 mm/s with 3000 mm/s²: a thirtieth of a second for each ramp.
    await start(Infinity, 'G1X60F6000S500\nG0S0\n');
    await finish();
    expect(machine.head.record.seconds).toBeCloseTo(0.6 + 1 / 30, 5);
  });

  it('begins only with the file that it holds', async () => {
    await start(Infinity, 'G1X10F6000S500\n');
    await finish();
    expect(machine.answer(`${COMMAND.start} "b"`)).toBe(`${COMMAND.start} error other file`);
    expect(machine.work.status.taskId).toBe('a');
  });

  it('isn’t shown with the way round another one, which somebody has sent since', async () => {
    machine = new SimulatedMachine();
    const send = (gcode: string) => machine.store(FRAME_FILE, Readable.from([Buffer.from(gcode)]));
    const [own, theirs] = [await send('G0X10\n'), await send('G0X90\n')];
    const frame = ({ md5 }: { md5: string }) => machine.answer(`${COMMAND.frame} "${md5}"`);
    expect([frame(own), frame(theirs)]).toEqual([`${COMMAND.frame} error other file`, `${COMMAND.frame} ok`]);
  });

  it('is remembered while the machine shows the way round the next one', async () => {
    await start(Infinity, 'G1X10F6000S500\n');
    await finish();
    await machine.store(FRAME_FILE, Readable.from([Buffer.from('G0X10\n')]));
    for (let time = 0; time < 2; time++) machine.answer(COMMAND.frame);
    machine.answer(COMMAND.stop);
    expect(machine.work.status).toMatchObject({ taskId: 'frame', lastJob: 'a' });
  });

  it('keeps its speed over many short lines, and slows down at corners', async () => {
    const line = Array.from({ length: 600 }, (_, at) => `G1X${(at + 1) / 10}F6000S500`).join('\n');
    await start(Infinity, line);
    await finish();
    expect(machine.head.record.seconds).toBeCloseTo(0.6 + 1 / 30, 3);
    const straight = machine.head.record.seconds;
    await start(Infinity, line.replace('G1X30F', 'G1X30Y1F'));
    await finish();
    expect(machine.head.record.seconds).toBeGreaterThan(straight + 0.02);
  });

  it('goes faster at once, also in the middle of a line', async () => {
    await start(0.001, 'G1X60F6000S500\n');
    machine.head.speed = 100;
    await finish();
    expect(machine.head.record.seconds).toBeCloseTo(0.6 + 1 / 30, 5);
  });

  it('remembers where the beam was on, also while the head stood', async () => {
    await start(Infinity, 'M3\nG0X10Y10\nG1X20S300F6000\nG4P0.5\nG2X30Y20I0J10\nM5\nG1X0\n');
    await finish();
    const { record } = machine.head;
    expect(record.standingBurns()).toEqual([expect.objectContaining({ x: 20, y: 10, power: 300, seconds: 0.5 })]);
    expect(record.bounds()).toMatchObject({ left: 10, top: 10 });
    expect(record.burnsAt(15, 10)).toHaveLength(1);
    expect(record.burnsAt(15, 20)).toEqual([]);
  });

  it('stands still in a pause and after a stop, with the beam off', async () => {
    await start(1, 'G1X400Z40F6000S500\n');
    const { head } = machine;
    setTimeout(() => machine.answer(COMMAND.pause), 300);
    setTimeout(() => machine.answer(COMMAND.stop), 800);
    await vi.waitFor(() => expect(machine.work.status.status).toBe('CANCEL_PROCESS'), 3000);
    await vi.waitFor(() => expect(head.record.length).toBe(1));
    expect(head.x).toBeGreaterThan(10);
    expect(head.x).toBeLessThan(70);
    expect(head.z).toBeCloseTo(head.x / 10);
    expect(head.planner.standingPower).toBe(0);
  });

  it('begins at once after another one that was stopped in the middle of a long line', async () => {
    await start(0.001, 'G1X400F6000S500\n');
    await vi.waitFor(() => expect(machine.head.behind.seconds).toBeGreaterThan(0));
    machine.answer(COMMAND.stop);
    machine.head.speed = Infinity;
    machine.answer(COMMAND.start);
    await finish();
  });
});
