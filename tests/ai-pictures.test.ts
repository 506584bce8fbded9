import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Frame } from 'puppeteer-core';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { startServices } from '../simulator/services';
import { App, waitFor } from './app';
import { Maker } from './helpers/maker';
import { handFiles } from './helpers/hand-files';
import { signIn } from './helpers/sign-in';

const folder = mkdtempSync(join(tmpdir(), 'loomwork-ai-'));
const services = await startServices(join(folder, 'services'));
let app: App;
let maker: Maker;
let [uid, token] = ['', ''];

/** A red disc on white, 300 × 200 pixels. */
const drawing = `<svg xmlns="http://www.w3.org/2000/svg" width="300" height="200"><rect width="300" height="200" fill="#fff"/>
  <circle cx="150" cy="100" r="70" fill="#e02020"/></svg>`;

beforeAll(async () => {
  await sharp(Buffer.from(drawing)).png().toFile(join(folder, 'disc.png'));
  app = await App.start({ services: services.simulator.settings });
  maker = await Maker.begin(app);
  await handFiles(maker.project, 'drop', join(folder, 'disc.png'));
  await maker.shows({ types: 'BITMAP', selected: 1 });
  ({ token } = services.accounts.register('ann@example.com', 'secret'));
  uid = services.accounts.userOf({ headers: { utoken: token } } as never).uid;
  await signIn(app, token);
});
afterAll(async () => {
  await app?.close();
  await services.simulator.close();
  rmSync(folder, { recursive: true });
});

/** Pages look at their tasks every few seconds. A busy machine needs more on top. */
const PATIENCE = 90_000;
/** For tests in which pages begin anew. */
const LONG = 400_000;

/** In the project's page. */
const run: Frame['evaluate'] = (code, ...given) => maker.project.evaluate(code, ...given);
const has = async (selector: string) => (await maker.project.$(selector)) !== null;
const count = () => run(() => QCanvasManager.canvas.getInteractiveElements().length);
/** It keeps the keys from the canvas. */
const leaveField = () => run(() => (document.activeElement as HTMLElement).blur());
const wait = <T>(find: () => T | Promise<T>, what: string) => waitFor(find, what, PATIENCE);
/** A tool goes by its id, all else by what it says. */
const press = (name: string) => (/^[a-z]/.test(name) ? maker.click(`#${name}`) : maker.press(name));
const choose = (style: string) => maker.click(`[data-value=${style}]`);
const sees = (text: string) => wait(() => run(wanted => document.body.innerText.includes(wanted), text), text);

/** The tasks that the service was given. */
const commits = () => services.simulator.requests.filter(({ path }) => path.endsWith('commit'));

/** Its keys are the canvas's again once it has gone. */
const closePanel = async () => {
  await maker.keys('Escape');
  await wait(async () => !(await has('.edit-panel')), 'the end of the panel');
};

/** Pixels and colour of the first picture's middle, and what it measures in millimetres. */
const picture = () =>
  run(async () => {
    const { canvas } = QCanvasManager;
    const [element] = canvas.getInteractiveElements() as any[];
    const { surface } = (await canvas.takeLoadedPicture(element.id))!;
    const { width, height } = surface;
    const [red, green, blue] = surface.getContext('2d')!.getImageData(width / 2, height / 2, 1, 1).data;
    const millimetres: number = element.toJSON(canvas.viewport).width;
    return { pixels: width, middle: [red, green, blue], width: Math.round(millimetres) };
  });
const becomes = async (isMeant: (now: Awaited<ReturnType<typeof picture>>) => boolean, what: string) =>
  wait(async () => isMeant(await picture()), what);

it('sharpens a picture while the drawing goes on, in one step', async () => {
  const before = await picture();
  await press('enhanceTool');
  await press('enhanceButton');
  await sees('Enhancing ...');
  await closePanel();
  await becomes(({ pixels }) => pixels === 600, 'twice the pixels');
  expect((await picture()).width).toBe(before.width);
  expect(services.ai.creditsOf(uid)).toBe(294);
  await maker.keys('Control+z');
  await becomes(({ pixels }) => pixels === 300, 'the picture as it was');
  // One whole way is enough at the service's own pace.
  services.ai.looks = 1;
});

it('restyles a picture, and switches between what was made', async () => {
  await press('filter');
  await press('AI filter');
  await choose('ink');
  await press('aiFilterGenerate');
  await sees('AI filter applied');
  await becomes(({ middle }) => middle[0] < 20, 'black ink');
  await choose('original');
  await becomes(({ middle }) => middle[0] > 200, 'the red disc');
  const asked = commits().length;
  await choose('ink');
  await becomes(({ middle }) => middle[0] < 20, 'black ink again');
  expect(commits()).toHaveLength(asked);
  await closePanel();
  for (const isRed of [true, false, true]) {
    await maker.keys('Control+z');
    await becomes(({ middle }) => middle[0] > 200 === isRed, `${isRed}`);
  }
});

it('makes a picture from words and brings it onto the canvas, in one step', async () => {
  await press('imagora');
  await press('aiGenerate');
  await sees('Please describe the picture first.');
  await maker.fill('.ai-form textarea', 'a kingfisher');
  await press('aiGenerate');
  await sees('Put on the canvas');
  expect(commits().at(-1)!.body).toMatchObject({
    scene: 'Sorvane',
    width: 1024,
    text_prompts: [{ text: 'a kingfisher' }],
  });
  const before = await count();
  await press('Put on the canvas');
  await wait(async () => (await count()) === before + 1, 'the picture on the canvas');
  await leaveField();
  await maker.keys('Control+z');
  await wait(async () => (await count()) === before, 'the canvas as it was');
});

it('frees a subject from its background: by hand for nothing, by AI for credits', async () => {
  await run(() => QCanvasManager.canvas.selectAll());
  const credits = services.ai.creditsOf(uid);
  /** Of the preview, which comes last; the whole picture comes first. */
  const stays = (x: number, place = -1) =>
    run(
      (column, index) => {
        const previews = [...document.querySelectorAll<HTMLCanvasElement>('.studio .picture-area__picture canvas')];
        return previews.at(index)?.getContext('2d')!.getImageData(column, 100, 1, 1).data[3] ?? -1;
      },
      x,
      place,
    );
  const middleOfPicture = () =>
    run(() => {
      const { left, top, width } = document.querySelector('.studio canvas')!.getBoundingClientRect();
      return [left + width / 2, top + width / 3] as const;
    });
  const confirm = async () => {
    await press('Confirm');
    await wait(async () => !(await has('.studio canvas')), 'the end of the dialog');
  };
  await press('Cutout');
  await wait(async () => (await stays(10)) === 0, 'the background to go');
  expect(await stays(150)).toBe(255);
  const asked = commits().length;

  await press('Manual cutout');
  await wait(async () => (await stays(10)) === 255, 'the whole picture');
  await maker.mouse.click(await middleOfPicture());
  await wait(async () => (await stays(150)) === 0, 'the disc to go');
  await confirm();
  expect(services.ai.creditsOf(uid)).toBe(credits);

  await press('Cutout');
  await wait(async () => (await stays(150)) === 0, 'the work by hand');
  await press('AI cutout');
  await wait(async () => (await stays(10)) === 0, 'what the AI takes away, too');
  await press('Reset');
  await wait(async () => (await stays(150)) === 255, 'what the AI has left');
  await confirm();
  expect(services.ai.creditsOf(uid)).toBe(credits - 6);

  // A copy has only what a project's file has, too: addresses in the user's storage.
  await leaveField();
  await maker.keys('Control+c');
  await maker.keys('Control+v');
  await maker.shows({ types: 'BITMAP BITMAP', selected: 1 });
  await press('Cutout');
  await wait(async () => (await stays(10)) === 0, 'the mask from the storage');
  expect(await stays(10, 0)).toBe(255);
  await press('Cancel');
  expect(commits()).toHaveLength(asked);
});

/** The project's page ends, and another one takes its place. */
async function crash(meanwhile: () => unknown = () => {}): Promise<void> {
  await app.crash(maker.id);
  const crashPage = await app.frame(frame => frame.url().includes('/crash-page/'), 'the crash page');
  await meanwhile();
  await maker.press('Restore project', crashPage);
  maker = await Maker.of(app);
  await wait(() => picture().catch(() => false), 'the picture');
}

/** Has the first picture sharpened; the service has the task when this resolves. */
async function beginSharpening(): Promise<void> {
  const before = commits().length;
  await run(() => {
    const { canvas } = QCanvasManager;
    canvas.updateSelectedByIds([canvas.getInteractiveElements()[0].id]);
  });
  await press('enhanceTool');
  await press('enhanceButton');
  await wait(() => commits().length > before, 'the task');
}

/** The service tells nothing of its tasks until that is taken back. */
const holdTasks = () => services.simulator.faults.add({ family: 'ai', name: 'failing', path: '/status' });

it(
  'brings a paid picture after a crash, once and to nobody but its owner, or offers it',
  async () => {
    const { faults } = services.simulator;
    const credits = services.ai.creditsOf(uid);
    const { pixels: before } = await picture();
    holdTasks();
    await beginSharpening();
    await crash(() => signIn(app, services.accounts.register('ben@example.com', 'secret').token));
    faults.clear();
    // By then it would be there.
    await new Promise(done => setTimeout(done, 5000));
    expect((await picture()).pixels).toBe(before);
    await signIn(app, token);
    await becomes(({ pixels }) => pixels === 2 * before, 'twice the pixels');
    await sees('The enhanced image has replaced the original');
    expect(services.ai.creditsOf(uid)).toBe(credits - 6);
    const isKept = () => Object.keys(localStorage).some(name => name.startsWith('aiPictureTask'));
    await wait(async () => !(await run(isKept)), 'the copy');

    // The next one finds its original no more.
    holdTasks();
    await beginSharpening();
    await crash();
    expect((await picture()).pixels).toBe(2 * before);
    const all = await count();
    expect(await run(() => kvxStores.operation.enableUndo)).toBe(false);
    await run(() => {
      const { canvas } = QCanvasManager;
      canvas.removeElements([canvas.getInteractiveElements()[0].id]);
    });
    faults.clear();
    await press('Import to canvas');
    await wait(async () => (await count()) === all, 'the picture');
  },
  LONG,
);
