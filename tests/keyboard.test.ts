import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest';
import type { ShellPage } from '../src/protocol/shell-page';
import { App, waitFor } from './app';
import { Desktop } from './helpers/desktop';
import { Maker } from './helpers/maker';
import { inRandomRounds, limitOf } from './helpers/random';

const OWN_WINDOW = 'Qarro Loomwork';
const pause = (delay: number) => new Promise(done => setTimeout(done, delay));

describe.skipIf(!Desktop.isThere)('at a desk with other programs', () => {
  let desktop: Desktop;
  let app: App;
  let maker: Maker;
  beforeAll(async () => {
    desktop = await Desktop.start();
    app = await App.start({ display: desktop.display });
    maker = await Maker.begin(app);
    await maker.draw('M0 0H20V20H0Z');
  });
  afterAll(async () => {
    await app?.close();
    desktop?.close();
  });
  beforeEach(async () => {
    await desktop.seesInFront(OWN_WINDOW);
    await reachesDrawing();
  });

  /** A key that chooses another tool than the one that is in the hand. */
  const reachesDrawing = async () => {
    const [key, tool] = (await maker.drawn()).tool === 'RECT' ? ['c', 'CIRCLE'] : ['r', 'RECT'];
    desktop.press(key);
    await maker.shows({ tool });
  };

  /** The application does so by itself, wherever the user may be. */
  const prepareNextProject = async () => {
    const bar = await app.view('common');
    const id = `next-${Date.now()}`;
    await bar.evaluate(next => HxApi.postMessageToMain('MAIN_PROCESS:PrepareView', { id: next }), id);
    // It doesn't where the computer has too little memory left.
    if (!app.output.includes(`=> prepare view ${id}`)) return;
    // The tab bar may just be preparing one of its own, which takes the place.
    const isReplaced = () => app.output.includes(`=> discard prepared view ${id}`);
    await waitFor(() => isReplaced() || app.frames().some(frame => frame.url().includes(id)), 'the next project');
    // Until it has loaded whole.
    await pause(2000);
  };

  const asks = async () =>
    (await app.view('common')).evaluate(() => Boolean(document.querySelector('.n-dialog:not([class*="-leave-"])')));
  const saves = async () => !desktop.front().includes(OWN_WINDOW);
  /** What Escape leaves, and the key that leads there. */
  const places = [
    { name: 'the save dialog', key: 'ctrl+s', isThere: saves },
    { name: 'the question of a tab that closes', key: 'ctrl+w', isThere: asks },
    { name: 'the question of a window that closes', key: 'alt+F4', isThere: asks },
  ];
  const enter = async ({ name, key, isThere }: (typeof places)[number]) => {
    desktop.press(key);
    await waitFor(isThere, name);
    // Whoever answers has read it.
    await pause(700);
  };
  const leave = async ({ name, isThere }: (typeof places)[number]) => {
    desktop.press('Escape');
    await waitFor(async () => !(await isThere()), `the end of ${name}`);
    await pause(500);
  };
  const [saveDialog, question] = places;

  it('has the keyboard after a look at another program', async () => {
    await desktop.elsewhere(prepareNextProject);
    await reachesDrawing();
  });

  it.each([
    ['a look at another program', () => desktop.elsewhere(prepareNextProject)],
    ['it was minimised', () => desktop.minimise()],
  ])('has the cursor in its field after %s', async (_, leaveWindow) => {
    const field = await maker.project.evaluateHandle(() => document.body.appendChild(document.createElement('input')));
    await field.focus();
    desktop.press('a');
    await leaveWindow();
    desktop.press('b');
    await waitFor(() => field.evaluate(({ value }) => value === 'ab'), 'what was typed');
    await field.evaluate(element => element.remove());
  });

  it('adds to a number that was begun before a look at another program', async () => {
    await maker.select(true);
    const width = '.transform-section [aria-label="W"]';
    await maker.fill(width, '4');
    await desktop.elsewhere(() => pause(300));
    desktop.press('5');
    desktop.press('Return');
    const read = () => maker.project.$eval(width, input => (input as HTMLInputElement).value);
    await waitFor(async () => (await read()) === '45', 'the whole number');
  });

  it('has the keyboard after the system’s save dialog', async () => {
    await enter(saveDialog);
    await prepareNextProject();
    await leave(saveDialog);
    await reachesDrawing();
  });

  it('saves by Enter when a project is closed', async () => {
    await enter(question);
    desktop.press('Return');
    await waitFor(saves, 'the save dialog');
    await leave(saveDialog);
  });

  it('opens no window of the browser’s own while the window itself asks something', async () => {
    const question = { title: 'Continue?', text: '', answers: ['Yes', 'No'] };
    const answer = app.page.evaluate(what => (window as unknown as { shell: ShellPage }).shell.ask(what), question);
    await app.page.waitForSelector('.question');
    for (const keys of ['ctrl+n', 'ctrl+t', 'ctrl+j', 'ctrl+h', 'F12', 'Escape']) desktop.press(keys);
    expect(await answer).toBe(1);
    await reachesDrawing();
    expect(await app.browser.pages()).toHaveLength(1);
  });

  it('always has the keyboard where the user is', { timeout: limitOf(300_000) }, () =>
    inRandomRounds({ rounds: 6 }, async random => {
      const look = async () => {
        if (random.chance()) await desktop.elsewhere(async () => random.chance() && prepareNextProject());
      };
      const place = random.pick(places);
      await enter(place);
      if (place !== saveDialog) await look();
      await leave(place);
      await look();
      await reachesDrawing();
    }),
  );
});
