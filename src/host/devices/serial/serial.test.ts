/*
 * Runs the serial manager against a simulated machine on a simulated cable, from opening a port to
 * streaming a job. `connect` puts machine, cable, listener and manager into variables that the
 * tests share, and `disconnect` takes them down. The first group does both around each test; the
 * others keep one connection and only clear what was recorded. Results are read from two sides:
 * what the machine received, and what the pages were told through `heard`.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import { COMMAND } from '@/protocol/machine-commands';
import { SerialSide, SimulatedMachine } from '../../../../simulator/machine';
import { noFaults } from '../../../../simulator/machine/faults';
import { setDataFolder } from '../../files/data-paths';
import { DiscoveryRequests } from '../discovery-requests';
import { buildProcesses } from '../testing/build-processes';
import { HeardViews } from '../testing/heard-views';
import { F3F4FileTransfer } from './file-transfer';
import { SerialDeviceManager } from './serial-device-manager';

/** On a busy machine, too. */
const PATIENCE = 10_000;

const folder = mkdtempSync(join(tmpdir(), 'loomwork-serial-'));
// Uploads name their files relative to this folder, so it must be the one that `write` fills.
setDataFolder(folder);
let machine: SimulatedMachine;
let cable: SerialSide;
let heard: HeardViews;
let manager: SerialDeviceManager;

/**
 * The cable is plugged before the variable is stubbed, because the folder to search comes from it.
 * The umlaut in the name has to survive the way through the port, which the listing test checks.
 */
const connect = async () => {
  machine = new SimulatedMachine({ speed: Infinity, name: 'Küche' });
  cable = await new SerialSide(machine).plug();
  vi.stubEnv('LOOMWORK_SERIAL_PORTS', cable.folder);
  heard = new HeardViews();
  manager = new SerialDeviceManager(heard.views);
};
/**
 * The manager goes first, so that it closes its ports itself instead of losing them with the
 * cable. It is looked up when this runs: a test that replaced `manager` gets its own one disposed.
 */
const disconnect = async () => {
  await manager.dispose();
  await cable.dispose();
  machine.dispose();
};

// Time-outs and unknown machines are provoked here on purpose, and the manager logs each of them.
beforeAll(() => {
  for (const level of ['log', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
});
afterAll(() => {
  rmSync(folder, { recursive: true, force: true });
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
});

/** A board needs a second after its port was opened, so tests share what they leave connected. */
const openPort = async () => manager.getById(cable.path)?.apis ?? (await manager.open(cable.path))!;
/**
 * Registers its hooks in the group that calls it. The port is opened before the records are
 * emptied, since opening asks for version and name, and those questions would otherwise count as
 * commands of the test. After a test that pulled the cable, the next `openPort` connects anew.
 */
const shareConnection = () => {
  beforeAll(connect);
  afterAll(disconnect);
  beforeEach(async () => {
    await openPort();
    machine.commands.length = machine.streamed.length = heard.sent.length = 0;
    machine.job = undefined;
  });
  // Faults end before the next test opens the port; a machine still silent would be taken for
  // none.
  afterEach(async () => {
    Object.assign(machine.faults, noFaults);
    await cable.plug();
  });
};
const write = (name: string, content: string | Buffer) => writeFileSync(join(folder, name), content);
const lines = (count: number) =>
  Array.from({ length: count }, (_, at) => `G1X${at % 300}Y${at % 200}F60000\n`).join('');

describe('connecting', () => {
  beforeEach(connect);
  afterEach(disconnect);

  // The cable goes during the second that `probe` waits after opening, so its check for a lost
  // port throws. On the second try the port stays open and only the version question times out,
  // which gives undefined instead of an error.
  it('tells a port that goes while its machine is asked from one without a machine', async () => {
    machine.faults.silent = true;
    // The expectation is attached before the cable is pulled, so the rejection never goes
    // unhandled.
    const opening = expect(manager.open(cable.path)).rejects.toThrow('lost');
    await vi.waitFor(() => expect(cable.isOpen).toBe(true));
    await cable.unplug();
    await opening;
    await cable.plug();
    expect(await manager.open(cable.path)).toBeUndefined();
  });

  it('lists the machines behind the ports, and keeps theirs open', async () => {
    const found = await manager.list(heard.context, true);
    const facts = { connectIdentity: cable.path, type: 'SERIAL', extId: 'Marlo', name: 'Küche', version: 'V40.51.006' };
    expect(found).toEqual([expect.objectContaining(facts)]);
    expect(heard.sent).toEqual([{ channel: 'PORT_DISCOVERY_CALLBACK', data: found[0] }]);
    expect(manager.items).toEqual([{ connectIdentity: cable.path }]);
    expect(cable.isOpen).toBe(true);
  });

  // Both cases leave `productData` unset. `probe` then closes the port, and the close event takes
  // it out of `items`.
  it.each([
    ['is unknown', () => Object.assign(machine.facts, { version: 'V40.99.006' })],
    ['says nothing', () => (machine.faults.silent = true)],
  ])('closes a port whose machine %s', async (_, change) => {
    change();
    expect(await manager.getInfoByPort(cable.path)).toBeUndefined();
    expect([manager.items, cable.isOpen]).toEqual([[], false]);
  });

  // Neither call finds a managed port yet, so both reach `open`. The second gets the promise kept
  // in `opening`, hence the same object and a single version question.
  it('opens a port once for all who ask at the same time', async () => {
    const [one, other] = await Promise.all([openPort(), openPort()]);
    expect(one).toBe(other);
    expect(machine.commands.filter(command => command === COMMAND.version)).toHaveLength(1);
  });

  // The search needs a manager and the manager needs the search's `release`, so the search gets
  // the first manager and a second one is built around it. That one waits for `release` before it
  // opens the port.
  it('takes a port over from a search that is just asking there', async () => {
    const removeProcesses = await buildProcesses('discover');
    const search: DiscoveryRequests = new DiscoveryRequests(manager);
    manager = new SerialDeviceManager(heard.views, path => search.release(path));
    // Slow answers keep the search waiting for its version while the port is taken from it.
    machine.faults.delay = 500;
    const found = search.discover(heard.context, { type: 'usb', eventKey: 'key' });
    await vi.waitFor(() => expect(machine.commands).toContain(COMMAND.version), 5000);
    expect((await openPort()).productData).toMatchObject({ extId: 'Marlo' });
    expect([await found, heard.sent]).toEqual([[], []]);
    removeProcesses();
  });

  // Closing during a job moves the product data to `leftAtWork`, from where the search lists the
  // machine without a single command. Opening the port on request drops that entry, and closing
  // without a job makes no new one.
  it('opens no port by itself whose machine was left at work, and lists that all the same', async () => {
    const removeProcesses = await buildProcesses('discover');
    let hasJob = true;
    manager = new SerialDeviceManager(heard.views, undefined, () => hasJob);
    await openPort();
    await manager.closeById(cable.path);
    machine.commands.length = 0;
    const search = new DiscoveryRequests(manager);
    expect(await search.discover(heard.context, { type: 'usb', eventKey: 'key' })).toEqual([]);
    expect(heard.sent).toMatchObject([{ channel: 'key', data: { id: cable.path, extId: 'Marlo', name: 'Küche' } }]);
    expect([manager.isLeftAtWork(cable.path), machine.commands]).toEqual([true, []]);
    await openPort();
    hasJob = false;
    await manager.closeById(cable.path);
    expect(manager.isLeftAtWork(cable.path)).toBe(false);
    removeProcesses();
  });

  it('lists a machine that is connected, though another one there is off and keeps it waiting', async () => {
    const removeProcesses = await buildProcesses('discover');
    const held = ['off', 'on'];
    // The real cable's path counts as held, so its machine does not turn up as a third one. Of the
    // two listed, one keeps `getData` pending for three seconds and the other settles at once.
    const search = new DiscoveryRequests({
      heldPaths: [cable.path],
      items: held.map(connectIdentity => ({ connectIdentity })),
      getById: () => ({ productData: { extId: 'Marlo' } }),
      isBusy: () => false,
      getData: (path: string) => pause(path === 'off' ? 3000 : 0),
      findLeftAtWork: async () => [],
    } as never);
    await search.discover(heard.context, { type: 'usb', eventKey: 'key' });
    expect(heard.sent.map(({ data }) => data.id)).toEqual(held);
    removeProcesses();
  });

  // The close event removes the port from the manager, so the next `openPort` asks the machine
  // again instead of returning old data.
  it('tells the projects when the cable is pulled, and connects again', async () => {
    await openPort();
    await cable.unplug();
    await vi.waitFor(() => expect(heard.of('DeviceDisconnect')).toHaveLength(1));
    expect(manager.items).toEqual([]);
    await cable.plug();
    expect((await openPort()).productData).toMatchObject({ extId: 'Marlo' });
  });
});

describe('asking', () => {
  shareConnection();

  // `lineOf` keeps only strings that are not empty: of the three arguments just the quoted name is
  // sent, as the last check shows.
  it('takes the answer to the command, in lines and in frames', async () => {
    const { getData } = await openPort();
    const protocol = { type: 'f0f7', prefix: [5] };
    expect(JSON.parse((await getData(COMMAND.facts)) as string)).toMatchObject({ snCode: 'MARLO0001' });
    expect(await getData(COMMAND.rename, ['"Bench"', '', 5])).toBe('ok');
    expect(await getData(COMMAND.name, [], 1000, protocol)).toBe('Bench');
    expect(machine.commands).toContain(`${COMMAND.rename} "Bench"`);
  });

  // `ask` catches the time-out and returns undefined, so neither call rejects.
  it('answers nothing after the time-out', async () => {
    const { getData, setData } = await openPort();
    machine.faults.silent = true;
    expect([await getData(COMMAND.name, [], 50), await setData(COMMAND.name, [], 50)]).toEqual([undefined, undefined]);
  });
});

describe('sending a file', () => {
  shareConnection();

  // Holds the byte values 0 to 250 in turn, line feeds and zeros among them.
  const content = Buffer.from(Array.from({ length: 40_000 }, (_, at) => at % 251));

  // The fractions stand for 16384, 32768 and 40000 of 40000 bytes, so an idle machine gets pieces
  // of 16384 bytes and a shorter last one.
  it('brings all bytes over, whatever they are, and tells how far it is', async () => {
    write('job.gcode', content);
    await (await openPort()).uploadFile({ data: { gcode: 'job.gcode', name: 'a.gcode' }, event: heard.context });
    expect(machine.job).toMatchObject({ name: 'a.gcode', size: 40_000 });
    const progress = heard.sent.filter(({ channel }) => channel === 'UPDATE_GCODE_PROGRESS').map(({ data }) => data);
    expect(progress).toEqual([0.4096, 0.8192, 1]);
  });

  it('fails when the machine cuts its answers off', async () => {
    write('job.gcode', content);
    const { uploadFile } = await openPort();
    machine.faults.cutOff = true;
    await expect(uploadFile({ data: { gcode: 'job.gcode' }, event: heard.context })).rejects.toThrow('timeout');
    expect(machine.job).toBeUndefined();
  });

  // The file is large enough to be still on its way after 200 ms. The second round uses the same
  // port, so a cancelled upload must leave it usable.
  it('ends when its page asks for it, and when the page goes', async () => {
    write('large.gcode', Buffer.alloc(20_000_000, 10));
    const { uploadFile } = await openPort();
    for (const end of [() => manager.cancelUploads('p-1'), () => heard.leave()]) {
      const upload = uploadFile({ data: { gcode: 'large.gcode' }, event: heard.context });
      setTimeout(end, 200);
      await expect(upload).rejects.toThrow('cancel upload');
    }
    expect(machine.job).toBeUndefined();
  });

  // Both transfers belong to the same page, and only the path given to `cancelUploads` tells them
  // apart. The last upload starts without waiting for the cancelled one to settle.
  it('calls one transfer off without the others, and takes the next job through the same port at once', async () => {
    write('large.gcode', Buffer.alloc(200_000, 10));
    const garage = new SimulatedMachine({ speed: Infinity, snCode: 'MARLO0002' });
    const otherCable = await new SerialSide(garage).plug();
    try {
      const other = (await manager.open(otherCable.path))!;
      const { uploadFile } = await openPort();
      const request = { data: { gcode: 'large.gcode' }, event: heard.context };
      const calledOff = expect(uploadFile(request)).rejects.toThrow('cancel upload');
      const sent = other.uploadFile(request);
      manager.cancelUploads('p-1', cable.path);
      await Promise.all([calledOff, sent, uploadFile(request)]);
      expect([machine.job?.size, garage.job?.size]).toEqual([200_000, 200_000]);
      const paths = new Set(heard.sent.map(({ more }) => more?.[0]));
      expect(paths).toEqual(new Set([cable.path, otherCable.path]));
    } finally {
      // The shared hooks know only the first cable, so the second machine is taken down here, even
      // after a failure.
      await manager.closeById(otherCable.path);
      await otherCable.dispose();
      garage.dispose();
    }
  });

  // The first progress report proves that the transfer has begun. The stop must be answered
  // between its pieces; the upload itself is then ended by the cancellation.
  it('stops the machine in the middle of it', async () => {
    write('large.gcode', Buffer.alloc(20_000_000, 10));
    const { uploadFile, getData } = await openPort();
    const upload = uploadFile({ data: { gcode: 'large.gcode' }, event: heard.context });
    await vi.waitFor(() => expect(heard.sent.length).toBeGreaterThan(0), 10_000);
    expect(await getData(COMMAND.stop)).toBe('ok');
    expect(machine.job).toBeUndefined();
    manager.cancelUploads('p-1');
    await expect(upload).rejects.toThrow('cancel upload');
  });

  it('lets orders through at any moment while the machine works', async () => {
    write('job.gcode', lines(5000));
    write('next.gcode', content);
    const { uploadFile } = await openPort();
    await uploadFile({ data: { gcode: 'job.gcode' }, event: heard.context });
    machine.head.speed = 1;
    machine.pressButton();
    const sent: number[] = [];
    const transfer = new F3F4FileTransfer(manager.getById(cable.path)!.port);
    await transfer.uploadFile({ data: { gcode: 'next.gcode' } }, fraction => sent.push(fraction * content.length));
    machine.pressButton();
    machine.head.speed = Infinity;
    // `sent` holds the byte reached at each report, and the differences are the piece sizes: ends
    // of 1000 and 2500 would give 1000 and 1500. They must stay far below the 16384 bytes of an
    // idle machine, since an order has to wait for the piece before it.
    expect(Math.max(...sent.map((end, at) => end - (sent[at - 1] ?? 0)))).toBeLessThan(2000);
    expect(machine.job!.size).toBe(content.length);
  });

  // No such file is written. The message matters, because a mere failure to read would reject as
  // well.
  it('leaves no folder but its own', async () => {
    const { uploadFile } = await openPort();
    const upload = uploadFile({ data: { gcode: '../secret' }, event: heard.context });
    await expect(upload).rejects.toThrow('leaves its folder');
  });
});

describe('sending a job line by line', () => {
  shareConnection();

  // Covers both kinds of line end and a last line without any. The confirmations must not reach
  // the pages while lines are being sent.
  it('sends head, job and tail in order, each line once', async () => {
    write('job.txt', 'a\nb\r\nc');
    const request = { type: 1, name: 'job.txt', headCode: 'h1\nh2', tailCode: 't', event: heard.context };
    await (await openPort()).uploadFile(request);
    expect(machine.streamed).toEqual(['h1', 'h2', 'a', 'b', 'c', 't']);
    expect(heard.sent.at(-1)).toMatchObject({ channel: 'UPDATE_GCODE_PROGRESS', data: 1 });
    expect(heard.of('DeviceMessage').filter(({ msg }) => msg === 'ok')).toEqual([]);
  });

  // Late confirmations hold the sender at 30 open lines, with 35 to go. Listing in that moment
  // must return the known machine without asking, as a reply would be mixed up with the
  // confirmations.
  it('never has more than 30 lines open, and asks nothing between them', async () => {
    write('job.txt', lines(65));
    machine.faults.delay = 400;
    const { uploadFile } = await openPort();
    const job = uploadFile({ type: 1, name: 'job.txt', event: heard.context });
    await vi.waitFor(() => expect(machine.streamed).toHaveLength(30));
    await manager.list(heard.context, true);
    await job;
    expect(machine.streamed).toHaveLength(65);
    expect(machine.commands).toEqual([]);
  });

  // Without confirmations the sender stands still at 30 of 100 lines. The count must be the same
  // after the end: neither the remaining lines nor the tail may follow.
  it.each([
    ['a stop', 'cancel upload', async () => manager.getById(cable.path)!.apis.stopReadGcodeFile()],
    ['a pulled cable', 'disconnected', () => cable.unplug()],
  ])('ends at once with %s, though the machine never answers', async (_, reason, end) => {
    write('job.txt', lines(100));
    const { uploadFile } = await openPort();
    machine.faults.lostOk = 1;
    const job = uploadFile({ type: 1, name: 'job.txt', tailCode: 'tail', event: heard.context });
    const ended = expect(job).rejects.toThrow(reason);
    await vi.waitFor(() => expect(machine.streamed).toHaveLength(30), PATIENCE);
    await end();
    await ended;
    expect(machine.streamed).toHaveLength(30);
  });

  // A file lies ready in the folder, yet a request without a name has to fail instead of picking
  // one.
  it('sends no old job for want of a name', async () => {
    write('gcode.txt', lines(1));
    await expect((await openPort()).uploadFile({ type: 1, event: heard.context })).rejects.toThrow('no name');
  });

  // At F600, 600 units a minute, the way to X100 takes ten seconds, so after 300 ms the head is
  // between start and goal. How the upload ends does not matter here, but its rejection has to be
  // caught. No hook resets `head.speed`, so a test added below must set its own.
  it('stops the machine while a job streams', async () => {
    machine.head.speed = 1;
    write('job.txt', 'G1X100F600\n'.repeat(100));
    const { uploadFile, getData } = await openPort();
    uploadFile({ type: 1, name: 'job.txt', event: heard.context }).catch(() => {});
    await pause(300);
    expect(await getData(COMMAND.stop)).toBe('ok');
    expect(machine.head.x).toBeGreaterThan(0);
    expect(machine.head.x).toBeLessThan(100);
  });
});
