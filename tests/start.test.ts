import { afterAll, beforeAll, expect, it } from 'vitest';
import { App } from './app';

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
