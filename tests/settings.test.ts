import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Frame } from 'puppeteer-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { App, waitFor } from './app';
import { Maker } from './helpers/maker';

const PATIENCE = 120_000;

/** Worded otherwise than the built-in texts, so that only the pack can have brought them. */
const texts = {
  home: { recent: { title: 'Zuletzt im Sprachpaket' } },
  common: { menu: { main_menu: 'Menü des Sprachpakets' } },
};

let folder: string;
let app: App;

/** Puts a language pack where the application installs them. */
const installGerman = () => {
  const languages = join(folder, 'kvx/l10n');
  mkdirSync(join(languages, 'langs'), { recursive: true });
  const supportLangs = [
    { lang: 'en-US', label: 'English', fileName: '', platForm: ['pc'] },
    { lang: 'de', label: 'Deutsch', fileName: 'de.json', platForm: ['pc'] },
  ];
  writeFileSync(join(languages, 'package.json'), JSON.stringify({ supportLangs, version: '1.0.0' }));
  writeFileSync(join(languages, 'langs/de.json'), JSON.stringify(texts));
};

beforeAll(() => {
  folder = mkdtempSync(join(tmpdir(), 'loomwork-settings-'));
  installGerman();
});
afterAll(async () => {
  await app?.close();
  rmSync(folder, { recursive: true, force: true });
});

const start = async () => {
  app = await App.start({ dataFolder: folder });
  await app.launched();
};
const says = (view: Frame, text: string) =>
  waitFor(
    () => view.evaluate(wanted => document.documentElement.outerHTML.includes(wanted), text).catch(() => false),
    `"${text}"`,
    PATIENCE,
  );

it(
  'takes a unit and a language over in all views at once, and has them after a kill',
  { timeout: 300_000 },
  async () => {
    await start();
    const [home, bar] = [await app.view('home'), await app.view('common')];
    const maker = await Maker.begin(app);
    const { project } = maker;
    await maker.keys('r');
    await maker.mouse.drag([300, 200], [500, 330]);
    const width = () =>
      project.evaluate(() => {
        const field = document.querySelector('#width');
        const box = field?.closest('.x-input-number') ?? field;
        const unit = box?.querySelector('.n-input__suffix')?.textContent.trim();
        return { value: Number(box?.querySelector('input')?.value), unit };
      });
    const before = await waitFor(async () => ((await width()).value > 0 ? width() : undefined), 'the width');
    expect(before.unit).toBe('mm');

    await home.evaluate(() => {
      localStorage.setItem('SETTING_UNIT', 'in');
      localStorage.setItem('LANG_KEY', 'de');
    });
    await waitFor(async () => (await width()).unit === 'in', 'inches');
    expect((await width()).value).toBeCloseTo(before.value / 25.4, 2);
    await says(project, texts.common.menu.main_menu);
    await says(bar, texts.common.menu.main_menu);

    // The editor's own key changes what the same page shows, and the other pages.
    const changeUnit = async (unit: string) => {
      await maker.keys('Control+k');
      await waitFor(async () => (await width()).unit === unit, unit);
      await waitFor(() => home.evaluate(wanted => localStorage.getItem('SETTING_UNIT') === wanted, unit), unit);
    };
    await changeUnit('mm');
    await changeUnit('in');

    // A change is on the disk a moment later.
    const stored = join(folder, 'qarro-loomwork/Local Storage/storage.json');
    await waitFor(() => JSON.parse(readFileSync(stored, 'utf8')).SETTING_UNIT === 'in', 'the written setting');
    const [browser] = await app.processes();
    app.host.kill('SIGKILL');
    process.kill(browser, 'SIGKILL');
    await app.close();

    await start();
    await says(await app.view('home'), texts.home.recent.title);
    await says(await app.view('common'), texts.common.menu.main_menu);
    expect(await (await app.view('home')).evaluate(() => localStorage.getItem('SETTING_UNIT'))).toBe('in');
  },
);

/** Presses Tab until the focus is where it is wanted. */
const tabTo = async (bar: Frame, selector: string) => {
  for (let count = 0; count < 60; count++) {
    if (await bar.evaluate(wanted => Boolean(document.activeElement?.closest(wanted)), selector)) return;
    await app.page.keyboard.press('Tab');
  }
  throw new Error(`The keyboard doesn’t reach ${selector}.`);
};

/** What a project's page goes by. */
const inUse = () => {
  if (!('kvxStores' in globalThis)) return undefined;
  const { unit } = pinia._s.get('settingStore');
  const { lang } = document.documentElement;
  return [unit.current, lang, localStorage.getItem('ENABLE_SNAPPING'), kvxStores.editor.gridOptions.isShow].join(' ');
};

it('changes settings in the dialog by keyboard, and both projects follow', { timeout: 300_000 }, async () => {
  const bar = await app.view('common');
  // Asked about what the kill has left.
  await new Maker(app, bar).click('#confirmModal button:not(.n-button--primary-type)');
  const makers = [await Maker.begin(app), await Maker.begin(app)];
  const { keyboard } = app.page;
  const follow = (wanted: string) =>
    waitFor(
      async () =>
        (await Promise.all(makers.map(({ project }) => project.evaluate(inUse)))).every(now => now === wanted),
      wanted,
      PATIENCE,
    );
  await follow('in de  true');

  await makers[1].project.evaluate(() =>
    HxApi.postMessageToMain('COMMON_VIEW:ToggleSetting', { status: true }, 60_000),
  );
  const isOpen = () => bar.evaluate(() => Boolean(document.activeElement?.closest('.settings__menu')));
  await waitFor(isOpen, 'the settings', PATIENCE);
  await tabTo(bar, '#unit');
  await keyboard.press('ArrowLeft');
  await follow('mm de  true');
  await tabTo(bar, '#language');
  for (const key of ['Enter', 'ArrowUp', 'Enter'] as const) await keyboard.press(key);
  await follow('mm en-US  true');
  // Escape closes the open list, not the dialog.
  for (const key of ['Enter', 'Escape'] as const) await keyboard.press(key);
  await tabTo(bar, '.kvx-checkbox');
  await keyboard.press('Space');
  await follow('mm en-US false true');
  await (await app.view('home')).evaluate(() => localStorage.setItem('GRID_CONFIG', '{"color":"weak","isShow":false}'));
  await follow('mm en-US false false');

  // It closes one dialog at a time.
  await tabTo(bar, '#starUpdate');
  await keyboard.press('Enter');
  const has = (selector: string) => bar.evaluate(wanted => Boolean(document.querySelector(wanted)), selector);
  await waitFor(() => has('.board-updater'), 'the firmware’s dialog', PATIENCE);
  await keyboard.press('Escape');
  await waitFor(async () => !(await has('.board-updater')), 'the end of the upper dialog');
  expect(await has('.settings')).toBe(true);
  await keyboard.press('Escape');
  await waitFor(async () => !(await has('.settings')), 'the end of the settings');
});
