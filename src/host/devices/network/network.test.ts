import { execFileSync } from 'node:child_process';
import { createSocket } from 'node:dgram';
import { mkdtempSync, rmSync } from 'node:fs';
import { createServer, type Server } from 'node:http';
import { connect, Socket } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import { COMMAND } from '@/protocol/machine-commands';
import { NetworkSide, SimulatedMachine } from '../../../../simulator/machine';
import { noFaults } from '../../../../simulator/machine/faults';
import { setDataFolder } from '../../files/data-paths';
import { DiscoveryRequests } from '../discovery-requests';
import { buildProcesses } from '../testing/build-processes';
import { HeardViews } from '../testing/heard-views';
import { NetworkDeviceManager } from './network-device-manager';

// Whoever tests at the same time looks only at a network of his own.
const network = `127.${process.pid % 250}.${(process.pid >> 8) % 250}`;
const ip = `${network}.2`;
const folder = mkdtempSync(join(tmpdir(), 'loomwork-network-'));
setDataFolder(folder);

const machine = new SimulatedMachine({ speed: Infinity, name: 'Küche' });
const side = new NetworkSide(machine, ip);
let heard: HeardViews;
let manager: NetworkDeviceManager;
let removeProcesses: () => void;

beforeAll(async () => {
  vi.stubEnv('LOOMWORK_DISCOVERY_ADDRESS', `${network}.1`);
  for (const level of ['log', 'debug', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
  removeProcesses = await buildProcesses('socket', 'discovery', 'discover');
  await side.listen();
});
afterAll(async () => {
  await side.close();
  machine.dispose();
  removeProcesses();
  rmSync(folder, { recursive: true, force: true });
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
});
beforeEach(() => {
  heard = new HeardViews();
  manager = new NetworkDeviceManager(heard.views);
  machine.openings = 0;
});
afterEach(() => {
  Object.assign(machine.faults, noFaults);
  manager.dispose();
});

const processes = (name: string) => {
  try {
    const found = execFileSync('pgrep', ['-P', String(process.pid), '-f', `${name}.js`], { encoding: 'utf8' });
    return found.trim().split('\n').map(Number);
  } catch {
    return [];
  }
};

describe('a connection', () => {
  const open = () => manager.setup(ip, true, true, 'own id');

  it('is shared by all who ask for it while it is made', async () => {
    expect(await Promise.all([open(), open()])).toEqual([{ connectIdentity: ip }, { connectIdentity: ip }]);
    expect(await open()).toBeUndefined();
    expect([machine.openings, manager.items]).toEqual([1, [{ connectIdentity: ip }]]);
  });

  it('carries commands with their answers, and what the machine says by itself', async () => {
    await open();
    const session = manager.getById(ip)!;
    const ask = (cmd: string, args?: string) => session.execCmd({ cmd, args, type: 'get' });
    expect(await ask(COMMAND.name)).toBe('Küche');
    expect(await ask(COMMAND.joinWifi, '"Küche" "sawdust42"')).toBe('ok');
    expect(await session.execCmd({ cmd: COMMAND.start, type: 'set' })).toMatchObject({ cmd: COMMAND.start });
    machine.work.set('error');
    const saysError = ({ msg }: { msg: string }) => msg.includes('"status":"error"');
    await vi.waitFor(() => expect(heard.of('DeviceMessage').some(saysError)).toBe(true));
    expect(heard.of('DeviceMessage')[0]).toMatchObject({ connectIdentity: ip, id: expect.stringMatching(/^.{36}$/) });
    machine.work.set('IDLE');
  });

  it.each([
    ['the machine falls silent', () => (machine.faults.silent = true), 'Timeout not received pong'],
    ['the machine cuts it off', () => side.cutOff(), 'socket close 1006'],
    ['its process dies', () => process.kill(processes('socket')[0], 'SIGKILL'), 'the process has ended'],
  ])('is given up soon when %s', async (_, fail, reason) => {
    await open();
    const command = { cmd: 'M0', type: 'get', timeout: 60_000 };
    const waiting = manager
      .getById(ip)!
      .execCmd(command)
      .catch(() => undefined);
    fail();
    await vi.waitFor(() => expect(heard.of('DeviceDisconnect')).toHaveLength(1), 6000);
    expect(heard.of('DeviceDisconnect')[0]).toEqual({ connectIdentity: ip, error: expect.stringContaining(reason) });
    expect(await waiting).toBeUndefined();
    expect(manager.items).toEqual([]);
    await vi.waitFor(() => expect(processes('socket')).toEqual([]));
  });

  it('tells the projects when it is closed, and leaves nothing behind', async () => {
    await open();
    await manager.closeById(ip);
    // Whoever connects it anew at once isn't told that it is open.
    expect(manager.items).toEqual([]);
    expect(heard.of('DeviceDisconnect').map(({ error }) => error)).toEqual([
      'Send socket disconnection message',
      'socket close 3001 active disconnect',
    ]);
    await vi.waitFor(() => expect(processes('socket')).toEqual([]));
  });

  it('is closed even when its process hangs', async () => {
    await open();
    const [hung] = processes('socket');
    process.kill(hung, 'SIGSTOP');
    await manager.closeById(ip);
    process.kill(hung, 'SIGCONT');
    expect(await open()).toEqual({ connectIdentity: ip });
  });

  it('comes back with the machine that was there, and with no other one at its address', async () => {
    await open();
    await manager.closeById(ip);
    expect(await manager.reopen(ip, 'Marlo:MARLO0002')).toBe(false);
    expect(manager.items).toEqual([]);
    expect(await manager.reopen(ip, 'Marlo:MARLO0001')).toBe(true);
  });

  it('fails when nobody is there, and can be tried again', async () => {
    for (let attempt = 0; attempt < 2; attempt++) {
      await expect(manager.setup(`${network}.9`, true, true)).rejects.toThrow('创建 socket 失败');
    }
    await expect.poll(() => processes('socket'), { timeout: 20_000 }).toEqual([]);
  });
});

describe('a search', () => {
  const found = () => heard.sent.map(({ data }) => [data.ip, data.extId, data.name, data.type]);

  it('tells each machine once, and a new one ends it', async () => {
    const first = manager.list({ reqId: 1 }, heard.context);
    const second = manager.list({ reqId: 2 }, heard.context);
    expect(await first).toBe(1);
    await vi.waitFor(() => expect(found()).toEqual([[ip, 'Marlo', 'Küche', 'WIFI']]), 5000);
    expect(await second).toBe(2);
    expect(found()).toHaveLength(1);
    expect(processes('discovery')).toEqual([]);
  });

  it('is not disturbed by garbage and floods', async () => {
    const listing = manager.list({ reqId: 1 }, heard.context);
    const mouth = createSocket('udp4');
    const shout = setInterval(() => {
      for (let at = 0; at < 200; at++) {
        const answer = at % 2 ? `{"ip":"http://x/${at}","version":"V40.51.006"}` : '\0\xff{"ip":';
        mouth.send(answer, 20_000, `${network}.1`);
      }
      for (const port of [20_001, 20_002]) {
        const socket = connect({ host: `${network}.1`, port }).on('error', () => {});
        socket.end('x'.repeat(100_000));
      }
    }, 10);
    try {
      expect(await listing).toBe(1);
    } finally {
      clearInterval(shout);
      mouth.close();
    }
    expect(found()).toEqual([[ip, 'Marlo', 'Küche', 'WIFI']]);
  });

  it('goes in a process of its own for the connect dialog, which a stop ends', async () => {
    const requests = new DiscoveryRequests({ heldPaths: [], items: [] } as never);
    const search = requests.discover(heard.context, { type: 'localNet', eventKey: 'key' });
    await vi.waitFor(() => expect(heard.sent).toHaveLength(1), 5000);
    expect(heard.sent[0]).toMatchObject({ channel: 'key', data: { ip, extId: 'Marlo', name: 'Küche' } });
    // Meanwhile another project looks for a machine that it has lost.
    await requests.discover(heard.context, { type: 'localNet', eventKey: 'other', isUnasked: true });
    expect(processes('discover')).toHaveLength(1);
    requests.stop();
    expect(await search).toBeUndefined();
    expect(processes('discover')).toEqual([]);
  });

  it('hears from nobody by which way a machine is reached, or what another one is called', async () => {
    const stranger = `${network}.66`;
    const mouth = createSocket('udp4').bind(0, stranger);
    const way = {
      id: '/dev/ttyS0',
      type: 'serial',
      extId: 'KM610',
      connectList: [{ id: '/dev/ttyS1', type: 'SERIAL' }],
    };
    const version = 'V40.51.006';
    const shout = setInterval(() => {
      for (const answer of [
        { ip, version, name: 'Werkbank', ...way },
        { ip: stranger, version, name: 'Flur', ...way },
      ])
        mouth.send(JSON.stringify(answer), 20_000, `${network}.1`);
    }, 10);
    const requests = new DiscoveryRequests({ heldPaths: [], items: [] } as never);
    try {
      void requests.discover(heard.context, { type: 'localNet', eventKey: 'key' }).catch(() => {});
      await vi.waitFor(() => expect(heard.sent).toHaveLength(2), 5000);
    } finally {
      clearInterval(shout);
      mouth.close();
      requests.stop();
    }
    const found = Object.fromEntries(heard.sent.map(({ data }) => [data.ip, data]));
    expect(found[ip]).toMatchObject({ extId: 'Marlo', name: 'Küche' });
    expect(found[stranger]).toMatchObject({ extId: 'Marlo', name: 'Flur' });
    for (const { data } of heard.sent) expect([data.id, data.connectList]).toEqual([undefined, undefined]);
  });
});

describe('a machine at an address', () => {
  let server: Server | undefined;
  const address = `${network}.3`;
  const answerWith = async (answers: Record<string, string | (() => Promise<string>)>) => {
    server = createServer(async (request, response) => {
      const answer = answers[new URL(request.url!, 'http://x').searchParams.get('action')!] ?? '';
      response.end(typeof answer === 'string' ? answer : await answer());
    });
    await new Promise<void>(done => server!.listen(8080, address, done));
  };
  afterEach(() => {
    server?.closeAllConnections();
    server?.close();
  });

  it.each([
    [
      { version: '{"version":"V40.51.006"}', get_dev_name: '{"name":7}' },
      { extId: 'Marlo', name: '7' },
    ],
    [{ version: '{"version":"boot 3"}', version_v2: '{"package_version":"40.70.001"}' }, { extId: 'KM610' }],
    [{ version_v2: 'V40.31.006' }, { extId: 'TarskVelt', name: 'Tarsk Velt' }],
    [{ version: 'x'.repeat(1_000_000), version_v2: '40.99.001' }, undefined],
  ])('is known by the first version that names a model (%#)', async (answers, expected) => {
    await answerWith(answers);
    const device = await manager.getInfoByIp(address);
    if (expected) expect(device).toMatchObject({ ...expected, ip: address, connectIdentity: address });
    else expect(device).toBeUndefined();
  });

  it('is no stranger on the internet, once the cable is pulled that leads there', async () => {
    const connecting = vi.spyOn(Socket.prototype, 'connect');
    expect(await manager.getInfoByIp('201.234.3.1')).toBeUndefined();
    expect(connecting).not.toHaveBeenCalled();
    connecting.mockRestore();
  });

  it('is not waited for for ever', async () => {
    await answerWith({ version: () => pause(60_000, '', { ref: false }) });
    expect(await manager.getInfoByIp(address)).toBeUndefined();
  });
});
