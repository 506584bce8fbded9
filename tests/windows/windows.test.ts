/*
 * Runs each part of host-parts in Node.js for Windows under wine and compares the JSON it leaves
 * with what is expected. The setup bundles the parts, creates a wine prefix of its own in a
 * temporary folder and links a simulated machine's serial cable there as COM12. The tests share
 * that prefix and one answer file, so they have to run one after another.
 */
import { execFile, spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, readFileSync, rmSync, symlinkSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { promisify } from 'node:util';
import { build } from 'esbuild';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { SerialSide, SimulatedMachine } from '../../simulator/machine';

/** `npm run test:windows` fetches it. */
const node = process.env.LOOMWORK_WINDOWS_NODE;

describe.skipIf(!node)('on Windows, as far as wine is that', () => {
  const folder = mkdtempSync(join(tmpdir(), 'loomwork-windows-'));
  const env = {
    ...process.env,
    WINEPREFIX: join(folder, 'wine'),
    WINEDEBUG: '-all',
    WINEDLLOVERRIDES: 'mscoree,mshtml=',
    // Wine says that it is an older Windows than it is.
    NODE_SKIP_PLATFORM_CHECK: '1',
  };
  // Packages that bring native code are found above it.
  const programs = resolve('node_modules/.cache/windows');
  let machine: SimulatedMachine;
  let cable: SerialSide;

  beforeAll(async () => {
    // Packages listed as external are not bundled but loaded from node_modules at run time; the
    // banner gives the ES module the require that bundled CommonJS code calls.
    await build({
      bundle: true,
      alias: { '@': './src' },
      entryPoints: ['tests/windows/host-parts.ts'],
      outdir: programs,
      platform: 'node',
      format: 'esm',
      external: ['serialport', 'usb', 'sharp', 'svgo'],
      banner: {
        js: "import { createRequire as requireOf } from 'node:module'; const require = requireOf(import.meta.url);",
      },
    });
    await promisify(execFile)('wine', ['wineboot', '-i'], { env });
    machine = new SimulatedMachine({ speed: Infinity, name: 'Küche' });
    cable = await new SerialSide(machine).plug();
    const ports = join(env.WINEPREFIX, 'dosdevices');
    mkdirSync(ports, { recursive: true });
    // Wine takes the name of a link in dosdevices for the device's name, so com12 here is COM12 to
    // the programs.
    symlinkSync(cable.path, join(ports, 'com12'));
    // It looks for ports at its start only.
    spawnSync('wineserver', ['-k', '-w'], { env });
  });
  afterAll(async () => {
    // Wine goes first, so that none of its processes holds the cable or the folder when they are
    // removed.
    spawnSync('wineserver', ['-k'], { env });
    await cable?.dispose();
    machine?.dispose();
    rmSync(folder, { recursive: true, force: true, maxRetries: 5, retryDelay: 200 });
  });

  it.each([
    ['a second start', { isFirst: true, isSecond: false, heard: [['second.kvx']] }],
    ['files that are open elsewhere', { written: 'second', failure: 'EBUSY', later: 'third', left: [] }],
    ['language packs', { isInstalled: true, isWaiting: false }],
    ['a machine at COM12', { path: 'COM12', extId: 'Marlo', name: 'Küche' }],
  ])('knows %s', async (part, expected) => {
    const answer = join(folder, 'answer.json');
    // Without this, a program that wrote nothing would leave the previous part's answer to be
    // read.
    rmSync(answer, { force: true });
    // Wine's programs can't write to our pipes.
    const program = spawn('wine', [node!, join(programs, 'host-parts.js'), `Z:${answer}`, part], {
      env,
      stdio: 'ignore',
    });
    await once(program, 'exit');
    expect(JSON.parse(readFileSync(answer, 'utf8'))).toEqual(expected);
  });
});
