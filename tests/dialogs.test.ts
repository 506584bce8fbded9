import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { App } from './app';

let app: App;
beforeAll(async () => {
  app = await App.start();
  await app.launched();
});
afterAll(() => app.close());

it('gives the path of a file that the user opens', async () => {
  const file = join(app.dataFolder, 'chosen one.kvx');
  writeFileSync(file, '{}');
  const home = await app.view('home');
  const [chooser, answer] = await Promise.all([
    app.page.waitForFileChooser(),
    home.evaluate(() => HxApi.postMessageToMain('MAIN_PROCESS:OPEN_FILE_DIALOG', {}, 0)),
    app.page.waitForFileChooser().then(opened => opened.accept([file])),
  ]);
  expect(chooser.isMultiple()).toBe(false);
  expect(answer).toEqual({ canceled: false, filePaths: [file] });
});

it('gives the path of a folder that the user chooses', async () => {
  const folder = join(app.dataFolder, 'chosen folder');
  mkdirSync(join(folder, 'deeper'), { recursive: true });
  writeFileSync(join(folder, 'deeper/a.txt'), '');
  const home = await app.view('home');
  const [answer] = await Promise.all([
    home.evaluate(() => HxApi.postMessageToMain('MAIN_PROCESS:OPEN_FILE_DIALOG', { properties: ['openDirectory'] }, 0)),
    app.page.waitForFileChooser().then(opened => opened.accept([folder])),
  ]);
  expect(answer).toEqual({ canceled: false, filePaths: [folder] });
});

it('saves the real content to the place that the user chooses', async () => {
  await app.saveInto(app.dataFolder);
  const content = join(app.dataFolder, 'kvx/content.tmp');
  writeFileSync(content, 'woven');
  const home = await app.view('home');
  const answer = await home.evaluate(
    contentFile =>
      HxApi.postMessageToMain('MAIN_PROCESS:OPEN_SAVE_DIALOG', { defaultPath: '/x/Größe 1.kvx', contentFile }, 0),
    content,
  );
  const filePath = join(app.dataFolder, 'Größe 1.kvx');
  expect(answer).toEqual({ canceled: false, filePath });
  expect(readFileSync(filePath, 'utf8')).toBe('woven');
});

it('saves a new file also where the application’s own disk takes nothing more', async () => {
  await app.saveInto(app.dataFolder);
  // Nothing can be written below a file.
  const own = join(app.dataFolder, 'kvx/temp');
  rmSync(own, { recursive: true, force: true });
  writeFileSync(own, '');
  const home = await app.view('home');
  const path = await home.evaluate(() => HxApi.fileHelper.save('new one.kvx', 'woven', { save: {} }));
  expect(readFileSync(path, 'utf8')).toBe('woven');
  // Whoever replaces a file has the new content at once, whatever comes after the dialog.
  const replaced = await home.evaluate(() =>
    HxApi.postMessageToMain(
      'MAIN_PROCESS:OPEN_SAVE_DIALOG',
      { defaultPath: 'old.kvx', content: 'd292ZW4=', encoding: 'base64' },
      0,
    ),
  );
  rmSync(own);
  expect(readFileSync(replaced.filePath, 'utf8')).toBe('woven');
});
