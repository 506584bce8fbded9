/*
 * Bundles the worker script and the computation module into a folder of this process's own, then
 * lets real child processes run them. Most failures come from a second module, written from a
 * string, whose functions hang, crash or throw when asked to. The stubs must stand before the host
 * modules are imported, and the build must be done before the first test starts a worker. Several
 * tests end by asking the system whether a worker process is left.
 */
import { execFileSync } from 'node:child_process';
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { build } from 'esbuild';
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest';

const root = resolve(import.meta.dirname, '../../..');
// Below the packages, so that the built programs find them.
const dist = join(root, 'node_modules/.cache', `computations-${process.pid}`);
// Stands before the dynamic imports because computation-worker joins its script path from
// `paths.dist` once, as it loads. A static import would be hoisted above this line.
vi.stubEnv('LOOMWORK_DIST', dist);
for (const level of ['log', 'debug', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
const { Computations } = await import('./computations');
const { recoverModule, replaceModule } = await import('./module-file');
const { SmartFills } = await import('./smart-fills');

/**
 * Process ids of this process's children whose command line names the worker. `pgrep` exits with 1
 * when nothing matches, which `execFileSync` turns into an error, so an empty string means that
 * none is left.
 */
const children = () => {
  try {
    return execFileSync('pgrep', ['-P', String(process.pid), '-f', 'kvq-worker'], { encoding: 'utf8' }).trim();
  } catch {
    return '';
  }
};

/** A module whose functions behave as badly as they can. */
const badModule = `
  export const hang = () => new Promise(() => setInterval(() => {}, 1000));
  export const spin = () => { for (;;); };
  export const crash = () => process.kill(process.pid, 'SIGSEGV');
  export const leave = () => process.exit(0);
  export const complain = () => { console.error('no paper'); return new Promise(() => {}); };
  export const fail = () => { throw new Error('too large'); };
  export const escape = () => { setTimeout(() => { throw new Error('late'); }); return new Promise(() => {}); };
  export const echo = record => record;
  export const pid = () => process.pid;
  export const genGCodeSync = () => ({ code: 0 });
`;

const bad = join(dist, 'bad.mjs');
// The entry names fix the output paths: computation-worker starts `compute/kvq-worker.js`, and the
// first test loads `module.js`. The external packages stay outside the bundle and are looked up at
// run time. The banner supplies a `require`, which ES modules lack, for bundled CommonJS code.
beforeAll(async () => {
  await build({
    absWorkingDir: root,
    bundle: true,
    alias: { '@': './src' },
    entryPoints: { 'compute/kvq-worker': 'src/compute/worker.ts', module: 'src/compute/index.ts' },
    outdir: dist,
    platform: 'node',
    format: 'esm',
    external: ['sharp', 'clipper2-wasm'],
    banner: {
      js: "import { createRequire as requireOf } from 'node:module'; const require = requireOf(import.meta.url);",
    },
  });
  // Needs the output folder, which the build has just created.
  writeFileSync(bad, badModule);
});
afterAll(() => rmSync(dist, { recursive: true, force: true }));

/**
 * The outer payload chooses the function by `action`, the inner one is its argument. Without a
 * `killTime`, `run` falls back to `KILL_TIME`. The id is the same for all, so runs differ only by
 * their action.
 */
const call = (action: string, payload: unknown = {}, killTime?: number) => ({
  id: '1',
  method: 'kvqHandle',
  payload: { action, payload, killTime },
});

describe('a computation', () => {
  it('turns a job folder into G-code', async () => {
    const folder = mkdtempSync(join(tmpdir(), 'loomwork-compute-'));
    const element = { layer_id: 0, type: 'Vector', filename: 'a.svg', power: 1, speed: 1 };
    writeFileSync(join(folder, 'manifest.json'), JSON.stringify({ elements: [element] }));
    writeFileSync(join(folder, 'a.svg'), '<svg><path d="M0 0L1 1"/></svg>');
    const outputFile = join(folder, 'out.txt');
    const computations = new Computations(join(dist, 'module.js'));
    const result = await computations.run({ id: '7', method: 'genGCode', payload: { inputDir: folder, outputFile } });
    // Read without an encoding, the file is a Buffer, so its length counts bytes, as a file size
    // does.
    expect(result).toMatchObject({ code: 0, gcode: outputFile, fileSize: readFileSync(outputFile).length });
    await expect(computations.run({ id: '7', method: 'nothing' })).rejects.toThrow('method not found');
  });

  // `crash` and `leave` are both noticed by the exit of the child; even code 0 is a failure for a
  // request that still waits. `complain` never settles by itself and is rejected because the child
  // wrote to its error output.
  it.each([
    ['fail', 'too large'],
    ['crash', 'worker error exit'],
    ['leave', 'worker error exit'],
    ['complain', 'no paper'],
    ['escape', 'late'],
    ['missing', "'missing' is not in kvq."],
  ])('that ends in "%s" rejects at once', async (action, message) => {
    await expect(new Computations(bad).run(call(action))).rejects.toThrow(message);
  });

  it('leaves no result of an earlier job when it is stopped', async () => {
    const outputFile = join(dist, 'gcode.txt');
    writeFileSync(outputFile, 'an earlier job');
    const computations = new Computations(bad);
    const stopped = computations.run({ id: '1', method: 'kvqHandle', payload: { action: 'hang', outputFile } });
    // The worker is registered before `run` first waits, so this stops it while the old file is
    // still being removed. The removal goes on, and `request` then throws the stored reason
    // instead of sending anything.
    computations.kill();
    await expect(stopped).rejects.toThrow('The computation was stopped.');
    expect(existsSync(outputFile)).toBe(false);
  });

  it('that takes too long is stopped', async () => {
    // `spin` blocks the child's own event loop, so the 300 milliseconds must be counted in the
    // parent and the child killed from outside.
    await expect(new Computations(bad).run(call('spin', {}, 300))).rejects.toThrow('within allowed time');
    // The request is rejected before the killed process is gone, hence the waiting.
    await vi.waitFor(() => expect(children()).toBe(''));
  });

  it('can be stopped by its key, which reaches the latest, or with all others', async () => {
    const computations = new Computations(bad);
    const settled: string[] = [];
    const start = (name: string, action: string) =>
      computations.run(call(action)).catch(error => settled.push(`${name}: ${error.message}`));
    const all = [start('first', 'hang'), start('second', 'hang'), start('third', 'spin')];
    // Two runs have the key `hang`. The later one is chosen, so `second` ends while `first` and
    // `third` go on.
    computations.kill(['hang']);
    await all[1];
    expect(settled).toEqual(['second: The computation was stopped.']);
    computations.kill();
    await Promise.all(all);
    expect(settled).toHaveLength(3);
    await vi.waitFor(() => expect(children()).toBe(''));
  });

  it('is stopped by its own view only, and ends with the page that asked', async () => {
    const computations = new Computations(bad);
    const ended: string[] = [];
    const pages = ['a', 'b', 'c'].map(viewId => {
      // `onGone` keeps its listener as `leave`, so that calling `leave` later plays the page going
      // away.
      const page = { viewId, leave: () => {}, onGone: (listener: () => void) => void (page.leave = listener) };
      return page;
    });
    const runs = pages.map(page => computations.run(call('hang'), page).catch(() => ended.push(page.viewId)));
    // Without keys, everything of view `b` is stopped and nothing of the others.
    computations.kill(undefined, 'b');
    await runs[1];
    // All runs have the key `hang`, yet only those of view `c` are searched for it.
    computations.kill(['hang'], 'c');
    await runs[2];
    expect(ended).toEqual(['b', 'c']);
    // Were this run not stopped by its page's leaving, the wait below would never end.
    pages[0].leave();
    await runs[0];
  });

  it('leaves nothing behind after fifty starts and stops', async () => {
    const computations = new Computations(bad);
    for (let round = 0; round < 10; round++) {
      const runs = Array.from({ length: 5 }, () => computations.run(call('hang')));
      // The pause grows from 0 to 90 milliseconds, so that the kill meets the five children at
      // different moments of their start.
      await new Promise(done => setTimeout(done, round * 10));
      computations.kill();
      const results = await Promise.allSettled(runs);
      expect(results.every(result => result.status === 'rejected')).toBe(true);
    }
    await vi.waitFor(() => expect(children()).toBe(''));
  });
});

describe('smart fill', () => {
  it('keeps its worker until told, answers parallel requests apart, and starts anew after a crash', async () => {
    const smartFills = new SmartFills(bad);
    // The fixed id serves as the key, so all these requests share one worker whatever their
    // action.
    const fill = (action: string, payload?: unknown, shouldDestroy = false) =>
      smartFills.run({ id: 'a', method: 'kvqHandle', payload: { action, payload, shouldDestroy } });
    // The process id tells which child has answered: an equal one proves that the worker was kept.
    const first = await fill('pid');
    expect(await fill('pid')).toBe(first);
    expect(await Promise.all([1, 2, 3].map(value => fill('echo', { value })))).toEqual(
      [1, 2, 3].map(value => ({ value })),
    );
    // An error thrown by the function rejects this request only; the worker lives on, as the next
    // line shows.
    await expect(fill('fail')).rejects.toThrow('too large');
    expect(await fill('pid')).toBe(first);
    await expect(fill('crash')).rejects.toThrow('worker error exit');
    const second = await fill('pid');
    expect(second).not.toBe(first);
    // The worker still answers this request and is destroyed afterwards, so the next one meets a
    // new process.
    await fill('pid', {}, true);
    expect(await fill('pid')).not.toBe(second);
    expect(await fill('Destroy')).toEqual({ code: 0 });
    await vi.waitFor(() => expect(children()).toBe(''));
  });
});

it('replaces the module only with one that works, after the user agreed, and brings the old one back', async () => {
  const folder = join(dist, 'installed');
  mkdirSync(folder);
  const file = join(folder, 'module.js');
  const broken = join(folder, 'broken.js');
  writeFileSync(file, '// old\nexport const genGCodeSync = () => 0;');
  writeFileSync(broken, 'export const nothing = 0;');
  const [yes, no] = [true, false].map(answer => async () => answer);
  // A refusal is no error: it gives false and leaves the installed file alone.
  expect(await replaceModule(bad, no, file)).toBe(false);
  // This module has no `genGCodeSync`, so it fails the trial although the user agreed.
  await expect(replaceModule(broken, yes, file)).rejects.toThrow('替换失败，请查看日志');
  expect(readFileSync(file, 'utf8')).toContain('// old');
  expect(await replaceModule(bad, yes, file)).toBe(true);
  expect(readFileSync(file, 'utf8')).toBe(badModule);
  // Recovery moves the backup back instead of copying it, which is why a second one fails below.
  expect(await recoverModule(file)).toBe(true);
  expect(readFileSync(file, 'utf8')).toContain('// old');
  await expect(recoverModule(file)).rejects.toThrow('没有备份文件');
  expect(existsSync(`${file}.new.js`)).toBe(false);
});
