import { describe, expect, it } from 'vitest';
import { COMMAND } from '@/protocol/machine-commands';
import { HeardViews } from './testing/heard-views';
import {
  Line,
  lines,
  noted,
  orders,
  page,
  pass,
  reopen,
  reopenBy,
  startAgain,
  steering,
  steerMachines,
} from './testing/steered-lines';

steerMachines();

describe('framing', () => {
  it('doesn’t take a lost Stop for done while the machine frames on', async () => {
    const [line] = lines;
    await line.frame(page);
    line.losesOrder = () => true;
    const stop = () => steering.order(page.context, { connectIdentity: line.id }, 'stop');
    const stopping = expect(stop()).rejects.toThrow('doesn’t answer');
    await pass();
    await stopping;
    line.losesOrder = () => false;
    await stop();
    expect(line.state).toBe('IDLE');
  });

  it('ends the framing of one machine though another one frames next', async () => {
    const [line, other] = lines;
    await other.frame(page);
    await steering.endFraming(other.id);
    await line.frame(page);
    line.losesOrder = () => true;
    const stopping = steering.order(page.context, { connectIdentity: line.id }, 'stop');
    await other.frame(page);
    line.losesOrder = () => false;
    await pass(1000);
    await stopping;
    expect([line.state, other.state]).toEqual(['IDLE', 'FRAME_WORKING']);
  });

  it('ends framing with its page, however long the machine is deaf, and with the application', async () => {
    const [line, other] = lines;
    const closed = new HeardViews();
    await line.frame(closed);
    await other.frame(page);
    line.losesOrder = () => true;
    closed.leave();
    await pass(10_000);
    expect([line.state, other.state]).toEqual(['FRAME_WORKING', 'FRAME_WORKING']);
    line.losesOrder = () => false;
    await pass();
    expect([line.state, other.state]).toEqual(['IDLE', 'FRAME_WORKING']);
    await steering.endFraming();
    expect(other.state).toBe('IDLE');
  });

  it.each([
    ['before its page goes', false],
    ['after its page has gone', true],
  ])('ends framing also when the connection comes back %s', async (_, isGoneFirst) => {
    const [line] = lines;
    const closed = new HeardViews();
    await line.frame(closed);
    steering.lost(line.id);
    if (isGoneFirst) closed.leave();
    line.connect();
    await pass();
    if (!isGoneFirst) closed.leave();
    await pass();
    expect(line.state).toBe('IDLE');
  });

  it.each([
    ['its page goes', (owner: HeardViews) => owner.leave()],
    ['its project disconnects it', () => void steering.endFraming('usb2')],
    ['the application ends', () => void steering.endFraming()],
  ])('ends framing when %s, though the machine is back by another way', async (_, end) => {
    const [line] = lines;
    const handedOver = { ...orders, machine: 'Marlo:1' };
    steering.entrust(line.id, handedOver);
    const owner = new HeardViews();
    await line.frame(owner);
    line.vanish();
    const back = new Line('usb2', line.machine);
    lines.push(back);
    steering.entrust(back.id, handedOver);
    await pass();
    expect(line.state).toBe('FRAME_WORKING');
    end(owner);
    await pass();
    expect(line.state).toBe('IDLE');
  });

  it('ends framing though the connection is lost, and with it the page', async () => {
    const [line] = lines;
    const closed = new HeardViews();
    await line.frame(closed);
    line.vanish();
    closed.leave();
    await pass(10_000);
    expect(line.state).toBe('FRAME_WORKING');
    line.mend();
    await pass(5000);
    expect(line.state).toBe('IDLE');
  });

  it('keeps to the end of framing until the machine is back, and to none after that', async () => {
    const [line] = lines;
    await line.frame(page);
    line.vanish();
    const stop = () => steering.order(page.context, { connectIdentity: line.id, taskId: 'last' }, 'stop');
    const stopping = expect(stop()).rejects.toThrow('doesn’t answer');
    await pass();
    await stopping;
    line.comeBack();
    await pass();
    expect(line.state).toBe('IDLE');
    await line.frame(page);
    await pass();
    expect(line.state).toBe('FRAME_WORKING');
  });

  it('keeps a missed end of framing for its own machine', async () => {
    const [line, other] = lines;
    await line.frame(page);
    await other.frame(new HeardViews());
    line.vanish();
    const stopping = expect(
      steering.order(page.context, { connectIdentity: line.id, taskId: 'frame' }, 'stop'),
    ).rejects.toThrow('doesn’t answer');
    await pass();
    await stopping;
    await pass(1000);
    const after = other.state;
    line.comeBack();
    await pass(1000);
    expect([line.state, after]).toEqual(['IDLE', 'FRAME_WORKING']);
  });

  it('ends framing for a page that goes, though the connection was lost with the first word of it', async () => {
    const [line] = lines;
    const closed = new HeardViews();
    await line.store('frame.gcode');
    await pass(1000);
    line.losesAnswer = () => true;
    const framing = steering.order(closed.context, { connectIdentity: line.id }, 'frame').catch(() => {});
    await pass(50);
    line.vanish();
    closed.leave();
    await framing;
    expect(line.state).toBe('FRAME_WORKING');
    await pass(5000);
    line.isCut = false;
    const bringBack = reopen;
    reopenBy(async id => {
      line.losesAnswer = () => false;
      return bringBack(id);
    });
    await pass(30_000);
    expect(line.state).toBe('IDLE');
  });

  it('ends framing, but no job that another computer has begun there while the machine was away', async () => {
    const [line] = lines;
    await line.frame(page);
    line.vanish();
    const stopping = steering.order(page.context, { connectIdentity: line.id, taskId: 'frame' }, 'stop');
    line.begin('theirs');
    await pass(1000);
    line.lag = 400;
    line.comeBack();
    await pass();
    await stopping;
    expect(line.state).toBe('START_PROCESS');
  });

  it('ends the framing of the machine that is meant, and of no other one', async () => {
    const [line, other] = lines;
    await line.frame(page);
    await other.frame(new HeardViews());
    const { taskId } = line.machine.work.status;
    await steering.order(page.context, { connectIdentity: line.id, taskId }, 'stop');
    expect([line.state, other.state]).toEqual(['IDLE', 'FRAME_WORKING']);
    await steering.endFraming();
  });

  it('shows the way round a job only with its own file, which another computer may have replaced', async () => {
    const [line] = lines;
    await line.store('frame.gcode');
    const frame = (file: string) => steering.order(page.context, { connectIdentity: line.id, file }, 'frame');
    await expect(frame('theirs')).rejects.toThrow('refuses');
    expect(line.state).toBe('IDLE');
    await frame(line.machine.frame!.md5);
    expect(line.state).toBe('FRAME_WORKING');
  });

  it('ends framing after a crash of the application', async () => {
    const [, line] = lines;
    await line.frame(page);
    const [way, machine] = noted.at(-1)!;
    expect([way, machine]).toMatchObject([line.id, { last: { status: 'FRAME_WORKING' } }]);
    startAgain();
    steering.recall(way, machine!);
    await pass();
    expect(line.state).toBe('IDLE');
    expect(noted.at(-1)).toEqual([line.id, undefined]);
  });

  it('ends framing with its page, though the machine framed for somebody else before', async () => {
    const [line] = lines;
    await line.store('frame.gcode');
    line.machine.answer(COMMAND.frame);
    await line.frame(page);
    page.leave();
    await pass();
    expect(line.state).toBe('IDLE');
  });

  it('leaves a job alone whose machine has framed before for a page that goes', async () => {
    const [line] = lines;
    const closed = new HeardViews();
    await line.frame(closed);
    line.begin('job');
    closed.leave();
    await steering.endFraming();
    expect(line.state).toBe('START_PROCESS');
  });
});
