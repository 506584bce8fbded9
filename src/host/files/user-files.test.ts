import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { decode } from '@/protocol/shell-codec';
import { canMount, LyingDrive } from '../../../tests/helpers/lying-drive';
import { buildProcesses } from '../devices/testing/build-processes';
import { HeldAnswer } from '../held-answer';
import { setDataFolder } from './data-paths';
import { FilesCrew } from './files-process';
import { letOthersDo } from './user-files';

const folder = mkdtempSync(join(tmpdir(), 'user-files-'));
const page = { viewId: '', viewName: '', send: () => {}, onGone: () => {} };
const crew = new FilesCrew(0);
const ask = (name: Parameters<FilesCrew['run']>[1], ...args: unknown[]) => crew.run(page, name, args);

let clean: () => void;
beforeAll(async () => {
  clean = await buildProcesses('files');
}, 60_000);
afterAll(() => {
  clean();
  rmSync(folder, { recursive: true });
});

it('says why something fails', async () => {
  await expect(ask('stat', join(folder, 'none'))).rejects.toMatchObject({ code: 'ENOENT' });
  await expect(ask('exists', join(folder, 'none'))).resolves.toBe(false);
});

it('brings a large answer in pieces', async () => {
  const content = Uint8Array.from({ length: 3_000_001 }, (_, i) => i % 251);
  writeFileSync(join(folder, 'large'), content);
  const answer = (await ask('read', join(folder, 'large'))) as HeldAnswer;
  expect(answer).toBeInstanceOf(HeldAnswer);
  const pieces = (await answer.stream().toArray()) as Buffer[];
  answer.drop();
  expect(pieces.length).toBeGreaterThan(5);
  const [, read] = decode(Buffer.concat(pieces)) as [string, Uint8Array];
  expect(Buffer.compare(read, content)).toBe(0);
});

// Whoever opens a pipe waits until somebody writes into it.
it.skipIf(process.platform === 'win32')(
  'answers whatever else waits, and forgets nobody',
  { timeout: 30_000 },
  async () => {
    const pipe = join(folder, 'pipe');
    execFileSync('mkfifo', [pipe]);
    const waiting = Array.from({ length: 200 }, () => ask('readText', pipe));
    await expect(ask('exists', folder)).resolves.toBe(true);
    // One writer wakes all who wait.
    execFileSync('sh', ['-c', `sleep 1 > '${pipe}'`]);
    expect(new Set(await Promise.all(waiting))).toEqual(new Set(['']));
  },
);

it.skipIf(process.platform === 'win32')('ends with a word what a lost process was doing, and goes on', async () => {
  const pipe = join(folder, 'other pipe');
  execFileSync('mkfifo', [pipe]);
  const waiting = ask('readText', pipe);
  const lost = expect(waiting).rejects.toThrow('The process has ended.');
  await ask('exists', folder);
  execFileSync('pkill', ['-KILL', '-P', String(process.pid), '-f', 'files.js']);
  await lost;
  await expect(ask('exists', folder)).resolves.toBe(true);
});

it.runIf(canMount)('makes the pictures of a job though a drive falls silent in the middle of others', async () => {
  setDataFolder(folder);
  const drive = await LyingDrive.plugIn();
  try {
    const photo = await sharp({ create: { width: 900, height: 900, channels: 3, background: '#888' } })
      .jpeg()
      .toBuffer();
    const names = Array.from({ length: 8 }, (_, i) => `${i}.jpg`);
    await drive.put(Object.fromEntries(names.map(name => [name, photo])));
    await drive.feel(300);
    const reading = names.map(name => letOthersDo(page, 'optimizeImage', [join(drive.folder, name), {}]));
    // They have been found by then, but not read.
    await new Promise(done => setTimeout(done, 1500));
    await drive.feel('silent');
    const pixels = { data: new Uint8Array(4), width: 1, height: 1 };
    await letOthersDo(page, 'savePixels', [join(folder, 'job.png'), pixels]);
    await drive.feel('well');
    expect(await Promise.all(reading)).toHaveLength(names.length);
  } finally {
    await drive.pull();
  }
});
