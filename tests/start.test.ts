import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { App, waitFor } from './app';

let app: App;
beforeAll(async () => {
  app = await App.start();
});
afterAll(() => app.close());

it('opens a window whose views reach the host', async () => {
  for (const name of ['common', 'home', 'message']) {
    const view = await app.view(name);
    expect(await view.evaluate(() => HxApi.getOsPlatform())).toBe(process.platform);
  }
});

it('gives each project a page of its own', async () => {
  const project = await app.openProject();
  const id = await project.evaluate(() => HxApi.postMessageToMain('MAIN_PROCESS:GetProjectViewId'));
  expect(new URL(project.url()).hostname).toBe(`p-${id}.loomwork.localhost`);
});

it('removes what a project has prepared for machines when it is closed', async () => {
  const bar = await app.view('common');
  const ask = (name: string, data?: unknown) =>
    bar.evaluate((target, sent) => HxApi.postMessageToMain(`COMMON_VIEW:${target}`, sent, 0), name, data);
  await ask('PrepareAddNewTab');
  const [id] = (await ask('GetAllTabId')) as string[];
  const name: string = await waitFor(async () => (await ask('GetTabInfo', id)).jobFolder, 'the folder', 60_000);
  const folder = join(await bar.evaluate(() => HxApi.appDataPath), 'task', name);
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, 'gcode.txt'), 'G0');
  expect(await ask('PrepareDeleteTab', id)).toBe(true);
  await waitFor(() => !existsSync(folder), 'its end');
}, 120_000);

it('lets a project go whose canvas can’t be drawn', async () => {
  vi.stubEnv('LOOMWORK_UNSEEN_SWITCHES', '--disable-3d-apis');
  const blind = await App.start();
  vi.unstubAllEnvs();
  try {
    const bar = await blind.view('common');
    const ask = (name: string, data?: unknown) =>
      bar.evaluate((target, sent) => HxApi.postMessageToMain(`COMMON_VIEW:${target}`, sent, 0), name, data);
    await ask('PrepareAddNewTab');
    const [id] = (await waitFor(async () => {
      const ids = (await ask('GetAllTabId')) as string[];
      return ids.length > 0 && ids;
    }, 'the tab')) as string[];
    await waitFor(async () => (await ask('GetTabInfo', id)).status === 'error', 'the failure', 60_000);
    expect(await ask('PrepareDeleteTab', id)).toBe(true);
  } finally {
    await blind.close();
  }
}, 120_000);

it.skipIf(process.platform !== 'linux')('keeps the computer awake until it ends, however that happens', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'loomwork-test-'));
  const program = join(folder, 'systemd-inhibit');
  writeFileSync(program, '#!/bin/sh\necho "$@" > "$0.asked"\ncat\ntouch "$0.over"', { mode: 0o755 });
  vi.stubEnv('PATH', `${folder}:${process.env.PATH}`);
  const other = await App.start();
  vi.unstubAllEnvs();
  try {
    await waitFor(() => existsSync(`${program}.asked`), 'the request');
    expect(readFileSync(`${program}.asked`, 'utf8')).toContain('--what=idle');
    expect(existsSync(`${program}.over`)).toBe(false);
    const [browser] = await other.processes();
    other.host.kill('SIGKILL');
    await waitFor(() => existsSync(`${program}.over`), 'its end');
    await waitFor(() => !existsSync(`/proc/${browser}`), 'the end of the browser');
  } finally {
    await other.close();
    rmSync(folder, { recursive: true });
  }
});

it('names the folder where nothing can be kept, and ends', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'loomwork-test-'));
  const file = join(folder, 'data');
  writeFileSync(file, '');
  const host = App.spawn(file, ['--headless']);
  let said = '';
  host.stderr!.on('data', (chunk: Buffer) => (said += chunk.toString()));
  expect(await new Promise(done => host.once('close', done))).toBe(1);
  expect(said).toContain(`keeps its data in ${file}, but there is a file in its place`);
  rmSync(folder, { recursive: true });
});
