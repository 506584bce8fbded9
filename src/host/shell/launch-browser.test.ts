import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { launchBrowser } from './launch-browser';

it.each([
  [false, '--disable-renderer-accessibility'],
  [true, '--force-renderer-accessibility'],
])('tells screen readers of the pages: %s', async (readsAloud, expected) => {
  const folder = mkdtempSync(join(tmpdir(), 'browser-'));
  const executable = join(folder, 'browser');
  writeFileSync(executable, `#!/bin/sh\necho "$@" > ${folder}/switches`, { mode: 0o755 });
  const size = { width: 800, height: 600 };
  await launchBrowser({ executable, profile: folder, crashDumps: folder, port: 1, headless: true, readsAloud, size })
    .ended;
  expect(readFileSync(join(folder, 'switches'), 'utf8').match(/--\w+-renderer-accessibility/g)).toEqual([expected]);
  rmSync(folder, { recursive: true });
});
