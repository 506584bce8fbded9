import { existsSync, mkdirSync, mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { App, waitFor } from './app';

const dataFolder = mkdtempSync(join(tmpdir(), 'loomwork-test-'));
const lost = join(dataFolder, 'kvx/temp_project');
let app: App;

beforeAll(async () => {
  mkdirSync(join(lost, 'project-1'), { recursive: true });
  app = await App.start({ dataFolder });
  await app.launched();
});
afterAll(async () => {
  await app.close();
  rmSync(dataFolder, { recursive: true, force: true, maxRetries: 5, retryDelay: 100 });
});

/** The views that keys and clicks can reach. */
const reached = () =>
  app.page.evaluate(() => [...document.querySelectorAll('iframe')].filter(({ inert }) => !inert).map(({ id }) => id));

it('asks about lost work where the user sees and reaches it', async () => {
  const bar = await app.view('common');
  const middleOf = (label: string) =>
    bar.evaluate(text => {
      const buttons = [...document.querySelectorAll<HTMLElement>('.n-dialog__action button')];
      const box = buttons.find(({ innerText }) => innerText.trim() === text)?.getBoundingClientRect();
      return box && { x: box.x + box.width / 2, y: box.y + box.height / 2 };
    }, label);
  await waitFor(() => middleOf('Discard'), 'the question', 60_000);
  expect(await reached()).toEqual(['common']);

  await waitFor(async () => {
    const { x, y } = (await middleOf('Discard')) ?? { x: 0, y: 0 };
    await app.page.mouse.click(x, y);
    return !existsSync(lost) || readdirSync(lost).length === 0;
  }, 'the answer to have an effect');
  await waitFor(async () => (await reached()).includes('home'), 'the home page');
}, 120_000);

it('keeps keys away from a project that nobody sees', async () => {
  const bar = await app.view('common');
  await bar.evaluate(() => HxApi.postMessageToMain('COMMON_VIEW:PrepareAddNewTab', {}));
  const id = (await waitFor(async () => (await reached()).find(name => !['common', 'home'].includes(name)), 'it'))!;
  expect((await reached()).sort()).toEqual([id, 'common'].sort());
  await bar.evaluate(() => HxApi.postMessageToMain('MAIN_PROCESS:ChangeView', { id: 'home' }));
  await waitFor(async () => !(await reached()).includes(id), 'the home page in front');

  const focused = new Set<string | undefined>();
  for (let press = 0; press < 30; press++) {
    await app.page.keyboard.press('Tab');
    focused.add(await app.page.evaluate(() => document.activeElement?.id));
  }
  expect([...focused]).toContain('home');
  expect([...focused]).not.toContain(id);
}, 120_000);
