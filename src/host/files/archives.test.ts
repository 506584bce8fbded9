/*
 * Packs and unpacks real archives in a test folder, covering where the contents land, what is
 * refused and what remains after a failure.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, truncateSync, writeFileSync } from 'node:fs';
import { beforeEach, describe, expect, it } from 'vitest';
import { packTar, unpackTar, unzip, zip } from './archives';
import { file, text, useTestFolder } from './testing/test-folder';

useTestFolder();

it('unpacks into an emptied folder named after the archive', async () => {
  file('in/a.txt', 'a');
  file('in/sub/b.txt', 'b');
  file('data/old.txt', 'old');
  // The upper-case name shows that the target folder is lower-cased: `Data.ZIP` becomes `data`,
  // whose old file must vanish.
  await zip([{ path: file('in') }], file('Data.ZIP'), 4);
  expect(await unzip(file('Data.ZIP'))).toBe(file('data'));
  expect(readdirSync(file('data')).sort()).toEqual(['a.txt', 'sub']);
  expect(text(file('data/sub/b.txt'))).toBe('b');
});

it('refuses an archive with an entry that leaves the folder, and keeps no part of it', async () => {
  const path = file('a.txt', 'a');
  await zip([{ path }, { path, name: 'xx/evil.txt' }], file('bad.zip'), 0);
  const bytes = readFileSync(file('bad.zip'));
  // A zip holds each name more than once, so all copies are changed. `xx/` and `../` have the same
  // length, which keeps the offsets inside the archive valid.
  for (let at = bytes.indexOf('xx/'); at >= 0; at = bytes.indexOf('xx/')) bytes.write('../', at);
  writeFileSync(file('bad.zip'), bytes);
  await expect(unzip(file('bad.zip'), file('target'))).rejects.toThrow('Failed to decompress');
  // Unpacking went to `target/bad`, which is removed again, so `target` itself is left empty.
  expect(readdirSync(file('target'))).toEqual([]);
});

describe('with two files', () => {
  beforeEach(() => ['a', 'b'].forEach(name => file(`in/${name}`, name.repeat(5000))));

  it('leaves an archive out of itself', async () => {
    await zip([{ path: file('in') }], file('in/all.zip'), 4);
    expect(readdirSync(await unzip(file('in/all.zip')))).toEqual(['a', 'b']);
  });

  it('never empties the folder that holds the archive', async () => {
    await zip([{ path: file('in/a') }], file('in/in.zip'), 4);
    // The name `in.zip` below the test folder gives `in`, the very folder that holds the archive.
    await expect(unzip(file('in/in.zip'), file())).rejects.toThrow('would replace');
    expect(existsSync(file('in/in.zip'))).toBe(true);
  });

  it('fails when an entry can’t be written or is cut off', async () => {
    await packTar(['a', 'b'], file('in'), file('all.tar'));
    // A folder with contents stands where the file `a` should go, so it can't be replaced.
    mkdirSync(file('blocked/a/other'), { recursive: true });
    await expect(unpackTar(file('all.tar'), file('blocked'))).rejects.toThrow('ENOTEMPTY');
    // Each file has 5000 bytes, so 2000 ends within the contents of the first.
    truncateSync(file('all.tar'), 2000);
    await expect(unpackTar(file('all.tar'), file('out'))).rejects.toThrow('Truncated');
  });
});
