import { describe, expect, it, vi } from 'vitest';
import { SimulatedMachine } from '../../../simulator/machine';
import { COMMAND, OK } from '@/protocol/machine-commands';
import { inRandomRounds } from '../../../tests/helpers/random';
import { MachineViews } from './machine-views';
import {
  Line,
  lines,
  order,
  orders,
  page,
  pass,
  PATIENCE,
  reopenBy,
  setLines,
  steering,
  steerMachines,
  told,
  workByTwoWays,
} from './testing/steered-lines';

steerMachines();

describe('orders', () => {
  it('steers each job on its own machine, and tells the list of jobs what becomes of it', async () => {
    const [one, other] = lines;
    one.begin('job');
    other.begin('other');
    expect(await order('pause', 'other')).toBe(true);
    expect([one.state, other.state]).toEqual(['START_PROCESS', 'PAUSE_PROCESS']);
    expect(await order('resume', 'other')).toBe(true);
    expect(await order('stop')).toBe(true);
    expect([one.state, other.state]).toEqual(['CANCEL_PROCESS', 'START_PROCESS']);
    expect(await order('stop', 'unknown')).toBe(false);
    steering.lost(other.id);
    expect(told.map(({ id, currentStatus }) => `${id} ${currentStatus}`)).toEqual([
      'job START_PROCESS',
      'other START_PROCESS',
      'other PAUSE_PROCESS',
      'other START_PROCESS',
      'job CANCEL_PROCESS',
      'other DISCONNECT',
    ]);
  });

  it('leaves a machine time to obey before it says a brake again', async () => {
    const [line] = lines;
    line.begin('job');
    await order('pause');
    line.lag = 50;
    await pass(290);
    await Promise.all([order('stop'), pass(200)]);
    expect(line.machine.commands.filter(command => command.startsWith(COMMAND.stop))).toHaveLength(1);
  });

  it('leaves a job alone that the machine’s own button begins anew right after it was cancelled', async () => {
    const [line] = lines;
    line.begin('job');
    await pass(600);
    line.machine.work.progress(0.5, 9);
    await order('stop');
    await pass(200);
    line.begin('job');
    await pass();
    expect(line.state).toBe('START_PROCESS');
  });

  it('keeps a job paused though somebody hits the machine’s own button at the same time', async () => {
    const [line] = lines;
    line.begin('job');
    await pass(600);
    await order('pause');
    await pass(300);
    line.machine.pressButton();
    expect(line.state).toBe('START_PROCESS');
    await pass(1000);
    expect(line.state).toBe('PAUSE_PROCESS');
    // Whoever comes there later lets it go on.
    await pass(1000);
    line.machine.pressButton();
    await pass();
    expect(line.state).toBe('START_PROCESS');
  });

  it('leaves a job alone that somebody else has begun since, though the order is for the machine', async () => {
    const [line] = lines;
    const press = (name: 'pause' | 'resume' | 'stop') =>
      steering.order(page.context, { connectIdentity: line.id, taskId: 'job' }, name);
    line.begin('job');
    line.losesOrder = () => true;
    const late = press('pause');
    await pass(100);
    line.begin('theirs');
    line.losesOrder = () => false;
    await late;
    await pass();
    expect(line.state).toBe('START_PROCESS');
    await press('stop');
    expect(line.state).toBe('START_PROCESS');
    await order('pause', 'theirs');
    await press('resume');
    expect(line.state).toBe('PAUSE_PROCESS');
  });

  it.each(['pause', 'resume'] as const)('lets no late %s hit the job that has begun meanwhile', async name => {
    const [line] = lines;
    line.begin('job');
    if (name === 'resume') await order('pause');
    await pass(600);
    line.lag = 400;
    const late = order(name).catch(() => {});
    await pass(100);
    line.begin('theirs');
    if (name === 'resume') line.machine.work.set('PAUSE_PROCESS');
    const { state } = line;
    await pass();
    expect(line.state).toBe(state);
    await late;
  });

  it.each(['"prints":[null]', '"prints":7,"taskId":{}', '"status":null,"prints":{}'])(
    'brakes a machine whatever another one says of itself: %s',
    async nonsense => {
      const [one, other] = lines;
      one.begin('job');
      other.begin('other');
      const hear = () => steering.hear(other.id, `${COMMAND.status} {"status":"START_PROCESS",${nonsense}}`);
      expect(hear).not.toThrow();
      await order('pause');
      expect(one.state).toBe('PAUSE_PROCESS');
      await order('stop');
      expect(one.state).toBe('CANCEL_PROCESS');
      steering.lost(other.id);
    },
  );

  it('brakes the machine that works, though another one claims its job', async () => {
    const [one, other] = lines;
    one.begin('job');
    const claim = () => steering.hear(other.id, `${COMMAND.status} {"status":"START_PROCESS","taskId":"job"}`);
    await pass(10);
    claim();
    await order('pause');
    expect(one.state).toBe('PAUSE_PROCESS');
    claim();
    await order('stop');
    expect(one.state).toBe('CANCEL_PROCESS');
    await pass();
  });

  it('pauses again at once, though the answer to Continue is lost', async () => {
    const [line] = lines;
    line.begin('job');
    await order('pause');
    line.losesAnswer = () => true;
    const going = expect(order('resume')).rejects.toThrow();
    expect(line.state).toBe('START_PROCESS');
    const pausing = order('pause');
    expect(line.state).toBe('PAUSE_PROCESS');
    line.losesAnswer = () => false;
    await pass();
    await Promise.all([pausing, going]);
  });

  it.each(['start', 'frame'] as const)(
    'keeps to a Stop though a machine at work refuses another page’s %s',
    async name => {
      const [line] = lines;
      await line.store('next.gcode');
      await line.store('frame.gcode');
      line.begin('job');
      const ask = line.ask.bind(line);
      line.ask = (cmd, ...how) => (cmd === orders.stop ? new Promise(() => {}) : ask(cmd, ...how));
      const stopped = order('stop');
      const target = { connectIdentity: line.id, taskId: name === 'start' ? 'next' : undefined };
      await expect(steering.order(page.context, target, name)).rejects.toThrow('refuses');
      line.ask = ask;
      await pass(1000);
      expect([await stopped, line.state]).toEqual([true, 'CANCEL_PROCESS']);
    },
  );
});

describe('a machine that is reached by two ways', () => {
  it('goes on though the brake is still said by another way', async () => {
    const [cable, network] = lines;
    const { machine } = cable;
    const second = new Line(network.id, machine);
    setLines(cable, second);
    second.connect();
    cable.begin('job');
    second.losesAnswer = () => true;
    await order('pause');
    expect(cable.state).toBe('PAUSE_PROCESS');
    await order('resume');
    await pass();
    expect(cable.state).toBe('START_PROCESS');
  });

  it('keeps a job that can be reached by another way, and uses that', async () => {
    const [cable, network] = lines;
    setLines(cable, new Line(network.id, cable.machine));
    lines[1].connect();
    cable.begin('job');
    steering.lost(cable.id);
    expect(told.at(-1)).toMatchObject({ currentStatus: 'START_PROCESS' });
    steering.lost(network.id);
    expect(told.at(-1)).toMatchObject({ currentStatus: 'DISCONNECT' });
  });

  it('brakes by any way, though the one of the page is open and deaf', async () => {
    const cable = await workByTwoWays();
    cable.losesOrder = () => true;
    const press = (name: 'pause' | 'stop') =>
      steering.order(page.context, { connectIdentity: cable.id, taskId: 'job' }, name);
    const pausing = press('pause');
    await pass(100);
    expect(cable.state).toBe('PAUSE_PROCESS');
    const stopping = press('stop');
    await pass(100);
    expect(cable.state).toBe('CANCEL_PROCESS');
    await Promise.all([pausing, stopping]);
  });

  it('lets a job go on though the way that was deaf to its Pause hears again', async () => {
    const cable = await workByTwoWays();
    cable.losesOrder = cable.losesAnswer = () => true;
    await steering.order(page.context, { connectIdentity: cable.id, taskId: 'job' }, 'pause');
    await pass(2 * PATIENCE);
    await order('resume');
    cable.losesOrder = cable.losesAnswer = () => false;
    await pass();
    expect(cable.state).toBe('START_PROCESS');
  });

  it('stops a job by the way that is left, though its page has just lost its own', async () => {
    const cable = await workByTwoWays();
    cable.vanish();
    await steering.order(page.context, { connectIdentity: cable.id, taskId: 'job' }, 'stop');
    expect(cable.state).toBe('CANCEL_PROCESS');
    await pass();
    cable.begin('job');
    await pass();
    expect(cable.state).toBe('START_PROCESS');
  });

  it('tells pages at all ways to a machine what it has said by one of them', () => {
    const [line] = lines;
    const other = new Line('127.0.0.9', line.machine);
    lines.push(other);
    other.connect();
    const told: string[] = [];
    const setToAllProjectViewWebContent = ({ data }: { data?: unknown }) =>
      void told.push((data as { connectIdentity: string }).connectIdentity);
    const views = new MachineViews({ setToAllProjectViewWebContent, getProjectViewById: () => undefined }, steering);
    views.message(line.id, `${COMMAND.status} ${JSON.stringify(line.machine.work.status)}`);
    views.message(line.id, 'M100 Workshop');
    expect(told.toSorted()).toEqual(['127.0.0.9', 'usb', 'usb']);
  });
});

describe('reports', () => {
  it('ends a job in the list whose machine was switched off and on again, which a cable doesn’t notice', async () => {
    const [line] = lines;
    line.begin('job');
    line.losesAnswer = () => true;
    line.machine.work.begin('IDLE', '');
    await pass(20_000);
    expect(told.at(-1)).toMatchObject({ id: 'job', currentStatus: 'START_PROCESS' });
    line.losesAnswer = () => false;
    await pass(10_000);
    expect(told.at(-1)).toMatchObject({ id: 'job', currentStatus: 'CANCEL_PROCESS' });

    const { line: printer } = await printing('first', 'second');
    printer.machine.prints!.clear();
    printer.machine.work.begin('IDLE', '');
    expect(told.at(-1)!.prints).toMatchObject([
      { taskId: 'first', status: 'CANCEL_PROCESS' },
      { taskId: 'second', status: 'CANCEL_PROCESS' },
    ]);
  });

  it.each([
    ['it was switched off', '', 'CANCEL_PROCESS'],
    ['somebody else works there, who may have waited for its end', 'theirs', 'DISCONNECT'],
  ])('says how a job has ended whose machine was away: %s', async (_, taskId, ended) => {
    const [, line] = lines;
    line.begin('job');
    steering.lost(line.id);
    line.machine.work.begin(taskId ? 'START_PROCESS' : 'IDLE', taskId);
    line.connect();
    await pass();
    expect(told.findLast(({ id }) => id === 'job')).toMatchObject({ currentStatus: ended });
  });

  it('takes a machine for lost that was switched off in the middle of its job, which a cable doesn’t notice', async () => {
    const [line] = lines;
    line.begin('job');
    await pass(60_000);
    expect(told.at(-1)).toMatchObject({ id: 'job', currentStatus: 'START_PROCESS' });
    line.losesOrder = line.losesAnswer = () => true;
    reopenBy(() => Promise.reject(new Error('It is silent.')));
    await pass(40_000);
    expect(told.at(-1)).toMatchObject({ id: 'job', currentStatus: 'DISCONNECT' });
    // Its port stays open as long as it is looked for.
    expect(steering.rests(line.id)).toBe(false);
    steering.giveUp(line.id);
    expect(steering.rests(line.id)).toBe(true);
    // Its answers were only lost: as soon as it speaks again, it can be stopped.
    line.losesOrder = line.losesAnswer = () => false;
    steering.hear(line.id, line.machine.answer(COMMAND.version)!);
    await pass(100);
    await order('pause');
    expect(line.state).toBe('PAUSE_PROCESS');
  });

  it('takes an alarm in the middle of a job for no end of that', async () => {
    const [line] = lines;
    line.begin('job');
    line.machine.work.set('error');
    expect(told.at(-1)).toMatchObject({ id: 'job', currentStatus: 'PAUSE_PROCESS' });
    const alarm = `${COMMAND.status} ${JSON.stringify(line.machine.work.status)}`;
    expect(alarm).toContain('error');
    // Pages hear it as the list does.
    expect(steering.hear(line.id, alarm)).toContain('PAUSE_PROCESS');
    expect(steering.rests(line.id)).toBe(false);
    line.machine.work.set('START_PROCESS');
    expect(told.at(-1)).toMatchObject({ id: 'job', currentStatus: 'START_PROCESS' });
    line.machine.work.set('error');
    await order('stop');
    expect(line.state).toBe('IDLE');
    line.machine.work.set('error');
    expect(steering.rests(line.id)).toBe(true);

    // After an emergency stop, somebody has to see to the machine, whatever it is told.
    line.begin('next');
    line.machine.work.set('error');
    const answer = line.machine.answer.bind(line.machine);
    vi.spyOn(line.machine, 'answer').mockImplementation(text =>
      text.startsWith(COMMAND.stop) ? `${COMMAND.stop} ${OK}` : answer(text),
    );
    await order('stop', 'next');
    await pass(1000);
    expect(told.at(-1)).toMatchObject({ id: 'next', currentStatus: 'CANCEL_PROCESS' });
    expect(steering.hear(line.id, `${COMMAND.status} ${JSON.stringify(line.machine.work.status)}`)).toContain('error');
  });

  it('asks what a machine does when it has confirmed an order, but its report of the change got lost', async () => {
    const [one] = lines;
    one.begin('job');
    let heard = 0;
    one.losesAnswer = () => [0, 2].includes(heard++);
    await order('stop');
    expect(told.at(-1)).toMatchObject({ currentStatus: 'START_PROCESS' });
    await pass(1000);
    expect(told.at(-1)).toMatchObject({ currentStatus: 'CANCEL_PROCESS' });
  });
});

/** It works on the first of these prints, and the others wait. */
async function printing(...ids: string[]): Promise<{ line: Line; states: () => string }> {
  const line = new Line('printer', new SimulatedMachine({ model: 'KM410', speed: 0.01 }));
  lines.push(line);
  line.connect({ withdraw: COMMAND.withdraw });
  for (const id of ids) {
    await line.store(`${id}.gcode`);
    line.machine.answer(`${COMMAND.start} "${id}"`);
  }
  return { line, states: () => line.machine.prints!.list.map(({ status }) => status).join() };
}

describe('printers', () => {
  it('ends only the print that is meant, also one that waits, though no answer comes', async () => {
    const { line, states } = await printing('first', 'second', 'third', 'last');
    line.losesAnswer = () => true;
    const stopping = [expect(order('stop', 'first')).rejects.toThrow('doesn’t answer')];
    stopping.push(expect(order('stop', 'third')).rejects.toThrow('doesn’t answer'));
    await pass();
    await Promise.all(stopping);
    expect(states()).toBe('CANCEL_PROCESS,PRINTING,CANCEL_PROCESS,WAIT_PRINT');
    line.losesAnswer = () => false;
    // Whoever cancels on the screens of a print that has just ended means that one, too.
    await steering.order(page.context, { connectIdentity: line.id, taskId: 'first' }, 'stop');
    expect(line.state).toBe('START_PROCESS');
  });

  it('keeps to each order for a printer until that is back', async () => {
    const { line, states } = await printing('first', 'second', 'third', 'last');
    line.losesOrder = line.losesAnswer = () => true;
    const given = [order('stop', 'second'), order('stop', 'third'), order('pause', 'first')].map(one =>
      one.catch(() => {}),
    );
    await pass();
    await Promise.all(given);
    line.losesOrder = line.losesAnswer = () => false;
    await pass(10_000);
    expect(states()).toBe('PAUSED,CANCEL_PROCESS,CANCEL_PROCESS,WAIT_PRINT');
  });

  it('says Pause again for one print only, and still does so when another one is withdrawn', async () => {
    const { line, states } = await printing('first', 'second', 'last');
    line.losesOrder = () => true;
    const pausing = order('pause', 'first');
    await pass(500);
    line.losesOrder = () => false;
    await order('stop', 'last');
    await pass(500);
    await pausing;
    expect(states()).toBe('PAUSED,WAIT_PRINT,CANCEL_PROCESS');

    await order('resume', 'first');
    line.losesOrder = line.losesAnswer = () => true;
    const late = order('pause', 'first');
    line.machine.answer(`${COMMAND.withdraw} "first"`);
    await pass(1500);
    line.losesOrder = line.losesAnswer = () => false;
    await pass();
    await late;
    expect(states()).toBe('CANCEL_PROCESS,PRINTING,CANCEL_PROCESS');
  });

  it('tells the list of jobs what becomes of each print, also of a printer that gets lost between two of them', async () => {
    const { line } = await printing('first', 'second');
    const heard = () => told.at(-1)!.prints!.map(({ taskId, status }) => `${taskId} ${status}`);
    expect(heard()).toEqual(['first PRINTING', 'second WAIT_PRINT']);
    await order('stop', 'first');
    expect(heard()).toEqual(['first CANCEL_PROCESS', 'second WAIT_PRINT']);
    steering.lost(line.id);
    expect(told.at(-1)).toMatchObject({ currentStatus: 'DISCONNECT' });
  });
});

describe('at random', () => {
  it('says it only when the machine obeys, and brakes in the end, whatever gets lost', async () => {
    await inRandomRounds({ rounds: 200 }, async random => {
      const line = new Line(`usb${random.seed}`);
      lines.push(line);
      line.connect();
      line.begin(line.id);
      line.losesOrder = () => random.chance(0.3);
      line.losesAnswer = () => random.chance(0.3);
      const state = { pause: 'PAUSE_PROCESS', resume: 'START_PROCESS' };
      for (let step = 0; step < 10; step++) {
        const name = random.pick(['pause', 'resume'] as const);
        let isObeyed = false;
        order(name, line.id).then(
          () => (isObeyed = true),
          () => {},
        );
        // Some hands are quicker than the machine.
        await pass(random.chance(0.3) ? random.below(500) : PATIENCE);
        if (isObeyed) expect(line.state, `${name} at step ${step}`).toBe(state[name]);
      }
      const stopped = order('stop', line.id);
      await pass(PATIENCE / 2);
      line.losesOrder = line.losesAnswer = () => false;
      await pass(PATIENCE / 2);
      await stopped;
      expect(['CANCEL_PROCESS', 'IDLE']).toContain(line.state);
    });
  });

  it('keeps to the last press, though its ways lag behind each other and get lost', async () => {
    await inRandomRounds({ rounds: 200 }, async random => {
      const first = new Line(`usb${random.seed}`);
      const ways = [first, new Line(`127.1.0.${random.seed}`, first.machine)];
      setLines(...ways);
      for (const way of ways) {
        way.lag = random.pick([1, 20, 500]);
        way.connect();
      }
      first.begin(first.id);
      await pass(2000);
      let last = '';
      for (let step = 0; step < 10; step++) {
        const way = random.pick(ways);
        if (random.chance(0.3)) {
          if (way.isCut) way.comeBack();
          else way.vanish();
        } else {
          last = random.pick(['pause', 'resume']);
          order(last as 'pause', first.id).catch(() => {});
        }
        await pass(random.pick([10, 100, 600, 2000]));
      }
      for (const way of ways.filter(({ isCut }) => isCut)) way.comeBack();
      await pass(5000);
      if (last === 'pause') expect(first.state).toBe('PAUSE_PROCESS');
      first.machine.work.end('IDLE');
      await pass(1000);
    });
  });
});
