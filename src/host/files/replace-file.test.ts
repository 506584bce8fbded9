import { execFileSync } from 'node:child_process';
import {
  chmodSync,
  chownSync,
  lstatSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { build } from 'esbuild';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { CHANGED_MEANWHILE } from '@/protocol/file-requests';
import { replaceBy, replaceFile, replaceFileSync } from './replace-file';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'loomwork-replace-'));
});
afterEach(() => rmSync(folder, { recursive: true, force: true }));

const buildProgram = async (source: string): Promise<string> => {
  const program = join(folder, 'program.mjs');
  await build({
    stdin: { contents: source, resolveDir: import.meta.dirname, loader: 'ts' },
    alias: { '@': './src' },
    bundle: true,
    platform: 'node',
    format: 'esm',
    outfile: program,
    logLevel: 'silent',
  });
  return program;
};

/** Runs a program that may write files of 100 KB at most, as on a disk that is nearly full. */
const runWithLittleRoom = async (source: string): Promise<string> => {
  const program = await buildProgram(source);
  const run = 'ulimit -f 100; exec "$0" "$1"';
  return execFileSync('bash', ['-c', run, process.execPath, program], { cwd: folder, encoding: 'utf8' });
};

it.skipIf(process.platform === 'win32')('fails and keeps the old file when only a part finds room', async () => {
  writeFileSync(join(folder, 'source'), 'new'.repeat(100_000));
  const answer = await runWithLittleRoom(`
    import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
    import { copy } from './folders';
    import { replaceFile, replaceFileSync } from './replace-file';
    // The system's own notice would end the program.
    process.on('SIGXFSZ', () => {});
    const text = 'new'.repeat(100_000);
    const ways = {
      text: () => replaceFile('design', text),
      bytes: () => replaceFile('design', Buffer.from(text)),
      'text at once': async () => replaceFileSync('design', text),
      'bytes at once': async () => replaceFileSync('design', Buffer.from(text)),
      copy: () => copy('source', 'design'),
    };
    const results = {};
    for (const [name, write] of Object.entries(ways)) {
      writeFileSync('design', 'old');
      const outcome = await write().then(() => 'written', ({ code }) => code);
      results[name] = [outcome, readFileSync('design', 'utf8')];
    }
    await replaceFile('small', 'new');
    console.log(JSON.stringify({ results, files: readdirSync('.').sort() }));
  `);
  const kept = ['EFBIG', 'old'];
  expect(JSON.parse(answer)).toEqual({
    results: { text: kept, bytes: kept, 'text at once': kept, 'bytes at once': kept, copy: kept },
    files: ['design', 'program.mjs', 'small', 'source'],
  });
});

it.each([
  ['in time', (path: string, content: string, mode?: number) => replaceFile(path, content, { mode })],
  ['at once', replaceFileSync],
])('writes %s over the file that a link names, which stays as private as it was', async (_, replace) => {
  const [file, link] = [join(folder, 'file'), join(folder, 'link')];
  writeFileSync(file, 'old');
  chmodSync(file, 0o600);
  symlinkSync(file, link);
  await replace(link, 'new');
  expect([readFileSync(file, 'utf8'), lstatSync(link).isSymbolicLink()]).toEqual(['new', true]);
  expect(statSync(file).mode & 0o777).toBe(0o600);
  await replace(link, 'newer', 0o644);
  expect(statSync(file).mode & 0o777).toBe(0o644);
});

it.runIf(process.getuid?.() === 0)('leaves a shared file to the group that it belongs to', async () => {
  const [ann, bob, group] = [1001, 1002, 2000];
  const file = join(folder, 'design');
  writeFileSync(file, 'old');
  chownSync(folder, ann, group);
  chmodSync(folder, 0o770);
  const program = await buildProgram(`
    import { replaceFile, replaceFileSync } from './replace-file';
    process.setgroups([${group}]);
    process.setgid(${bob});
    process.setuid(${bob});
    if (process.argv[2] === 'at once') replaceFileSync('design', 'new');
    else await replaceFile('design', 'new');
  `);
  chmodSync(program, 0o644);
  for (const way of ['in time', 'at once']) {
    chownSync(file, ann, group);
    chmodSync(file, 0o660);
    execFileSync(process.execPath, [program, way], { cwd: folder });
    const { uid, gid, mode } = statSync(file);
    expect([uid, gid, mode & 0o777]).toEqual([bob, group, 0o660]);
  }
});

it('keeps what another computer has written while a file was on its way', async () => {
  const file = join(folder, 'design');
  writeFileSync(file, 'old');
  const write = (other: () => void, keepsNewer = true) =>
    replaceBy(file, async part => (other(), writeFileSync(part, 'ours')), { keepsNewer });
  const read = () => [readFileSync(file, 'utf8'), ...readdirSync(folder)];
  await expect(write(() => writeFileSync(file, 'theirs'))).rejects.toMatchObject({ code: CHANGED_MEANWHILE });
  expect(read()).toEqual(['theirs', 'design']);
  await write(() => rmSync(file));
  expect(read()).toEqual(['ours', 'design']);
  await write(() => writeFileSync(file, 'theirs'), false);
  expect(read()).toEqual(['ours', 'design']);
});

it('lets writers of one file take turns', async () => {
  // The longest name that a disk takes.
  const file = join(folder, 'n'.repeat(255));
  const sizes = [9_000_000, 3, 5_000_000, 1];
  await Promise.all(sizes.map(size => replaceFile(file, 'x'.repeat(size))));
  expect(statSync(file).size).toBe(1);
  expect(readdirSync(folder)).toHaveLength(1);
});
