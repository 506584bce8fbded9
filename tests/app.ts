import { type ChildProcess, spawn } from 'node:child_process';
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { get } from 'node:http';
import { createServer, type AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { dirname, join, resolve } from 'node:path';
import puppeteer, { type Browser, type CDPSession, type Frame, type Page } from 'puppeteer-core';
import { findBrowser } from '../src/host/shell/find-browser';
import { AGREEMENT_VERSION } from '../src/protocol/agreement';
import type { ServiceSettings } from '../src/protocol/services';

const dist = resolve(process.env.LOOMWORK_DIST ?? 'dist');

/** The application takes its way with a window, on any machine. */
const unseenBrowser = () => ({
  LOOMWORK_BROWSER: resolve('tests/helpers/unseen-browser.sh'),
  LOOMWORK_UNSEEN_BROWSER: findBrowser(),
});

const freePort = () =>
  new Promise<number>(done => {
    const server = createServer().listen(0, '127.0.0.1', () => {
      const { port } = server.address() as AddressInfo;
      server.close(() => done(port));
    });
  });

const pause = (delay: number) => new Promise<undefined>(done => setTimeout(done, delay));

export const waitFor = async <T>(find: () => T | Promise<T>, what: string, limit = 20_000): Promise<NonNullable<T>> => {
  const end = Date.now() + limit;
  for (;;) {
    const found = await find();
    if (found) return found;
    if (Date.now() > end) throw new Error(`Waited in vain for ${what}.`);
    await pause(30);
  }
};

export interface StartOptions {
  /** A folder that stays; otherwise a fresh one that goes with the application. */
  dataFolder?: string;
  args?: string[];
  /** Starts with `--headless`, as a computer without a display would; otherwise only the browser knows of that. */
  headless?: boolean;
  /** Someone who has never been here, and is welcomed. */
  newcomer?: boolean;
  /** As in a terminal of its own, where Ctrl+C reaches all that was started in it. */
  ownGroup?: boolean;
  /** The online services it knows; without them it is offline. */
  services?: ServiceSettings;
  /** Where its window is seen; otherwise nowhere. */
  display?: string;
}

/** As if the user had accepted the agreement at an earlier start, and left a window of this size. */
const prepareSettings = (dataFolder: string) => {
  const file = join(dataFolder, 'qarro-loomwork/config.json');
  mkdirSync(dirname(file), { recursive: true });
  const accepted = { no_prompt_again: true, current_version: AGREEMENT_VERSION };
  const settings = existsSync(file) ? (JSON.parse(readFileSync(file, 'utf8')) as object) : {};
  writeFileSync(file, JSON.stringify({ lastMainSize: { width: 1440, height: 900 }, ...settings, ...accepted }));
};

/** As if the user had been led through the application at an earlier start. */
const endGuide = (dataFolder: string) => {
  const file = join(dataFolder, 'qarro-loomwork/Local Storage/storage.json');
  mkdirSync(dirname(file), { recursive: true });
  const stored = existsSync(file) ? (JSON.parse(readFileSync(file, 'utf8')) as object) : {};
  const seen = {
    finishGuide: JSON.stringify({ version: '1.0.0', type: 'project' }),
    BATCH_TEMPLATE_TOOLTIPS_SHOW: 'false',
  };
  writeFileSync(file, JSON.stringify({ ...seen, ...stored }));
};

const nameServices = (dataFolder: string, settings: ServiceSettings) => {
  const file = join(dataFolder, 'kvx/services.json');
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, JSON.stringify(settings));
};

/** On a busy computer the browser goes on for seconds after its host, and writes. */
const isUsed = (folder: string): boolean =>
  readdirSync('/proc').some(name => {
    try {
      return /^\d+$/.test(name) && readFileSync(`/proc/${name}/cmdline`, 'utf8').includes(folder);
    } catch {
      // It has just ended.
      return false;
    }
  });

/** The running application, without a display. Its built form must be there: `npm run build`. */
export class App {
  static readonly running = new Set<App>();
  output = '';
  #downloads?: string;

  private constructor(
    readonly host: ChildProcess,
    readonly dataFolder: string,
    private readonly keepsData: boolean,
    private readonly browserURL: string,
  ) {
    const keep = (chunk: Buffer) => (this.output += chunk.toString());
    host.stdout?.on('data', keep);
    host.stderr?.on('data', keep);
    App.running.add(this);
    host.once('exit', () => App.running.delete(this));
  }

  browser!: Browser;
  /** The window's own page, which holds the frames of all views. */
  page!: Page;

  static async start({
    dataFolder,
    args = [],
    headless = false,
    newcomer = false,
    ownGroup = false,
    services,
    display,
  }: StartOptions = {}): Promise<App> {
    const folder = dataFolder ?? mkdtempSync(join(tmpdir(), 'loomwork-test-'));
    const port = await freePort();
    if (!headless) prepareSettings(folder);
    if (!newcomer) endGuide(folder);
    if (services) nameServices(folder, services);
    const host = App.spawn(
      folder,
      [`--remote-debugging-port=${port}`, ...(headless ? ['--headless'] : []), ...args],
      ownGroup,
      display,
    );
    const app = new App(host, folder, dataFolder !== undefined, `http://127.0.0.1:${port}`);
    try {
      await app.connect();
    } catch (error) {
      await app.close();
      throw new Error(`The application did not start.\n${app.output}`, { cause: error });
    }
    return app;
  }

  /**
   * Lets go of the earlier connection first: one whose page has crashed can keep the next page from loading. Frames
   * that a test holds go on in the new one.
   */
  async connect(): Promise<void> {
    await this.browser?.disconnect().catch(() => undefined);
    const { browserURL } = this;
    this.browser = await waitFor(
      () => puppeteer.connect({ browserURL, defaultViewport: null }).catch(() => undefined),
      'the browser',
      60_000,
    );
    this.page = await waitFor(
      async () => (await this.browser.pages()).find(page => page.url().startsWith('http://loomwork.localhost')),
      'the window',
    );
    if (this.#downloads) await this.saveInto(this.#downloads);
  }

  /** Starts the host with a data folder, as a second start would. */
  static spawn(dataFolder: string, args: string[], ownGroup = false, display?: string): ChildProcess {
    const main = join(dist, 'host/main.js');
    if (!existsSync(main)) throw new Error('Build the application first: npm run build');
    return spawn(
      process.execPath,
      ['--enable-source-maps', main, '--verbose', `--user-data-dir=${dataFolder}`, ...args],
      {
        // Nothing may depend on where it is started.
        cwd: tmpdir(),
        detached: ownGroup,
        env: {
          ...process.env,
          LOOMWORK_ROOT: resolve('.'),
          LOOMWORK_DIST: dist,
          ...(display ? { DISPLAY: display } : !args.includes('--headless') && unseenBrowser()),
        },
      },
    );
  }

  /** The frame as the current connection knows it, whenever it is used. */
  #follow(frame: Frame): Frame {
    const idOf = (one: Frame) => (one as unknown as { _id: string })._id;
    const id = idOf(frame);
    return new Proxy(frame, {
      get: (known, name) => {
        const now = this.page.frames().find(one => idOf(one) === id) ?? known;
        const value: unknown = Reflect.get(now, name, now);
        return typeof value === 'function' ? value.bind(now) : value;
      },
    });
  }

  /** The window's frames. */
  frames(): Frame[] {
    return this.page.frames().map(frame => this.#follow(frame));
  }

  /** One of them. The driver sometimes loses one that changes its process; a new connection knows it. */
  async frame(isWanted: (frame: Frame) => boolean, what: string): Promise<Frame> {
    let patience = Date.now() + 2000;
    const find = async () => {
      const frame = this.page.frames().find(isWanted);
      if (frame) return this.#follow(frame);
      if (Date.now() > patience) {
        await this.connect();
        patience = Date.now() + 2000;
      }
      return undefined;
    };
    return waitFor(find, what);
  }

  /** What a page answers, if it does. From a frame that the driver has lost nothing comes until it connects anew. */
  async ask<T>(frame: Frame | undefined, read: () => T): Promise<Awaited<T> | undefined> {
    if (!frame) return undefined;
    const silence = Symbol();
    const answer = await Promise.race([
      frame.evaluate(read).catch(() => undefined),
      new Promise<typeof silence>(done => setTimeout(done, 3000, silence)),
    ]);
    if (answer !== silence) return answer as Awaited<T> | undefined;
    await this.connect();
    return undefined;
  }

  /** The page of a view, by the view's name or id, as soon as its bridge is there. */
  async view(name: string): Promise<Frame> {
    const isWanted = (frame: Frame) => {
      const label = /^http:\/\/([^.]+)\.loomwork\.localhost/.exec(frame.url())?.[1] ?? '';
      return frame.parentFrame() === this.page.mainFrame() && (label === name || label.slice(2) === name);
    };
    const isReady = () => document.readyState !== 'loading' && 'HxApi' in window;
    const find = async () => {
      const frame = await this.frame(isWanted, 'its frame');
      return (await this.ask(frame, isReady)) ? frame : undefined;
    };
    return waitFor(find, `the view "${name}"`).catch(error => {
      throw new Error(`${error.message}\n${this.output}`);
    });
  }

  /** The pages of all open projects. One that waits for its tab is none. */
  projects(): Frame[] {
    const idOf = (frame: Frame) => /^http:\/\/p-([^.]+)/.exec(frame.url())?.[1];
    return this.frames().filter(frame => this.output.includes(`=> view has its tab ${idOf(frame)}`));
  }

  /** The page of the first project that isn't among those, as soon as one can draw in it. */
  async editor(known: ReadonlySet<string> = new Set()): Promise<Frame> {
    const isReady = () =>
      Boolean(document.querySelector('#canvasContainer canvas') && !document.querySelector('#loading')) &&
      'kvxStores' in window &&
      !kvxStores.project.projectLoading;
    let patience = Date.now() + 15_000;
    const find = async () => {
      // The frame that is there at first may give way to another one.
      const frame = this.projects().find(one => !known.has(one.url()));
      if (await this.ask(frame, isReady)) return frame;
      if (Date.now() > patience) {
        await this.connect();
        patience = Date.now() + 15_000;
      }
      return undefined;
    };
    return waitFor(find, 'the editor', 120_000);
  }

  /** Opens a new project tab's view and gives its page. */
  async openProject(): Promise<Frame> {
    const bar = await this.view('common');
    const { id } = await bar.evaluate(() => HxApi.postMessageToMain('MAIN_PROCESS:AddNewView', {}));
    return this.view(id);
  }

  /** Resolves when the launch screen has gone and the views are free. */
  async launched(): Promise<void> {
    await waitFor(() => this.output.includes('=> Launch window closed'), 'the end of the launch screen', 60_000);
  }

  /** Gives the window's content this size. */
  async resize(width: number, height: number): Promise<void> {
    const session = await this.page.createCDPSession();
    const { windowId } = await session.send('Browser.getWindowForTarget');
    const inner = await this.page.evaluate(() => [window.outerWidth - innerWidth, window.outerHeight - innerHeight]);
    await session.send('Browser.setWindowBounds', {
      windowId,
      bounds: { width: width + inner[0], height: height + inner[1] },
    });
    await waitFor(() => this.page.evaluate(w => innerWidth === w, width), 'the new size');
  }

  /** The browser's processes, its own first. */
  async processes(): Promise<number[]> {
    const session = await this.browser.target().createCDPSession();
    const { processInfo } = await session.send('SystemInfo.getProcessInfo');
    return processInfo.map(({ id }) => id);
  }

  /** For whoever wants to see what a test sees: a picture in the folder that the variable LOOK names. */
  async look(name: string): Promise<void> {
    if (!process.env.LOOK) return;
    await pause(600);
    mkdirSync(process.env.LOOK, { recursive: true });
    await this.page.screenshot({ path: `${process.env.LOOK}/${name}.png` });
  }

  /** What whoever finds out why a test has failed wants to see, in the same folder. */
  async keepTraces(name: string): Promise<void> {
    const folder = process.env.LOOK;
    if (!folder) return;
    mkdirSync(folder, { recursive: true });
    writeFileSync(join(folder, `${name}.log`), this.output);
    await this.look(name);
  }

  /** Answers every save dialog with this folder and the proposed name. */
  async saveInto(folder: string): Promise<void> {
    this.#downloads = folder;
    const session = await this.browser.target().createCDPSession();
    await session.send('Browser.setDownloadBehavior', { behavior: 'allow', downloadPath: folder, eventsEnabled: true });
  }

  /** Lets the page process of a view die. */
  async crash(name: string): Promise<void> {
    const frame = await this.view(name);
    const { client } = frame as unknown as { client: CDPSession };
    // The page can't answer any more.
    client.send('Page.crash').catch(() => {});
  }

  /** Sends a request to the host as any program on this computer could; gives the status. */
  async request(path: string, headers: Record<string, string>): Promise<number> {
    const commandLine = readFileSync(`/proc/${(await this.processes())[0]}/cmdline`, 'utf8');
    const port = /127\.0\.0\.1:(\d+)/.exec(commandLine)![1];
    return new Promise((done, fail) => {
      get({ host: '127.0.0.1', port, path, headers }, response => {
        response.resume();
        done(response.statusCode!);
      }).on('error', fail);
    });
  }

  exited(): Promise<number | null> {
    const { host } = this;
    if (host.exitCode !== null || host.signalCode !== null) return Promise.resolve(host.exitCode);
    return new Promise(done => host.once('exit', done));
  }

  async close(): Promise<void> {
    this.host.kill('SIGTERM');
    const timer = setTimeout(() => this.host.kill('SIGKILL'), 15_000);
    await this.exited();
    clearTimeout(timer);
    await this.browser?.disconnect().catch(() => {});
    await waitFor(() => !isUsed(this.dataFolder), 'the end of the browser').catch(console.warn);
    if (!this.keepsData) rmSync(this.dataFolder, { recursive: true, force: true });
  }
}
