/*
 * Checks both ways the application ends a run: the main window being closed, and a page asking for
 * a restart. Each test starts its own instance and waits for its exit code.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { App, waitFor } from './app';
import { isRunning } from './helpers/is-running';

it('holds the closing of the window back and lets the tab bar decide', async () => {
  const app = await App.start();
  await app.launched();
  const bar = await app.view('common');
  await bar.evaluate(() => {
    window.addEventListener('message', ({ data }) => {
      // The page is gone once the application has quit, so the note goes into localStorage, which
      // is read from disk afterwards.
      if (data.eventName === 'StartToDeleteViews') localStorage.setItem('asked', 'yes');
    });
  });
  await app.page.evaluate(() => document.body.click());
  // With this option close() runs the page's unload handlers, which can hold it back.
  await app.page.close({ runBeforeUnload: true });
  // Without open projects the tab bar lets the application quit.
  expect(await app.exited()).toBe(0);
  const storage = readFileSync(join(app.dataFolder, 'qarro-loomwork/Local Storage/storage.json'), 'utf8');
  expect(JSON.parse(storage)).toMatchObject({ asked: 'yes' });
  await app.close();
});

it('starts anew when a page asks for it', async () => {
  const app = await App.start();
  await app.launched();
  const home = await app.view('home');
  // The page may be gone before it has answered.
  await home.evaluate(() => HxApi.restartApp()).catch(() => {});
  expect(await app.exited()).toBe(0);
  // Nothing is started here: connecting works only if the application has come back by itself.
  await app.connect();
  const pids = await app.processes();
  const again = await app.view('home');
  await again.evaluate(() => void HxApi.postMessageToMain('MAIN_PROCESS:QuitApp')).catch(() => {});
  await waitFor(() => !pids.some(isRunning), 'the end');
  await app.close();
});
