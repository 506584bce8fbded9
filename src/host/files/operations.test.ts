import { readFileSync, readdirSync, writeFileSync } from 'node:fs';
import { expect, it } from 'vitest';
import { CHANGED_MEANWHILE } from '@/protocol/file-requests';
import { operationsFor } from './operations';
import { file, text, useTestFolder } from './testing/test-folder';

const page = { viewId: '', viewName: '', send: () => {}, onGone: () => {} };
useTestFolder();

it('tells a page that somebody else has written where its large file goes', async () => {
  const [from, to] = [file('new', 'x'.repeat(30_000_000)), file('shared', 'old')];
  const copying = operationsFor(page).copy(from, to, { keepsNewer: true });
  while (readdirSync(file()).length < 3) await new Promise(setImmediate);
  writeFileSync(to, 'theirs');
  await expect(copying).rejects.toMatchObject({ code: CHANGED_MEANWHILE });
  expect(text(to)).toBe('theirs');
});

// The system itself gives this file in small pieces.
it.runIf(process.platform === 'linux')('reads as much as was asked for from what gives less at once', async () => {
  const part = await operationsFor(page).readPart('/proc/kallsyms', 0, 50_000);
  expect(Buffer.compare(part, readFileSync('/proc/kallsyms').subarray(0, 50_000))).toBe(0);
});
