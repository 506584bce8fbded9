import type { Frame } from 'puppeteer-core';
import type { SerialSide } from '../../simulator/machine';
import { App, type StartOptions, waitFor } from '../app';

const PATIENCE = 60_000;

/** Presses the control with this text or label, if it is there and can be pressed. */
const pressNow = (wanted: string): boolean => {
  const isMeant = (one: HTMLElement) =>
    one.innerText.trim() === wanted ||
    one.getAttribute('aria-label') === wanted ||
    (one.matches('.machine-row') && one.innerText.includes(wanted));
  const controls = document.querySelectorAll<HTMLButtonElement>(
    'button, [role=tab], .n-base-select-option, .scheme-option',
  );
  const control = [...controls].findLast(one => isMeant(one) && one.getClientRects().length > 0 && !one.disabled);
  // A press is what tells the page to take over a number that was just typed.
  control?.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
  control?.click();
  return Boolean(control);
};

/** Someone who makes a piece in one project: presses what a page shows, and reads it. */
export class Maker {
  private constructor(
    readonly app: App,
    readonly project: Frame,
  ) {}

  /** In the first project of an application that finds the machine at the end of this cable. */
  static async start({ cable, ...options }: StartOptions & { cable?: SerialSide } = {}): Promise<Maker> {
    if (cable) process.env.LOOMWORK_SERIAL_PORTS = (await cable.plug()).folder;
    const app = await App.start(options);
    try {
      await app.resize(1440, 900);
      await app.launched();
      return await Maker.begin(app);
    } catch (error) {
      await app.close();
      throw error;
    }
  }

  /** In a new tab. */
  static async begin(app: App): Promise<Maker> {
    const before = new Set(app.projects().map(frame => frame.url()));
    const home = await app.view('home');
    await home.evaluate(() => HxApi.postMessageToMain('COMMON_VIEW:PrepareAddNewTab', undefined, 60_000));
    return Maker.of(app, before);
  }

  /** In the tab that is there, or in the one that comes besides those. */
  static async of(app: App, before: ReadonlySet<string> = new Set()): Promise<Maker> {
    return new Maker(app, await app.editor(before));
  }

  /** As soon as it can be pressed. */
  async press(name: string, frame = this.project): Promise<void> {
    await waitFor(() => frame.evaluate(pressNow, name), `the control “${name}”`, PATIENCE);
  }

  async sees(text: string, frame = this.project): Promise<void> {
    const has = (wanted: string) => document.body.innerText.includes(wanted);
    await waitFor(() => frame.evaluate(has, text), `“${text}”`, PATIENCE);
  }

  /** Opens the list of a field or of the top bar, and takes an entry. */
  async choose(field: string, entry: string): Promise<void> {
    const open = (selector: string) => {
      const isOpen = [...document.querySelectorAll('.n-base-select-menu')].some(menu => menu.getClientRects().length);
      if (!isOpen) document.querySelector<HTMLElement>(`${selector} .n-base-selection`)?.click();
    };
    const choose = async () => {
      await this.project.evaluate(open, field);
      return this.project.evaluate(pressNow, entry);
    };
    await waitFor(choose, entry, PATIENCE);
  }

  /** Reads what pages tell until nothing waits for that. */
  async dismiss(): Promise<void> {
    await this.press('Got it');
    const left = () => [...document.querySelectorAll('button')].some(one => one.innerText.trim() === 'Got it');
    await waitFor(async () => {
      await this.project.evaluate(pressNow, 'Got it');
      return !(await this.project.evaluate(left));
    }, 'the end of all notices');
  }

  /** Brings the tab to the front. */
  async show(): Promise<void> {
    const bar = await this.app.view('common');
    const id = new URL(this.project.url()).hostname.split('.')[0]!.slice(2);
    await bar.evaluate(tab => document.getElementById(tab)!.click(), id);
    const isInFront = () => bar.evaluate(tab => document.getElementById(tab)?.ariaSelected === 'true', id);
    await waitFor(isInFront, 'the tab in front', PATIENCE);
  }

  /** The job stands on the screen, and could be started. */
  async prepare(): Promise<void> {
    await this.press('Process');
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
    await this.sees('Framing');
  }

  /** The window is introduced with the first machine, and each offers its own guide at its first connection. */
  async endGuides(): Promise<void> {
    const bar = await this.app.view('common');
    const end = async () =>
      (await this.project.evaluate(pressNow, 'Later')) || (await bar.evaluate(pressNow, 'Next'), false);
    await waitFor(end, 'the end of the guides', PATIENCE);
  }

  /** Outlines in millimetres. */
  async draw(...paths: string[]): Promise<void> {
    await this.project.evaluate(outlines => {
      const { canvas } = (globalThis as any).QCanvasManager;
      for (const path of outlines) canvas.addPathToViewport(path, '#00befe', '#00befe');
    }, paths);
  }

  async select(isAll: boolean): Promise<void> {
    await this.project.evaluate(async all => {
      const { canvas } = (globalThis as any).QCanvasManager;
      canvas.clearSelected();
      if (all) canvas.selectSpecDisplays(canvas.getInteractiveElements().map(({ id }: { id: string }) => id));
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
    // Fields move while a panel fills: whoever sees no cursor clicks again.
    const click = async () => {
      const input = await this.project.$(`[data-name="${name}"] input`);
      await input?.click({ count: 3 });
      return input?.evaluate(field => field === document.activeElement);
    };
    await waitFor(click, name, PATIENCE);
    await this.app.page.keyboard.type(value);
    await this.app.page.keyboard.press('Enter');
    await waitFor(async () => (await this.parameter(name)) === value, `${name} ${value}`);
  }

  /** From the drawing to the machine, which has the job then. */
  async start(): Promise<void> {
    await this.prepare();
    await this.press('Start processing');
  }
}
