/*
 * Runs two applications for one user against the same simulated service, to see that a project in
 * My Space follows its edits from one to the other. The service's own store tells when a save has
 * arrived, and the canvas of an open project tells what was loaded. The second test goes on where
 * the first ends: it uses the second application, with the project still open there, then renames
 * and finally deletes it.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Frame } from 'puppeteer-core';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { startServices } from '../simulator/services';
import { App, waitFor } from './app';
import { Maker } from './helpers/maker';
import { signIn } from './helpers/sign-in';

const PATIENCE = 90_000;
const folder = mkdtempSync(join(tmpdir(), 'loomwork-my-space-'));
let services: Awaited<ReturnType<typeof startServices>>;
let token = '';
const apps: App[] = [];

beforeAll(async () => {
  services = await startServices(join(folder, 'services'));
  ({ token } = services.accounts.register('ann@example.com', 'secret'));
});
afterAll(async () => {
  for (const app of apps) await app.close();
  await services.simulator.close();
  rmSync(folder, { recursive: true, force: true });
});

/** A computer of its own, with the same user. */
async function start(): Promise<App> {
  const app = await App.start({ services: services.simulator.settings });
  // Noted before launching and signing in, so afterAll closes the application even if one of these
  // steps fails.
  apps.push(app);
  await app.launched();
  await app.resize(1440, 900);
  await signIn(app, token);
  return app;
}

/**
 * The ids are kept as given, because isSaved and elementsOf recognise elements by them.
 */
const draw = (project: Frame, ...records: object[]) =>
  project.evaluate(given => {
    QCanvasManager.canvas.importDisplayJSON(given, { createNewID: false });
  }, records);
const square = (id: string, x: number) => ({
  id,
  type: 'RECT',
  x,
  y: 120,
  width: 30,
  height: 30,
  scale: { x: 1, y: 1 },
});
const elementsOf = (project: Frame): Promise<Record<string, number>> =>
  project.evaluate(() => {
    // Maps ids to the length of their picture data, 0 for elements without any. Sorting gives the
    // keys a fixed order, which the comparisons as text further down need.
    const { displays } = QCanvasManager.canvas.exportCanvasProjectJSON();
    return Object.fromEntries(displays.map(({ id, base64 }: any) => [id, base64?.length ?? 0]).sort());
  });
const isSaved = (...ids: string[]) =>
  waitFor(
    () => {
      // Looks at the first project and its first canvas, which is enough as these tests create
      // just one. Before the first save there is no project, and the list is empty.
      const [project] = [...services.cloud.projects.values()];
      const displays = (project?.canvasList[0]?.displays ?? []) as { id: string }[];
      return ids.every(id => displays.some(one => one.id === id));
    },
    `${ids.join()} in My Space`,
    PATIENCE,
  );

async function openSpace(app: App): Promise<Frame> {
  const home = await app.view('home');
  await home.evaluate(() => HxApi.postMessageToMain('HOME_VIEW:SetLeftMenuActive', { key: 'my-space' }));
  return home;
}

it('has a project on every computer as it was after the last edit, and tells who saves second', async () => {
  const here = await Maker.begin(await start());
  // Makes the 180,000 bytes for 300 × 200 pixels in three channels. The values repeat exactly on
  // every run and stay within 0 to 250: byte 1, for example, is 7919 % 251 = 138.
  const noise = Buffer.from(Array.from({ length: 300 * 200 * 3 }, (_, at) => (at * 7919) % 251));
  const photo = await sharp(noise, { raw: { width: 300, height: 200, channels: 3 } })
    .png()
    .toBuffer();
  const base64 = `data:image/png;base64,${photo.toString('base64')}`;
  await draw(here.project, square('first', 30), { ...square('photo', 80), type: 'BITMAP', base64 });
  await here.keys('Control+s');
  await here.press('Save to My Space');
  // The bar above has a button of that name, too.
  await here.sees('Save the project to My Space');
  await here.press('Save');
  await isSaved('first', 'photo');
  // From now on, saving is no event.
  await draw(here.project, square('second', 130));
  await isSaved('second');

  const other = await start();
  const home = await openSpace(other);
  await new Maker(other, home).click('.space-card .home-card__open');
  const there = await waitFor(() => other.projects()[0], 'the project', PATIENCE);
  // The photo has to arrive with its full length. The keys stand in sorted order, as
  // JSON.stringify would otherwise give a different text.
  const whole = { first: 0, photo: base64.length, second: 0 };
  await waitFor(
    async () => JSON.stringify(await elementsOf(there).catch(() => ({}))) === JSON.stringify(whole),
    'all elements',
    PATIENCE,
  );

  await draw(there, square('theirs', 180));
  await isSaved('theirs');
  // Drawn on a version that lacks the element saved by the other computer, so this save comes
  // second. Refreshing takes the service's version: "theirs" appears in the list below and "mine"
  // is gone.
  await draw(here.project, square('mine', 230));
  await here.press('View details');
  await here.press('Refresh');
  // Asked anew in each round, so that the wait doesn't hold on to a frame from before the refresh.
  const refreshed = () => here.app.projects()[0];
  await waitFor(
    async () => Object.keys(await elementsOf(refreshed()).catch(() => ({}))).join() === 'first,photo,second,theirs',
    'the newer version',
    PATIENCE,
  );
}, 400_000);

it('saves a project of My Space as a file, renames it where it is open, too, and deletes it', async () => {
  // The second computer of the test above, where the project is still open; the check of the new
  // name depends on that.
  const app = apps[1];
  const home = await openSpace(app);
  await app.saveInto(folder);
  const bar = await app.view('common');
  await bar.evaluate(() => HxApi.postMessageToMain('MAIN_PROCESS:ChangeView', { id: 'home' }));
  const maker = new Maker(app, home);
  const choose = async (action: string) => {
    await maker.click('.space-card .card-menu__more');
    await maker.press(action);
  };
  await choose('Save to computer');
  const file = await waitFor(() => readdirSync(folder).find(name => name.endsWith('.kvx')), 'the file', PATIENCE);
  // The file can be found before it is completely written, and parsing half of it would fail. The
  // closing brace marks its end.
  await waitFor(() => readFileSync(join(folder, file), 'utf8').endsWith('}'), 'its end');
  const { canvas } = JSON.parse(readFileSync(join(folder, file), 'utf8')) as { canvas: { displays: any[] }[] };
  // The file carries the picture itself as a data URL, so it doesn't need the service to be opened
  // elsewhere.
  expect(canvas[0].displays.find(({ id }) => id === 'photo').base64).toMatch(/^data:image\/png;base64,/);

  // The download's message has to disappear before the card's menu is used again.
  await waitFor(() => home.evaluate(() => !document.querySelector('.n-message')), 'the end of the download', PATIENCE);
  await choose('Rename');
  await maker.fill('.n-modal input', 'Badge');
  await maker.keys('Enter');
  // Runs in the open project's page, not at home where the renaming is done, and so shows that the
  // new name got there.
  const nameOf = () => pinia._s.get('projectStore').projectName as string;
  await waitFor(async () => (await app.projects()[0].evaluate(nameOf)) === 'Badge', 'the new name', PATIENCE);

  await choose('Delete');
  await maker.press('Yes');
  // Size 0 shows that the service itself has dropped the project, not just the list at home.
  await waitFor(() => services.cloud.projects.size === 0, 'the deletion', PATIENCE);
}, 200_000);
