import { waitFor } from '../../app';
import { Maker } from '../maker';
import type { Random } from '../random';
import { findModelInCopy, hasDrawingInCopy } from '../recovery-copy';
import type { Computer, Press } from './computer';
import { CableSite, type Site } from './site';

/** How soon a machine hears an order, also while tests keep the processors busy. */
const SOON = 1000;

export type State = 'IDLE' | 'START_PROCESS' | 'PAUSE_PROCESS' | 'FRAME_WORKING';

/** A project that works with a machine, on one of the computers. */
export class Bench {
  maker!: Maker;
  hasCrashed = false;
  /** What was begun here, and is steered from here. */
  readonly jobs = new Set<string>();

  constructor(
    readonly site: Site,
    readonly computer: Computer,
  ) {}

  get name(): string {
    return this.site.name;
  }
  get id(): string {
    return this.maker.id;
  }
  get waiting(): string[] {
    return this.site.waiting.filter(job => this.jobs.has(job));
  }

  /** What the machine does for this project, or that it works for another one. */
  get state(): State | 'ELSEWHERE' {
    const { site } = this;
    const { status } = site.machine.work.status;
    if (site.isAtWork) return this.jobs.has(site.job) ? (status as State) : 'ELSEWHERE';
    return status === 'FRAME_WORKING' ? status : 'IDLE';
  }

  /** An order has been given: the machine itself says whether it has arrived. */
  async reaches(...wanted: State[]): Promise<void> {
    const before = this.state;
    await this.sees(() => wanted.includes(this.state as State), `${wanted} after ${before}`);
  }
  async sees(isTrue: () => boolean, what: string): Promise<void> {
    await waitFor(isTrue, `${this.name}: ${what}`, SOON);
  }

  /** With the computer, whose window is introduced to its first machine. */
  async beginWithComputer(): Promise<void> {
    const { site, computer } = this;
    // Only one computer has the cables.
    process.env.LOOMWORK_SERIAL_PORTS = '/nowhere';
    const cable = site instanceof CableSite ? site.side : undefined;
    this.maker = await Maker.start({ cable, dataFolder: computer.disk?.folder });
    computer.app = this.maker.app;
    await this.maker.draw('M50 50H60V60H50Z');
    await this.maker.connect(site.name, site.type === 'WIFI' ? 'Wi-Fi' : undefined);
    // From then on the list can be read without being opened.
    await computer.showList(true);
    await computer.showList(false);
  }

  /** In a project of its own. */
  async begin(): Promise<void> {
    const { app, tabBar } = this.computer;
    // It would lie over the questions of the new project.
    await this.computer.showList(false);
    this.maker = await Maker.begin(app);
    this.hasCrashed = false;
    await this.maker.draw('M50 50H60V60H50Z');
    // Where the job of another project has gone is told once.
    await this.maker.pressIfThere('Got it', await tabBar());
    await this.workWith(this.site);
  }

  async workWith(site: Site): Promise<void> {
    const { app } = this.computer;
    const { name, address: connectIdentity, type, model: extId } = site;
    await this.maker.workWith({ name, connectIdentity, type, extId });
    const isKept = async () =>
      (await findModelInCopy(app, this.id)) === extId && (await hasDrawingInCopy(app, this.id));
    await waitFor(isKept, `${this.name} and the drawing in the project’s copy`);
  }

  isConnected = (): Promise<boolean> => this.maker.hasMachine(this.site.name);

  isVisible = (selector: string): Promise<boolean> =>
    this.maker.project.evaluate(wanted => Boolean(document.querySelector(wanted)?.checkVisibility()), selector);

  /** Where the order is given: on the job's own screens, if they are there, or in the list. */
  async order(random: Random, selector: string, label: string, press: Press = 'click'): Promise<'page' | 'list'> {
    if (!this.hasCrashed && random.chance()) {
      await this.computer.showList(false);
      await this.maker.show();
      if (await this.isVisible(selector)) {
        await this.maker[press](selector);
        return 'page';
      }
    }
    await this.computer.pressInList(this.site.job, label, press);
    return 'list';
  }

  async answer(where: 'page' | 'list', label: string): Promise<void> {
    const page = where === 'page' ? this.maker.project : await this.computer.tabBar();
    // The buttons behind the question may have the same names.
    await waitFor(() => page.$('.n-modal'), 'the question');
    await this.maker.press(label, page);
  }

  /** From the screens of a job to the drawing. */
  async showDrawing(): Promise<void> {
    await this.computer.showList(false);
    await this.maker.show();
    const isThere = async () => {
      for (const way of ['OK', 'Minimize', 'Back']) await this.maker.pressIfThere(way);
      return !(await this.isVisible('#processing-container'));
    };
    await waitFor(isThere, 'the drawing');
  }

  /** A page that was busy may bring up the screens of a job that has ended only now. */
  async pressOnDrawing(control: string): Promise<void> {
    const isPressed = async () => {
      await this.showDrawing();
      return this.maker.pressIfThere(control);
    };
    await waitFor(isPressed, `“${control}” on the drawing`);
  }

  async close(): Promise<void> {
    await this.computer.showList(false);
    await this.maker.close();
  }
}
