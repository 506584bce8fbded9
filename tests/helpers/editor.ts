/*
 * Works a running editor from outside, by way of the browser's debugging protocol. `Editor.open`
 * starts a new project and makes a mouse and a finger that share one session; each `Hand` turns
 * places on the project's page into input events. What came of them is read from the canvas inside
 * the page by `drawn`, and `shows` repeats that until it matches what a test expects.
 */
import type { CDPSession, Frame, KeyInput } from 'puppeteer-core';
import { type App, waitFor } from '../app';

/** The tab bar lies above the project. */
const TOP = 40;

/** On the project's page. */
export type Place = readonly [x: number, y: number];

/** A mouse or one finger. Its events carry times of their own: a busy machine delivers them late, a hand is quick. */
export class Hand {
  constructor(
    private readonly input: CDPSession,
    readonly kind: 'mouse' | 'finger',
  ) {}

  /**
   * Times are in seconds. A place at 100, 50 is sent as 100, 90, because the protocol counts from
   * the top of the whole page.
   */
  async #send(phase: 'down' | 'move' | 'up', [left, top]: Place, timestamp = Date.now() / 1000): Promise<void> {
    const [x, y] = [left, top + TOP];
    if (this.kind === 'finger') {
      const type = ({ down: 'touchStart', move: 'touchMove', up: 'touchEnd' } as const)[phase];
      await this.input.send('Input.dispatchTouchEvent', {
        type,
        touchPoints: phase === 'up' ? [] : [{ x, y, id: 0 }],
        timestamp,
      });
      return;
    }
    const type = ({ down: 'mousePressed', move: 'mouseMoved', up: 'mouseReleased' } as const)[phase];
    // A move keeps the button as it was, so the same phase serves for hovering and for dragging.
    const isDown = phase !== 'up' && (phase === 'down' || this.#isDown);
    this.#isDown = isDown;
    await this.input.send('Input.dispatchMouseEvent', {
      type,
      x,
      y,
      timestamp,
      buttons: isDown ? 1 : 0,
      clickCount: phase === 'move' ? 0 : 1,
      button: isDown || phase === 'up' ? 'left' : 'none',
    });
  }
  #isDown = false;

  /**
   * A mouse has to arrive before it presses; a finger has no position until it touches.
   */
  async #reach(place: Place): Promise<void> {
    if (this.kind === 'mouse') await this.#send('move', place);
  }

  /**
   * A drag without a way: down and up at the same place.
   */
  async click(place: Place): Promise<void> {
    await this.drag(place);
  }

  async doubleClick(place: Place): Promise<void> {
    await this.#reach(place);
    const now = Date.now() / 1000;
    // The four events are stamped 0, 0.05, 0.15 and 0.2 seconds from now, so they count as quick
    // however long sending them takes.
    for (const start of [now, now + 0.15]) {
      await this.#send('down', place, start);
      await this.#send('up', place, start + 0.05);
    }
  }

  /**
   * Goes through each leg in six steps, so that the page sees movement and not a jump: from 0, 0
   * to 60, 30 the first move is to 10, 5. The next leg starts where this one ended, and the
   * release comes at the last place.
   */
  async drag(from: Place, ...way: Place[]): Promise<void> {
    await this.#reach(from);
    await this.#send('down', from);
    let [x, y] = from;
    for (const [toX, toY] of way) {
      for (let step = 1; step <= 6; step++)
        await this.#send('move', [x + ((toX - x) * step) / 6, y + ((toY - y) * step) / 6]);
      [x, y] = [toX, toY];
    }
    await this.#send('up', [x, y]);
  }
}

/** The editor of a new project, and what its user does with it. */
export class Editor {
  private constructor(
    readonly app: App,
    readonly project: Frame,
    readonly mouse: Hand,
    readonly finger: Hand,
  ) {}

  static async open(app: App): Promise<Editor> {
    // A fixed size, so that the same place means the same spot in each test.
    await app.resize(1440, 900);
    await app.launched();
    const home = await app.view('home');
    await home.evaluate(() => HxApi.postMessageToMain('COMMON_VIEW:PrepareAddNewTab', undefined, 60_000));
    const project = await app.editor();
    const input = await app.page.createCDPSession();
    return new Editor(app, project, new Hand(input, 'mouse'), new Hand(input, 'finger'));
  }

  /**
   * Takes names joined by a plus, such as `Control+Shift+z`: all but the last are held while that
   * one is pressed. The plus key itself can't be given, as it separates.
   */
  async press(keys: string): Promise<void> {
    const { keyboard } = this.app.page;
    const all = keys.split('+') as KeyInput[];
    for (const key of all.slice(0, -1)) await keyboard.down(key);
    await keyboard.press(all.at(-1)!);
    for (const key of all.slice(0, -1)) await keyboard.up(key);
  }

  /** What the canvas says of itself. */
  drawn() {
    // Runs in the page, so it can use nothing from this module, and only plain data come back.
    return this.project.evaluate(() => {
      const { canvas } = (globalThis as any).QCanvasManager;
      const elements = canvas.viewport.getInteractiveElements() as any[];
      const { curPlugin } = canvas.modeManager.curSubEditMode ?? {};
      const path: string | undefined = curPlugin?.path?.toPathString();
      return {
        tool: canvas.editMode as string,
        mode: canvas.subEditMode as string | undefined,
        types: elements.map(({ type }) => type as string).join(' '),
        texts: elements.flatMap(({ text }) => text ?? []) as string[],
        paths: elements.filter(({ type }) => type === 'PATH').length,
        selected: canvas.selected.length as number,
        commands: path?.replace(/[^A-Z]/g, ''),
      };
    });
  }

  /**
   * Compares only the keys given, as JSON, so the order within lists counts. When waiting fails,
   * the error also tells what the canvas holds at that point.
   */
  shows(wanted: Partial<Awaited<ReturnType<Editor['drawn']>>>): Promise<unknown> {
    return waitFor(async () => {
      const now: Record<string, unknown> = await this.drawn();
      return Object.entries(wanted).every(([key, value]) => JSON.stringify(now[key]) === JSON.stringify(value));
    }, JSON.stringify(wanted)).catch(async error => {
      throw new Error(`${error.message} ${JSON.stringify(await this.drawn())}`);
    });
  }
}
