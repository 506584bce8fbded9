import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Frame } from 'puppeteer-core';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { App, waitFor } from './app';

/** The stores that a project's page offers to machine packages. */
const stores = () => (globalThis as any).kvxStores;

/** Opens a project tab as the tab bar does. */
async function openTab(app: App, request: object = {}): Promise<Frame> {
  const before = new Set(app.projects().map(frame => frame.url()));
  const home = await app.view('home');
  await home.evaluate(data => (window as any).HxApi.postMessageToMain('COMMON_VIEW:PrepareAddNewTab', data), request);
  const isNew = () => app.projects().find(frame => !before.has(frame.url()));
  const project = await waitFor(isNew, 'the project’s page');
  await waitFor(() => project.evaluate(stores).catch(() => undefined), 'the project', 60_000);
  return project;
}

const draw = (project: Frame, x: number) =>
  project.evaluate(async left => {
    const { editor } = (globalThis as any).kvxStores;
    const record = { type: 'RECT', x: left, y: 20, width: 30, height: 20, scale: { x: 1, y: 1 } };
    editor.canvas.importDisplayJSON([record]);
  }, x);

const places = (project: Frame) =>
  project.evaluate(() =>
    (globalThis as any).kvxStores.editor.canvas
      .exportCanvasJSON()
      .map(({ x, y }: any) => [Math.round(x), Math.round(y)]),
  );

describe('a project', () => {
  let dataFolder: string;
  let app: App;

  beforeAll(async () => {
    dataFolder = mkdtempSync(join(tmpdir(), 'loomwork-project-'));
    app = await App.start({ dataFolder });
    await app.launched();
  });
  afterAll(async () => {
    await app.close();
    rmSync(dataFolder, { recursive: true, force: true });
  });

  it('is drawn, undone, saved and opened again', async () => {
    const project = await openTab(app);
    await draw(project, 10);
    await draw(project, 90);
    await project.evaluate(() => (globalThis as any).kvxStores.operation.undo());
    expect(await places(project)).toEqual([[10, 20]]);
    const file = join(dataFolder, 'plan.kvx');
    const isSaved = await project.evaluate(async path => {
      const { project: store } = (globalThis as any).kvxStores;
      await (window as any).HxApi.fileHelper.write(path, '');
      store.updatePath(path);
      return store.projectSave();
    }, file);
    expect(isSaved).toBe(true);
    expect(JSON.parse(readFileSync(file, 'utf8')).canvas[0].displays).toHaveLength(1);

    const serializedUrl = JSON.stringify({ path: file, name: 'plan.kvx' });
    const again = await openTab(app, { serializedUrl, type: 'local', source: 'drag', addNewTab: true });
    expect(await places(again)).toEqual([[10, 20]]);
  });

  it('comes back with its last edit when everything is killed', async () => {
    const project = await openTab(app);
    await draw(project, 40);
    await draw(project, 120);
    await new Promise(done => setTimeout(done, 3000));
    const processes = await app.processes();
    for (const pid of [app.host.pid!, ...processes]) {
      try {
        process.kill(pid, 'SIGKILL');
      } catch {
        // It went with another one.
      }
    }
    await app.exited();

    app = await App.start({ dataFolder });
    const bar = await app.view('common');
    const accept = () =>
      bar.evaluate(() => {
        const button = [...document.querySelectorAll('button')].find(({ textContent }) => /recover/i.test(textContent));
        button?.click();
        return Boolean(button);
      });
    await waitFor(accept, 'the offer to restore', 60_000);
    const restored = await waitFor(
      async () => {
        for (const frame of app.projects())
          if (JSON.stringify(await places(frame).catch(() => [])) === '[[120,20],[40,20]]') return frame;
        return undefined;
      },
      'the restored project',
      90_000,
    );
    const state = await restored.evaluate(() => {
      const { project: store } = (globalThis as any).kvxStores;
      return { name: store.projectName, type: store.fileType };
    });
    expect(state).toEqual({ name: expect.stringContaining('_recovered'), type: 'cache' });
  }, 240_000);
});
