import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { waitFor } from './app';
import { handFiles } from './helpers/hand-files';
import { Maker } from './helpers/maker';

const folder = mkdtempSync(join(tmpdir(), 'loomwork-saving-'));
let maker: Maker;
beforeAll(async () => {
  maker = await Maker.start();
}, 180_000);
afterAll(async () => {
  await maker?.app.close();
  rmSync(folder, { recursive: true, force: true });
});

it('names a dropped project that is damaged', async () => {
  const file = join(folder, 'Broken box.kvx');
  writeFileSync(file, '{"canvas": [');
  const known = new Set(maker.app.projects().map(frame => frame.url()));
  await handFiles(maker.project, 'drop', file);
  const opened = await waitFor(() => maker.app.projects().find(frame => !known.has(frame.url())), 'its tab');
  const tab = new Maker(maker.app, opened);
  await tab.sees('It is damaged, or no project.');
  expect(await opened.evaluate(() => document.body.innerText)).toContain('Broken box');
  await maker.app.look('damaged');
});
