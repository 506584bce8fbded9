import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { mendDatabases, readLog, writeLog } from './mend-databases';

/** As the browser writes it. */
const MANIFEST = Buffer.from('e4d68eee10000101086964625f636d7031020003020400', 'hex');

const filled = (...lengths: number[]) => lengths.map((length, index) => Buffer.alloc(length, index + 1));

it('reads and writes what the browser does', () => {
  const { records, isSound } = readLog(MANIFEST);
  expect([isSound, records.length, writeLog(records)]).toEqual([true, 1, MANIFEST]);
  const long = filled(10, 100_000, 0, 32_750, 5);
  expect(readLog(writeLog(long))).toEqual({ records: long, isSound: true });
  // Of the second one only the head finds room in the first block.
  const atTheEdge = filled(32_768 - 2 * 7, 5);
  expect(readLog(writeLog(atTheEdge))).toEqual({ records: atTheEdge, isSound: true });
});

it.each([
  ['a torn beginning', 3, 0],
  ['half a record', 2000, 0],
  ['half of a long one, and a power cut', 40_000, 32_768],
])('keeps what was written before and after %s', (_, half, block) => {
  const [before, after] = [filled(10, 70), filled(30, 5)];
  const start = writeLog(before);
  const torn = writeLog([...before, Buffer.alloc(70_000, 9)]).subarray(0, start.length + half);
  expect(readLog(torn)).toEqual({ records: before, isSound: false });
  const gap = Buffer.alloc(block && block - (torn.length % block));
  const profile = mkdtempSync(join(tmpdir(), 'profile-'));
  const folder = join(profile, 'Default/IndexedDB/pages.leveldb');
  mkdirSync(folder, { recursive: true });
  const file = join(folder, '000003.log');
  writeFileSync(file, Buffer.concat([torn, gap, writeLog(after)]));
  writeFileSync(join(folder, 'MANIFEST-000001'), MANIFEST);
  mendDatabases(profile);
  expect(readLog(readFileSync(file))).toEqual({ records: [...before, ...after], isSound: true });
  expect(readdirSync(folder)).toHaveLength(2);
  rmSync(profile, { recursive: true });
});
