import { describe, expect, it } from 'vitest';
import { SimulatedMachine } from '../../../simulator/machine';
import { HeardViews } from './testing/heard-views';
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
} from './testing/steered-lines';

steerMachines();

describe('a machine that was away', () => {
  it('brakes as soon as a lost connection is back, unless somebody lets it go on meanwhile', async () => {
    const [line] = lines;
    line.begin('job');
    const loseWhilePausing = async () => {
      line.isCut = true;
      const pausing = order('pause');
      steering.lost(line.id);
      await pass(1000);
      expect(line.state).toBe('START_PROCESS');
      line.comeBack();
      return { pausing };
    };
    const { pausing } = await loseWhilePausing();
    await pass(500);
    expect(line.state).toBe('PAUSE_PROCESS');
    await pausing;

    await order('resume');
    const later = await loseWhilePausing();
    line.losesAnswer = () => true;
    const going = steering.order(page.context, { connectIdentity: line.id }, 'resume');
    await Promise.all([later.pausing, pass(), expect(going).rejects.toThrow('doesn’t answer')]);
    expect(line.state).toBe('START_PROCESS');
  });

  it.each([
    ['its page', { connectIdentity: 'usb', taskId: 'job' }],
    ['the list', { taskId: 'job' }],
  ])('stops a job for %s whose machine is only away for a moment, and lights no beam there', async (_, target) => {
    const [line] = lines;
    line.begin('job');
    line.vanish();
    expect(await steering.order(page.context, target, 'resume')).toBe(false);
    const stopping = steering.order(page.context, target, 'stop');
    await pass(1500);
    expect(line.state).toBe('START_PROCESS');
    line.comeBack();
    await pass(500);
    expect(line.state).toBe('CANCEL_PROCESS');
    expect(await stopping).toBe(true);
  });

  it.each([
    ['runs on', 'START_PROCESS', undefined, 'CANCEL_PROCESS'],
    ['is held', 'PAUSE_PROCESS', undefined, 'CANCEL_PROCESS'],
    ['is let go on by hand', 'PAUSE_PROCESS', (line: Line) => line.machine.pressButton(), 'START_PROCESS'],
    ['has given way to another one', 'START_PROCESS', (line: Line) => line.begin('next'), 'START_PROCESS'],
  ])('keeps to a Stop until the machine is back, for a job that %s', async (_, before, meanwhile, after) => {
    const [line] = lines;
    line.begin('job');
    if (before === 'PAUSE_PROCESS') await order('pause');
    line.vanish();
    const stopping = expect(order('stop')).rejects.toThrow('doesn’t answer');
    await pass(60_000);
    await stopping;
    meanwhile?.(line);
    expect(line.state).toBe(meanwhile ? after : before);
    line.comeBack();
    await pass(500);
    expect(line.state).toBe(after);
  });

  it('brakes though the machine is back only just before the order is given up', async () => {
    const [line] = lines;
    line.begin('job');
    line.vanish();
    const stopping = order('stop').catch(() => {});
    await pass(PATIENCE - 100);
    line.comeBack();
    await pass();
    await stopping;
    expect(line.state).toBe('IDLE');
  });

  it('pauses a job once its machine is back', async () => {
    const [line] = lines;
    line.begin('job');
    line.vanish();
    const pausing = expect(order('pause')).rejects.toThrow('doesn’t answer');
    await pass(60_000);
    await pausing;
    expect(line.state).toBe('START_PROCESS');
    line.comeBack();
    await pass(500);
    expect(line.state).toBe('PAUSE_PROCESS');
  });

  it('lets a job go on once its machine is back, for whoever has paused it there and thought better of it', async () => {
    const [line] = lines;
    line.begin('job');
    line.vanish();
    const pausing = expect(order('pause')).rejects.toThrow('doesn’t answer');
    await pass();
    await pausing;
    expect(await order('resume')).toBe(false);
    line.comeBack();
    await pass();
    expect(line.state).toBe('START_PROCESS');
  });

  it.each([
    ['until the machine is back at another port', undefined, 'CANCEL_PROCESS'],
    ['no longer than until it is back without the job', (line: Line) => line.machine.work.end('IDLE'), 'START_PROCESS'],
  ])('keeps to a Stop %s', async (_, meanwhile, after) => {
    const [line] = lines;
    line.begin('job');
    line.vanish();
    const stopping = expect(order('stop')).rejects.toThrow('doesn’t answer');
    await pass(60_000);
    await stopping;
    expect(line.state).toBe('START_PROCESS');
    meanwhile?.(line);
    const back = new Line('usb2', line.machine);
    lines.push(back);
    back.connect();
    await pass(500);
    if (meanwhile) {
      // Its own button begins the same file once more.
      back.begin('job');
      await pass(500);
    }
    expect(line.state).toBe(after);
  });

  it('brings a machine back that was lost in the middle of a job, though no page looks for it', async () => {
    const [line] = lines;
    line.begin('job');
    const lose = async () => {
      line.vanish();
      await pass(60_000);
      expect(told.at(-1)).toMatchObject({ id: 'job', currentStatus: 'DISCONNECT' });
    };
    await lose();
    line.isCut = false;
    await pass(5000);
    // It is lost again before anything was heard.
    await lose();
    line.mend();
    await pass(5000);
    expect(told.at(-1)).toMatchObject({ id: 'job', currentStatus: 'START_PROCESS' });
    await order('pause');
    expect(line.state).toBe('PAUSE_PROCESS');
    // Somebody disconnects it.
    line.vanish();
    steering.giveUp(line.id);
    line.mend();
    await pass(60_000);
    expect(told.at(-1)).toMatchObject({ currentStatus: 'DISCONNECT' });
  });

  it.each([
    ['says something', 'start'],
    ['says nothing', ''],
  ])('leaves alone what has been plugged in where a machine was, and %s', async (_, greeting) => {
    const [line] = lines;
    line.begin('job');
    line.vanish();
    let openings = 0;
    reopenBy(async id => {
      openings++;
      if (greeting) steering.hear(id, greeting);
      await new Promise(done => setTimeout(done, 4000));
      steering.lost(id);
      return false;
    });
    await pass(20 * 60_000);
    expect(openings).toBe(3);
  });

  it('keeps a Stop for the machine that was lost, though another one gets its address', async () => {
    const [address, next] = ['127.0.0.5', '127.0.0.6'];
    const [own, theirs] = ['MARLO1', 'MARLO2'].map(snCode => new SimulatedMachine({ speed: 0.01, snCode }));
    const handedOver = { ...orders, machine: 'Marlo:MARLO1' };
    const line = new Line(address, own);
    setLines(line);
    steering.entrust(address, handedOver);
    line.begin('job');
    await pass(1000);
    line.vanish();
    const stopping = expect(order('stop')).rejects.toThrow('doesn’t answer');
    await pass();
    await stopping;

    setLines(new Line(address, theirs), new Line(next, own));
    lines[0].begin('theirs');
    await pass(20_000);
    steering.entrust(address, { ...orders, machine: 'Marlo:MARLO2' });
    steering.entrust(next, handedOver);
    await pass();
    expect(lines.map(({ state }) => state)).toEqual(['START_PROCESS', 'IDLE']);
  });

  it.each([
    ['by the same way', 'usb'],
    ['by another way', 'usb2'],
  ])('leaves alone what its button begins anew after it was switched off, when it is back %s', async (_, way) => {
    const handedOver = { ...orders, machine: 'Marlo:1' };
    const [line] = lines;
    const { machine } = line;
    steering.entrust(line.id, handedOver);
    line.begin('job');
    await pass(1000);
    machine.work.progress(0.5, 90);
    line.vanish();
    const stopping = expect(order('stop')).rejects.toThrow('doesn’t answer');
    await pass();
    await stopping;
    machine.work.begin('IDLE', '');
    const back = way === line.id ? line : new Line(way, machine);
    if (back !== line) {
      lines.push(back);
      steering.entrust(back.id, handedOver);
      await pass(500);
    }
    machine.work.begin('START_PROCESS', 'job');
    back.mend();
    steering.entrust(back.id, handedOver);
    await pass(10_000);
    expect(line.state).toBe('START_PROCESS');
  });

  it.each([2000, 2600, 2750, 2900, 3100])('pauses a job whose machine is back after %d ms', async away => {
    const [line] = lines;
    line.begin('job');
    await pass(1000);
    line.vanish();
    const pausing = order('pause').catch(() => {});
    await pass(away);
    line.comeBack();
    await pass(5000);
    await pausing;
    expect(line.state).toBe('PAUSE_PROCESS');
  });

  it.each(['pause', 'stop'] as const)('keeps to a missed %s, though its own Continue was heard before', async name => {
    const [line] = lines;
    line.begin('job');
    await order('pause');
    await pass(1000);
    line.losesAnswer = () => true;
    const going = order('resume').catch(() => {});
    await pass(100);
    expect(line.state).toBe('START_PROCESS');
    line.vanish();
    const braking = order(name).catch(() => {});
    await pass(5000);
    line.comeBack();
    await pass(5000);
    await Promise.all([going, braking]);
    expect(line.state).not.toBe('START_PROCESS');
  });

  it('finds a job again whose connection and page vanish as it begins', async () => {
    const [, line] = lines;
    await line.store('job.gcode');
    line.losesAnswer = () => true;
    const started = steering.order(page.context, { connectIdentity: line.id, taskId: 'job' }, 'start');
    line.vanish();
    await expect(started).rejects.toThrow();
    expect([line.state, told]).toEqual(['START_PROCESS', []]);
    line.mend();
    await pass();
    expect(told.at(-1)).toMatchObject({ id: 'job', currentStatus: 'START_PROCESS' });
  });

  it('remembers a machine from the last run without losing the one that has its address by now', async () => {
    const [line] = lines;
    line.begin('job');
    const last = { status: 'START_PROCESS', taskId: 'old', progress: 0.5, time: 9 };
    steering.recall(line.id, { orders: { ...orders, machine: 'Marlo:gone' }, last });
    expect(told.at(-1)).toMatchObject({ id: 'old', currentStatus: 'DISCONNECT' });
    expect(steering.waysTo('Marlo:gone')).toEqual([]);
    await order('pause');
    expect(line.state).toBe('PAUSE_PROCESS');
    void order('stop', 'old').catch(() => {});
    await pass();
    expect(line.state).toBe('PAUSE_PROCESS');
  });

  it('steers a machine that is back before any page has handed it over again', async () => {
    const [line, other] = lines;
    const closed = new HeardViews();
    await line.frame(closed);
    other.begin('job');
    for (const { id } of lines) steering.lost(id);
    for (const { id } of lines) steering.hear(id, 'M99 V40.51.006');
    closed.leave();
    await pass();
    expect(line.state).toBe('IDLE');
    expect(told.findLast(({ id }) => id === 'job')).toMatchObject({ currentStatus: 'START_PROCESS' });
    await order('pause');
    expect(other.state).toBe('PAUSE_PROCESS');
  });

  it('learns what a machine does that is back, though its page goes before an answer has come', async () => {
    const [line] = lines;
    line.begin('job');
    steering.lost(line.id);
    line.losesAnswer = () => true;
    line.connect();
    await pass(2500);
    told.length = 0;
    line.losesAnswer = () => false;
    await pass(1500);
    expect(told).toMatchObject([{ id: 'job', currentStatus: 'START_PROCESS' }]);
    // Its last word may have come before the list could hear it.
    line.machine.work.end('FINISH_PROCESS');
    told.length = 0;
    steering.tellAll();
    expect(told).toMatchObject([{ id: 'job', currentStatus: 'FINISH_PROCESS' }]);
  });
});
