/*
 * Works through the editor with the keyboard alone, against a simulated machine on a serial cable.
 * The tests share one project and go on from each other's state: the texts of the first are the
 * layer renamed in the second and the job of the last. Key presses don't wait for their effect, so
 * a step is followed by waiting for a focus, a text or a state of the machine before the next key
 * is sent.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { SerialSide, SimulatedMachine } from '../simulator/machine';
import { waitFor } from './app';
import { Maker } from './helpers/maker';

/** Somebody without a mouse. */
const machine = new SimulatedMachine({ name: 'Workshop', speed: 0.1 });
const cable = new SerialSide(machine);
let maker: Maker;

beforeAll(async () => {
  maker = await Maker.start({ cable });
  await maker.connect('Workshop');
}, 180_000);
// The question mark covers a start that failed, so that the cable and the machine are still
// released.
afterAll(async () => {
  await maker?.app.close();
  await cable.dispose();
  machine.dispose();
});

const hasFocus = (wanted: string) =>
  maker.project.evaluate(selector => Boolean(document.activeElement?.matches(selector)), wanted);
/**
 * Looks before it presses, so an element that already has the focus isn't left. It only goes
 * forward, and relies on the focus coming round again to what lies behind.
 */
async function tabTo(selector: string): Promise<void> {
  for (let count = 0; count < 120; count++) {
    if (await hasFocus(selector)) return;
    await maker.keys('Tab');
  }
  throw new Error(`The keyboard doesn’t reach ${selector}.`);
}
/**
 * Reads the state from the simulated machine itself, not from what the page shows.
 */
const becomes = (state: string) => waitFor(() => machine.work.status.status === state, state);
const focuses = (selector: string) => waitFor(() => hasFocus(selector), `the focus on ${selector}`);

it('writes, chooses, and reaches all that can be pressed, each with a name', { timeout: 120_000 }, async () => {
  for (const text of ['one', 'two']) {
    await maker.keys('t');
    await maker.keys('Enter');
    await waitFor(() => hasFocus('textarea'), 'the cursor');
    await maker.type(text);
    await maker.keys('Escape');
    // Leaving the text returns to the selection tool, so that the next "t" is a shortcut again and
    // not a letter.
    await maker.shows({ tool: 'SELECT', selected: 1 });
  }
  await tabTo('[aria-label="Layer and object list"]');
  await maker.keys('Space');
  await tabTo('[role="tree"]');
  // The second text is still selected; one row further down is the first.
  await maker.keys('ArrowDown');
  await waitFor(() => maker.project.evaluate(() => QCanvasManager.canvas.selected[0]?.text === 'one'), 'the other one');

  // Marks whatever receives the focus from now on. The attribute is read below as dataset.reached.
  await maker.project.evaluate(() =>
    document.addEventListener('focusin', ({ target }) => (target as Element).toggleAttribute('data-reached', true)),
  );
  for (let count = 0; count < 100; count++) await maker.keys('Tab');
  const { missed, nameless } = await maker.project.evaluate(() => {
    const all = [...document.querySelectorAll<HTMLElement>('button, input, [role="slider"], [role="switch"]')];
    const tell = (one: HTMLElement) => `${one.id || one.ariaLabel || one.innerText || one.className}`;
    // The rows of the list are reached by arrows, and the arrows of a number by its field.
    const isPart = (one: HTMLElement) => one.closest('[role="tree"], .n-input-number-suffix, .n-base-selection');
    // The last alternative yields an element instead of a string, which is enough, as only its
    // presence is tested.
    const nameOf = (one: HTMLElement) =>
      one.ariaLabel || one.innerText || one.title || one.closest('[role="group"][aria-label]');
    const shown = all.filter(
      one => one.checkVisibility({ visibilityProperty: true }) && !one.matches(':disabled') && !isPart(one),
    );
    return {
      missed: shown.filter(one => !('reached' in one.dataset)).map(tell),
      nameless: shown.filter(one => !nameOf(one)).map(tell),
    };
  });
  // Comparing lists instead of counts makes a failure name the elements concerned.
  expect({ missed, nameless }).toEqual({ missed: [], nameless: [] });
});

it('renames a layer, and says which entries of a list and a menu the arrows reach', { timeout: 60_000 }, async () => {
  const says = (text: string, read: () => string | null | undefined) =>
    waitFor(async () => (await maker.project.evaluate(read)) === text, `“${text}”`);
  await tabTo('[role="listbox"]');
  await maker.keys('ArrowDown');
  await maker.keys('Shift+F10');
  // This function and listEntry below run in the page, so they may use nothing from the test
  // around them.
  const menuEntry = () => [...document.querySelectorAll('body > [role="status"]')].at(-1)?.textContent;
  await maker.keys('ArrowDown');
  await says('Show/Hide', menuEntry);
  await maker.keys('ArrowDown');
  await says('Rename', menuEntry);
  await maker.keys('Enter');
  await focuses('input');
  await maker.type('Rand');
  await maker.keys('Enter');
  // After renaming, the focus must return to the list, or the keyboard user would have to start
  // over.
  await focuses('[role="listbox"]');
  await maker.sees('Rand');

  for (const [list, entry] of [
    ['Type', 'Engrave (fill)'],
    ['Settings', 'User-defined'],
  ]) {
    await tabTo(
      `[role="group"][aria-label="${list}"] [role="combobox"], [aria-label="${list}"] .n-base-selection-label`,
    );
    await maker.keys('Enter');
    // The focus stays on the field while the arrows move; aria-activedescendant holds the id of
    // the current entry. Without one, the empty id finds nothing and the result is undefined.
    const listEntry = () =>
      document.getElementById(document.activeElement?.getAttribute('aria-activedescendant') ?? '')?.innerText.trim();
    // An arrow pressed before the list has a current entry could be lost.
    await waitFor(() => maker.project.evaluate(listEntry), 'an entry');
    await maker.keys('ArrowDown');
    await says(entry, listEntry);
    // Closes the list without choosing, so the layer keeps its settings.
    await maker.keys('Escape');
  }
});

it('keeps the Tab key in a dialog, and leads it back from there', { timeout: 60_000 }, async () => {
  const opener = '[aria-label^="Switch device"]';
  await tabTo(opener);
  await maker.keys('Enter');
  await focuses('[role="dialog"]');
  for (let count = 0; count < 15; count++) {
    await maker.keys('Tab');
    expect(await hasFocus('#editorContainer *')).toBe(false);
  }
  await tabTo('[role="dialog"] *');
  await maker.keys('Escape');
  await focuses(opener);
});

/**
 * Presses Space without looking for the button, so it has to be called while #process-pause has
 * the focus. Afterwards the focus must rest on neither a button nor the body.
 */
async function pause(): Promise<void> {
  await maker.keys('Space');
  await becomes('PAUSE_PROCESS');
  await waitFor(async () => !(await hasFocus('button, body')), 'a focus that lights no beam');
}

it('frames, and pauses a job with the next key; a held Enter answers no question', { timeout: 120_000 }, async () => {
  await tabTo('#walkBorderBtn');
  await maker.keys('Space');
  await becomes('FRAME_WORKING');
  await maker.sees('Stop framing');
  // The focus has stayed on the button, so the same key now stops the framing.
  await maker.keys('Space');
  await becomes('IDLE');

  await maker.prepare();
  await tabTo('#processBtn');
  await maker.keys('Enter');
  await becomes('START_PROCESS');
  await focuses('#process-pause');
  await pause();

  // The same for one that goes on from the list of jobs, which is another page.
  await tabTo('#processing-header-layout button');
  await maker.keys('Enter');
  const bar = await maker.app.view('common');
  const tabInBarTo = async (selector: string) => {
    // Each page has an active element of its own, even without the keyboard; hasFocus tells
    // whether keys really arrive in this one.
    const isThere = () =>
      bar.evaluate(wanted => document.hasFocus() && Boolean(document.activeElement?.matches(wanted)), selector);
    for (let count = 0; count < 120 && !(await isThere()); count++) await maker.keys('Tab');
  };
  await tabInBarTo('#taskListButton');
  await maker.keys('Enter');
  await tabInBarTo('.task-action:last-child');
  await maker.keys('Enter');
  await becomes('START_PROCESS');
  await focuses('#process-pause');
  await pause();

  await tabTo('#process-cancel');
  const { keyboard } = maker.app.page;
  await keyboard.down('Enter');
  await focuses('.n-modal-container button');
  // Without a keyup in between, these count as repeats of a held key. The question must stay open
  // and the job paused; only the fresh press further down answers it.
  for (let count = 0; count < 10; count++) await keyboard.down('Enter');
  await keyboard.up('Enter');
  await focuses('.n-modal-container button');
  expect(machine.work.status.status).toBe('PAUSE_PROCESS');
  await maker.keys('Enter');
  await becomes('IDLE');
});
