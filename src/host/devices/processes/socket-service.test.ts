import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { build } from 'esbuild';
import { expect, it } from 'vitest';

/** A network of its own, which nobody else has and which may break down. */
const inOwnNetwork = (...command: string[]) => execFileSync('unshare', ['-n', ...command], { encoding: 'utf8' });
const canBreakNetwork = (() => {
  try {
    return inOwnNetwork('ip', 'link', 'set', 'lo', 'up') === '';
  } catch {
    return false;
  }
})();

it.runIf(canBreakNetwork)(
  'takes back what was said into a dead network: it would light the beam minutes later',
  async () => {
    const folder = mkdtempSync(join(tmpdir(), 'loomwork-socket-'));
    const program = join(folder, 'program.mjs');
    const contents = `
    import { execSync } from 'node:child_process';
    import { setTimeout as pause } from 'node:timers/promises';
    import { WebSocketServer } from 'ws';
    import { SocketService } from './socket-service';
    const network = state => execSync('ip link set lo ' + state);
    network('up');
    const heard = [];
    const machine = new WebSocketServer({ host: '127.0.0.1', port: 8081 });
    machine.on('connection', socket => {
      socket.on('error', () => {});
      socket.on('message', data => {
        if (String(data) === 'ping') socket.send('0000000000pong');
        else heard.push(String(data));
      });
    });
    const service = new SocketService();
    const socket = await service.open('ws://127.0.0.1:8081');
    const isClosed = new Promise(done => socket.on('close', done));
    service.setupPingPong({ interval: 100, timeout: 300 });
    service.send('pause');
    await pause(300);
    network('down');
    service.send('start');
    await isClosed;
    network('up');
    // The system tries again after growing pauses.
    await pause(4000);
    console.log(JSON.stringify(heard));
    process.exit();
  `;
    try {
      await build({
        stdin: { contents, resolveDir: import.meta.dirname, loader: 'ts' },
        banner: { js: "import { createRequire } from 'node:module'; const require = createRequire(import.meta.url);" },
        bundle: true,
        platform: 'node',
        format: 'esm',
        outfile: program,
        logLevel: 'silent',
      });
      expect(JSON.parse(inOwnNetwork(process.execPath, program))).toEqual(['pause']);
    } finally {
      rmSync(folder, { recursive: true, force: true });
    }
  },
  30_000,
);
