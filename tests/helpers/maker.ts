import { basename } from 'node:path';
import type { Frame, KeyInput } from 'puppeteer-core';
import type { SerialSide } from '../../simulator/machine';
import { App, type StartOptions, waitFor } from '../app';
import { find, isHeard, spotInWindow, type Wanted } from './controls';
import { Hand, type Place, TOP } from './hand';

const PATIENCE = 60_000;
/** Where a mouse lies on nothing that answers. */
const ASIDE = [0, 859] as const;

/**
 * Someone who makes a piece in one project, with a mouse, a finger and keys: what covers a control keeps them from it.
 *
 *     const maker = await Maker.start({ cable });        // an application with a new project, and a machine at a cable
 *     await maker.connect('Workshop');
 *     await maker.keys('r');                             // or 'Control+Shift+z'; `type` writes a text
 *     await maker.mouse.drag([300, 200], [500, 330]);    // places on the project's page; `finger` does the same
 *     await maker.shows({ types: 'RECT', selected: 1 }); // what the canvas has, as soon as it has that
 *     await maker.press('Process');                      // a control, by its text or label; `click` takes a selector
 *     await maker.sees('Start processing');
 *
 * All of them wait until it can be done, and say what was in the way. They mean the project's page; another one is
 * named last: `press('Skip', await app.view('common'))`. For all else there is `project.evaluate`.
 */
export class Maker {
  readonly mouse: Hand;
  readonly finger: Hand;

  /** Also of another page than a project's: `new Maker(app, await app.view('home'))`. */
  constructor(
    readonly app: App,
    readonly project: Frame,
  ) {
    this.mouse = new Hand(app, 'mouse');
    this.finger = new Hand(app, 'finger');
  }

  /** In the first project of an application that finds the machine at the end of this cable. */
  static async start({ cable, ...options }: StartOptions & { cable?: SerialSide } = {}): Promise<Maker> {
    if (cable) process.env.LOOMWORK_SERIAL_PORTS = (await cable.plug()).folder;
    const app = await App.start(options);
    try {
      return await Maker.begin(app);
    } catch (error) {
      await app.close();
      throw error;
    }
  }

  /** In a new tab. */
  static async begin(app: App): Promise<Maker> {
    await app.resize(1440, 900);
    await app.launched();
    const before = new Set(app.projects().map(frame => frame.url()));
    const home = await app.view('home');
    await home.evaluate(() => HxApi.postMessageToMain('COMMON_VIEW:PrepareAddNewTab', undefined, 60_000));
    return Maker.of(app, before);
  }

  /** With a project's file, in a tab of its own. */
  static async open(app: App, path: string): Promise<Maker> {
    const before = new Set(app.projects().map(frame => frame.url()));
    const home = await app.view('home');
    const request = { serializedUrl: JSON.stringify({ path, name: basename(path) }), type: 'local', addNewTab: true };
    await home.evaluate(data => HxApi.postMessageToMain('COMMON_VIEW:PrepareAddNewTab', data), request);
    return Maker.of(app, before);
  }

  /** In the tab that is there, or in the one that comes besides those. */
  static async of(app: App, before: ReadonlySet<string> = new Set()): Promise<Maker> {
    return new Maker(app, await app.editor(before));
  }

  /** Keys that are held together. */
  async keys(keys: string): Promise<void> {
    const { keyboard } = this.app.page;
    const all = keys.split('+') as KeyInput[];
    for (const key of all.slice(0, -1)) await keyboard.down(key);
    await keyboard.press(all.at(-1)!);
    for (const key of all.slice(0, -1)) await keyboard.up(key);
  }

  async type(text: string): Promise<void> {
    await this.app.page.keyboard.type(text);
  }

  /** Clicks it, or does something else there, if it is there now and nothing covers it; else says why not. */
  async #tryToClick(
    wanted: Wanted,
    frame: Frame,
    act: (place: Place) => unknown = place => this.mouse.click(place),
    isPress = true,
  ): Promise<string | undefined> {
    for (let last = ''; ;) {
      const element = await find(frame, wanted).catch(() => undefined);
      if (!element) return 'It isn’t there.';
      const spot = await spotInWindow(element).catch(() => undefined);
      if (!spot) return 'It has gone.';
      if (spot.isOnItsWay) return 'It is still on its way.';
      if (spot.cover) {
        // Tips and messages stay as long as the mouse rests on them, or on what has called them up.
        await this.mouse.point(ASIDE);
        return `Over it lies ${spot.cover}.`;
      }
      const place = [spot.place[0], spot.place[1] - TOP] as const;
      // The hand follows what moves.
      const isStill = last === String(place);
      last = String(place);
      if (!isStill) await this.mouse.point(place);
      else if (!isPress) return void act(place);
      else return (await isHeard(element, () => act(place))) ? undefined : 'The press went elsewhere.';
    }
  }

  async #click(wanted: Wanted, frame: Frame, act?: (place: Place) => unknown, isPress?: boolean): Promise<void> {
    let reason: string | undefined;
    const isClicked = async () => !(reason = await this.#tryToClick(wanted, frame, act, isPress));
    await waitFor(isClicked, `“${Object.values(wanted)}”`, PATIENCE).catch(async error => {
      await this.app.look(`in vain ${Date.now()}`);
      throw new Error(`${error.message} ${reason}`);
    });
  }

  /** The control with this text or label, as soon as it can be pressed. */
  async press(control: string, frame = this.project): Promise<void> {
    await this.#click({ control }, frame);
  }

  /** As `press`, for what sets a machine in motion: that keeps still for a moment once it has come. */
  async pressAtRest(control: string): Promise<void> {
    await waitFor(() => find(this.project, { control }), `“${control}”`, PATIENCE);
    await new Promise(done => setTimeout(done, 700));
    await this.press(control);
  }

  async click(selector: string, frame = this.project): Promise<void> {
    await this.#click({ selector }, frame);
  }

  async doubleClick(selector: string, frame = this.project): Promise<void> {
    await this.#click({ selector }, frame, place => this.mouse.doubleClick(place));
  }

  async rightClick(selector: string, frame = this.project): Promise<void> {
    await this.#click({ selector }, frame, place => this.mouse.rightClick(place));
  }

  /** Lets the mouse rest on it, and says where that is. */
  async point(selector: string, frame = this.project): Promise<Place> {
    let found!: Place;
    await this.#click({ selector }, frame, place => (found = place), false);
    return found;
  }

  /** Writes into a field in place of what it has, and stays in it. */
  async fill(selector: string, text: string, frame = this.project): Promise<void> {
    const hasCursor = () => frame.evaluate(wanted => Boolean(document.activeElement?.matches(wanted)), selector);
    // Fields move while a panel fills: whoever sees no cursor clicks again.
    const click = async () => {
      await this.#tryToClick({ selector }, frame);
      return hasCursor();
    };
    await waitFor(click, `the cursor in “${selector}”`, PATIENCE);
    await this.keys('Control+a');
    await this.type(text);
  }

  /** Presses it if it is there. */
  async pressIfThere(control: string, frame = this.project): Promise<boolean> {
    return !(await this.#tryToClick({ control }, frame));
  }

  async clickIfThere(selector: string, frame = this.project): Promise<boolean> {
    return !(await this.#tryToClick({ selector }, frame));
  }

  /** Visible text, no label. */
  async sees(text: string, frame = this.project): Promise<void> {
    const has = (wanted: string) => document.body.innerText.includes(wanted);
    await waitFor(() => frame.evaluate(has, text), `“${text}”`, PATIENCE);
  }

  /** What the canvas says of itself. */
  drawn() {
    return this.project.evaluate(() => {
      const canvas = QCanvasManager.canvas;
      const elements = canvas.viewport.getInteractiveElements() as any[];
      const { curPlugin } = (canvas.modeManager.curSubEditMode ?? {}) as any;
      const path: string | undefined = curPlugin?.path?.toPathString();
      return {
        tool: canvas.editMode as string,
        mode: canvas.subEditMode as string | undefined,
        types: elements.map(({ type }) => type as string).join(' '),
        texts: elements.flatMap(({ text }) => text ?? []) as string[],
        paths: elements.filter(({ type }) => type === 'PATH').length,
        selected: canvas.selected.length,
        commands: path?.replace(/[^A-Z]/g, ''),
      };
    });
  }

  shows(wanted: Partial<Awaited<ReturnType<Maker['drawn']>>>): Promise<unknown> {
    return waitFor(async () => {
      const now: Record<string, unknown> = await this.drawn();
      return Object.entries(wanted).every(([key, value]) => JSON.stringify(now[key]) === JSON.stringify(value));
    }, JSON.stringify(wanted)).catch(async error => {
      throw new Error(`${error.message} ${JSON.stringify(await this.drawn()).slice(0, 1000)}`);
    });
  }

  /** Opens the list of a field or of the top bar, and takes an entry. */
  async choose(selector: string, entry: string): Promise<void> {
    await this.click(`${selector} .n-base-selection`);
    await this.press(entry);
  }

  /** From the list of applications, once no other one is open. */
  async openTool(name: string): Promise<void> {
    const has = (selector: string) =>
      this.project.evaluate(
        wanted => [...document.querySelectorAll(wanted)].some(one => one.getClientRects().length > 0),
        selector,
      );
    if (await has('.kvx-modal__close')) await this.click('.kvx-modal__close');
    await waitFor(async () => !(await has('.kvx-modal__close')), 'the end of the other one');
    if (!(await has('.applications'))) await this.click('#externalAppList, [data-id="externalAppList"]');
    await this.press(name);
  }

  /** Reads what pages tell until nothing waits for that. */
  async dismiss(): Promise<void> {
    await this.press('Got it');
    const left = () => [...document.querySelectorAll('button')].some(one => one.innerText.trim() === 'Got it');
    await waitFor(async () => {
      await this.pressIfThere('Got it');
      return !(await this.project.evaluate(left));
    }, 'the end of all notices');
  }

  /** With their own buttons, the one in front first. */
  async closeDialogs(frame = this.project): Promise<void> {
    const isOpen = () => frame.evaluate(() => Boolean(document.querySelector('.n-modal-mask')));
    const areClosed = async () => !(await isOpen()) || (await this.pressIfThere('Close', frame), false);
    await waitFor(areClosed, 'the end of all dialogs');
  }

  /** Of the tab, too. */
  get id(): string {
    return new URL(this.project.url()).hostname.split('.')[0].slice(2);
  }

  /** Brings the tab to the front. */
  async show(): Promise<void> {
    const bar = await this.app.view('common');
    const { id } = this;
    await this.click(`[id="${id}"]`, bar);
    const isInFront = () => bar.evaluate(tab => document.getElementById(tab)?.ariaSelected === 'true', id);
    await waitFor(isInFront, 'the tab in front', PATIENCE);
  }

  /** Without saving, and without the mouse, which may get lost in a page that goes. */
  async close(): Promise<void> {
    const bar = await this.app.view('common');
    const close = (tab: string) => {
      const isThere = document.getElementById(tab);
      const answers = [...document.querySelectorAll<HTMLElement>('.n-modal button')];
      // A page that has crashed is asked for as well, and a job may just have ended.
      const answer = answers.find(one => ["Don't save", 'Close', 'Confirm'].includes(one.innerText.trim()));
      (answer ?? isThere?.querySelector<HTMLElement>('.nav-tab__close'))?.click();
      return !isThere;
    };
    const { id } = this;
    const isClosed = async () => {
      await new Promise(done => setTimeout(done, 200));
      return bar.evaluate(close, id);
    };
    await waitFor(isClosed, 'the end of the tab');
  }

  /** The job stands on the screen, and could be started. */
  async prepare(): Promise<void> {
    await this.press('Process');
    await this.jobStands();
  }

  async jobStands(): Promise<void> {
    const isReady = () =>
      [...document.querySelectorAll('button')].some(one => one.innerText === 'Start processing' && !one.disabled);
    await waitFor(() => this.project.evaluate(isReady), 'the job', PATIENCE);
  }

  /** Found by its cable unless another way is named. */
  async connect(machine: string, way?: 'Wi-Fi'): Promise<void> {
    await this.press('Connect');
    if (way) await this.press(way);
    await this.press(machine);
    await this.endGuides();
  }

  /** Without the dialogs. A new project looks for the machine that was used last, and may find it meanwhile. */
  async workWith({ name, ...way }: { name: string; connectIdentity: string; type: string; extId: string }) {
    const connect = async (options: object) => {
      const connector = (globalThis as any).pinia._s.get('connector');
      await connector.updateCurrentInstanceId(await connector.connectExt({ ...options, from: 'connect' }));
    };
    const isThere = async () => {
      if (await this.hasMachine(name)) return true;
      const isAsked = await this.pressIfThere('Switch');
      if (!isAsked) await this.project.evaluate(connect, way).catch(() => {});
      return false;
    };
    await waitFor(isThere, `${name} in a project`, PATIENCE);
  }

  /** Its page may just begin. */
  hasMachine(name: string): Promise<boolean> {
    return this.project
      .evaluate(wanted => {
        const { ext } = (globalThis as any).pinia._s.get('connector');
        return Boolean(ext?.connected && ext.deviceInfo.name === wanted);
      }, name)
      .catch(() => false);
  }

  /** The window is introduced with the first machine; then most machines offer a guide of their own. */
  async endGuides(): Promise<void> {
    const kind = () => this.project.evaluate(() => ext?.connected && ext.machineType);
    // The introduction tells of a laser.
    if ((await waitFor(kind, 'the machine', PATIENCE)) === 'PRINT') return;
    const bar = await this.app.view('common');
    await waitFor(() => bar.$('.driver-popover'), 'the introduction', PATIENCE);
    const hasGuide = await this.project.evaluate(() => Boolean(ext.config.guideConfig));
    // On a busy machine the guide may ask before the introduction covers it.
    let isAsked = !hasGuide;
    const isOver = async () => {
      isAsked ||= await this.pressIfThere('Later');
      if (!(await bar.$('.driver-popover'))) return isAsked;
      await this.pressIfThere(hasGuide ? 'Next' : 'Skip', bar);
      return false;
    };
    await waitFor(isOver, 'the end of the guides', PATIENCE);
    // A dialog keeps the keys until it has left. The introduction may have come right before the press on "Later".
    const isFree = async () => {
      if (await this.project.evaluate(() => !document.querySelector('.n-modal-mask'))) return true;
      await this.pressIfThere('Later');
      return false;
    };
    await waitFor(isFree, 'the end of the last dialog', PATIENCE);
  }

  /** Outlines in millimetres. */
  async draw(...paths: string[]): Promise<void> {
    await this.project.evaluate(outlines => {
      for (const path of outlines) QCanvasManager.canvas.addPathToViewport(path, '#00befe', '#00befe');
    }, paths);
  }

  async select(isAll: boolean): Promise<void> {
    await this.project.evaluate(async all => {
      const canvas = QCanvasManager.canvas;
      canvas.clearSelected();
      if (all) canvas.selectSpecDisplays(canvas.getInteractiveElements().map(({ id }) => id));
      // The panels follow a moment later; no hand is quicker.
      await new Promise(done => setTimeout(done, 200));
    }, isAll);
  }

  /** The number beside a slider of the panel. */
  parameter(name: string): Promise<string | undefined> {
    return this.project.evaluate(
      field => document.querySelector<HTMLInputElement>(`[data-name="${field}"] input`)?.value,
      name,
    );
  }

  async setParameter(name: string, value: string): Promise<void> {
    await this.fill(`[data-name="${name}"] input`, value);
    await this.keys('Enter');
    await waitFor(async () => (await this.parameter(name)) === value, `${name} ${value}`);
  }

  /** From the drawing to the machine, which has the job then. */
  async start(): Promise<void> {
    await this.prepare();
    // A page that was just loaded looks for its machine first.
    await waitFor(() => this.project.evaluate(() => Boolean(ext?.connected)), 'the machine', PATIENCE);
    await this.press('Start processing');
  }
}
