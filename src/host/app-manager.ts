import { spawn } from 'node:child_process';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { SHELL_CHANNELS } from '@/protocol/channels';
import packageJson from '../../package.json';
import { Agreement } from './agreement';
import { moduleVersion } from './compute/module-file';
import { DeveloperPages } from './developer-pages';
import { endProcess } from './end-process';
import { dataFolder, setDataFolder } from './files/data-paths';
import { exists } from './files/exists';
import { fontFolders } from './files/system-fonts';
import type { SecondStart } from './instance-lock';
import { JsonStore } from './json-store';
import { keepAwake } from './keep-awake';
import { LaunchScreen } from './launch-screen';
import { MenuManager } from './menu-manager';
import { readServiceSettings } from './online/service-settings';
import { type OpenedBrowser, settingsFile } from './open-browser';
import { PageServer } from './page-server';
import { checkPageStorage, createPageStorage } from './page-storage';
import { paths } from './paths';
import { registerRequests } from './requests';
import { RequestServer } from './request-server';
import { services } from './services';
import { Shell } from './shell/shell';
import { askAboutSilentTabBar } from './silent-tab-bar';
import { hasSwitch, parseE2EArguments, startArguments } from './start-arguments';
import { describeStartFailure } from './start-failure';
import { TextManager } from './text-manager';
import { finishLogging, loadLogFilter, logFilter, registerLogging, wantedLevel } from './logging';
import { openLink } from './open-externally';
import { OpenRequests } from './open-requests';
import { ProcessManager } from './process-manager';
import { finishReporting, startChildSpan, startReporting } from './reporting';
import { resourceUpdates } from './updates';
import { WindowManager } from './window-manager';

const QUIT_LIMIT = 10_000;
/** A computer that shuts down is busy, and systems wait longer than this. */
const SHUTDOWN_LIMIT = 30_000;
const ANSWER_LIMIT = 3000;

const startTime = performance.now();
const sinceStart = () => Math.round(performance.now() - startTime);

/** One for the life of the process: it starts, owns and ends everything else. */
export class AppManager {
  readonly version = packageJson.version;
  readonly isHeadless = hasSwitch('--headless');
  readonly e2eArgs = parseE2EArguments(startArguments);
  readonly store = new JsonStore(settingsFile);
  readonly pageStorage = createPageStorage();
  readonly developerPages = new DeveloperPages(this.store, place => this.agreesToPages(place));
  readonly i18nManager = new TextManager();
  readonly menuManager = new MenuManager();
  readonly ipc = new RequestServer();
  private readonly agreement = new Agreement(this.store, this.ipc);
  readonly disposeHandlers: (() => unknown)[] = [];
  /** Run at quit; each answers whether quitting may go on. */
  readonly disposeBeforeQuitHandlers = new Set<() => unknown>();
  readonly server: PageServer;
  winManager!: WindowManager;
  processManager: ProcessManager | undefined;
  shell!: Shell;

  readonly openRequests = new OpenRequests(
    (channel, target) => this.sendMsgToCommon(channel, target),
    () => void this.winManager?.restoreMain(),
  );
  isStarting = false;
  private ending = false;
  /** The user, about a tab bar that is silent. */
  private isAsking = false;

  constructor(private readonly browser: OpenedBrowser) {
    loadLogFilter();
    setDataFolder(paths.data);
    this.server = new PageServer(browser.socket, {
      ipc: this.ipc,
      storage: this.pageStorage,
      hasKey: () => this.shell.hasKey,
      developerPages: () => this.developerPages.place(),
      // Process after process is made, one at a time; all else waits for the tab bar's, so it comes first and alone.
      frames: () => this.shell.frameStates.filter(({ id }) => id === 'common'),
      reportsErrors: Boolean(readServiceSettings(paths.data).errorReports?.address),
      environment: () => ({
        appDataPath: dataFolder(),
        buildResources: paths.buildResources,
        version: this.version,
        isDev: false,
        platform: process.platform,
        arch: process.arch,
        algorithmVersion: moduleVersion(),
        kvxPcLocalPathExist: this.developerPages.areShown,
        logFilter: logFilter(),
        logLevel: wantedLevel(),
        services: readServiceSettings(paths.data),
      }),
    });
    const served = [paths.data, paths.unpacked, paths.buildResources, ...fontFolders(process.platform)];
    for (const folder of served) this.server.places.addFolder(folder);
    for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const)
      process.on(signal, () => void this.quit({ keepLimit: SHUTDOWN_LIMIT }));
  }

  async run(): Promise<void> {
    this.shell = new Shell(this.browser, this.server.key);
    this.shell.on('exit', () => void this.browserEnded(this.browser.executable));
    this.shell.on('close', () => void this.closeMainWindow());
    this.shell.on('link', openLink);
    this.shell.on('child-gone', details => console.warn('=> app:child-process-gone', details));
    this.winManager = new WindowManager(this.store, this.shell, this.server, this.isHeadless);
    console.log('=> app ready', sinceStart());

    // The data may be another computer's, which works with it.
    if (!this.browser.startFailure) {
      const tasks = await Promise.allSettled([
        startReporting(),
        this.clearUserCacheData(),
        ...resourceUpdates.map(update => update()),
      ]);
      console.log('=> app setup done.', tasks);
    }
    await this.start();
    void checkPageStorage();
    console.log('=> frame ready', sinceStart());
  }

  async start(): Promise<void> {
    if (this.isStarting) return;
    this.isStarting = true;
    const span = startChildSpan({ name: 'app:main:createWindow' });
    try {
      if (this.browser.startFailure) throw this.browser.startFailure as Error;
      console.log('=> start check privacy protocol');
      const accepted = await this.checkPrivacyProtocol();
      console.log('=> end check privacy protocol', { accepted });
      span.setAttribute('protocol', accepted);
      if (!accepted) return await this.exit();
      console.log('=> start init main window.');
      await this.initMainWindow();
      console.log('=> end init main window.');
    } catch (error) {
      console.error('=> Error during app start:', error);
      span.setAttribute('error', String(error));
      await this.tellStartFailure(error);
      await this.exit(1);
    } finally {
      this.isStarting = false;
      span.end();
    }
  }

  /** Nobody looks into a terminal when a window fails to come. */
  private async tellStartFailure(error: unknown): Promise<void> {
    const text = describeStartFailure(error);
    console.error(text);
    if (!this.isHeadless) await this.shell.ask({ title: 'Loomwork can’t start', text, answers: ['Quit'] });
  }

  async checkPrivacyProtocol(): Promise<boolean> {
    if (!this.e2eArgs.forceShowPrivacyProtocol && (this.isHeadless || this.agreement.isAccepted)) {
      console.log('=> No need to prompt for privacy protocol');
      return true;
    }
    return this.agreement.ask(this.winManager);
  }

  initIPCEvents(): void {
    registerLogging(this);
    registerRequests(this);
    this.processManager = new ProcessManager(this);
    // A tab bar that has been loaded again doesn't know it.
    this.ipc.on(SHELL_CHANNELS.MAIN_WINDOW_LOADED, () => this.winManager.viewManager.tellFullScreen());
    for (const service of services) {
      const dispose = service(this);
      if (dispose) this.disposeHandlers.push(dispose);
    }
    this.disposeHandlers.push(() => this.ipc.dispose());
  }

  async initMainWindow(): Promise<void> {
    this.initIPCEvents();
    const launch = new LaunchScreen(this.winManager.createLaunch(), this.ipc, {
      loaded: () => console.log('=> Main window loaded', sinceStart()),
      cancelled: () => {
        console.log('=> terminate On Launch');
        void this.exit();
      },
    });
    const main = this.winManager.createMain();
    void this.winManager.viewManager.commonView?.connects().then(() => console.log('=> Tab bar answers', sinceStart()));
    await main;
    await launch.left;
    console.log('=> Launch window closed');
    launch.end();
    // The browser knows every desktop, but asks only while its window is seen.
    this.shell.keepAwake();
    keepAwake();
    this.updateMenu();
    this.winManager.viewManager.setTopView(this.winManager.viewManager.currentId);
  }

  updateMenu(): void {
    const { viewManager } = this.winManager;
    this.menuManager.updateMenu({
      viewManager,
      i18nManager: this.i18nManager,
      quit: () => void this.closeMainWindow(),
    });
  }

  /**
   * The tab bar closes the projects first and then asks to quit. One that is dead can't hold the window open. True when the
   * application ends, false when the user stays.
   */
  async closeMainWindow(): Promise<boolean> {
    if (this.agreement.refuse) this.agreement.refuse();
    else if (this.isStarting || !this.winManager.hasMain) await this.exit();
    else await this.askToQuit();
    return this.ending;
  }

  private async askToQuit(): Promise<void> {
    const { commonView } = this.winManager.viewManager;
    if (await commonView?.answers(ANSWER_LIMIT)) {
      // How long it takes is the user's affair. A tab bar that goes meanwhile has its end told elsewhere.
      await commonView?.sendToWebContent({ eventName: 'StartToDeleteViews' }, 0).catch(() => {});
      return;
    }
    if (this.isAsking || this.ending) return;
    this.isAsking = true;
    const choice = await askAboutSilentTabBar(this.shell, this.i18nManager);
    this.isAsking = false;
    if (choice === 'quit') await this.quit();
    else await this.winManager.viewManager.restartCommonView();
  }

  private sendMsgToCommon(channel: string, ...args: unknown[]): void {
    this.winManager.viewManager.commonView?.sendToChannel(channel, ...args);
  }

  /** False when this instance is about to end. */
  openByCommandLine(start: SecondStart): boolean {
    if (!this.ending) this.openRequests.openByCommandLine(start);
    return !this.ending;
  }

  /** Starts again with the same arguments once everything has ended. */
  restart(): Promise<void> {
    const args = [
      ...process.execArgv,
      process.argv[1],
      ...startArguments.filter(argument => argument !== '--relaunch'),
      '--relaunch',
    ];
    const startAgain = () => spawn(process.execPath, args, { detached: true, stdio: 'ignore' }).unref();
    return this.quit({ last: startAgain });
  }

  /** Ends the application the orderly way: unsaved work first, then disposers and tasks that may take a moment. */
  async quit({ last, keepLimit }: { last?: () => void; keepLimit?: number } = {}): Promise<void> {
    if (this.ending) return;
    this.ending = true;
    console.log('=> app will quit');
    this.processManager?.close();
    await this.winManager?.viewManager.keepWork(keepLimit);
    this.winManager?.viewManager.closeAllViews();
    const disposed = this.dispose();
    const limit = new Promise(settle => setTimeout(settle, QUIT_LIMIT).unref());
    await Promise.race([Promise.all([disposed, this.willQuitTasks()]), limit]);
    await this.end(0, last);
  }

  /** Ends the application at once. */
  async exit(code = 0): Promise<void> {
    if (this.ending) return;
    this.ending = true;
    await this.end(code);
  }

  async willQuitTasks(): Promise<boolean> {
    for (const task of this.disposeBeforeQuitHandlers) {
      try {
        if ((await task()) === false) return false;
      } catch (error) {
        console.error('=> willQuitTasks error', error);
        return false;
      }
    }
    return true;
  }

  /** Settles when all have ended: a machine that still shows the way round a job is told to stop. */
  async dispose(): Promise<void> {
    console.log('=> dispose app manager');
    const end = async (dispose: () => unknown) => {
      try {
        await dispose();
      } catch (error) {
        console.error('=> dispose error', error);
      }
    };
    await Promise.all(this.disposeHandlers.splice(0).map(end));
  }

  private async agreesToPages(place: string): Promise<boolean> {
    const title = 'Load Loomwork’s pages from elsewhere?';
    const text = `A file names "${place}" in their place. What lies there could do all that Loomwork can, also with your files and machines. Go on only if you develop these pages yourself.`;
    return !this.isHeadless && (await this.shell.ask({ title, text, answers: ['Load them', 'Cancel'] })) === 0;
  }

  private async browserEnded(executable: string) {
    if (this.ending || this.shell.isOpen) return this.quit();
    const { DISPLAY, WAYLAND_DISPLAY } = process.env;
    const hasDisplay = this.isHeadless || process.platform !== 'linux' || DISPLAY || WAYLAND_DISPLAY;
    console.error(
      hasDisplay
        ? `Loomwork’s window could not be opened: ${executable} ended at once.`
        : 'Loomwork’s window needs a display. Without one, start it with --headless.',
    );
    await this.exit(1);
  }

  private async clearUserCacheData() {
    await rm(paths.smartFill, { recursive: true, force: true }).catch(error =>
      console.error('=> delSmartFillData', error),
    );
    // What a kill has left in the middle of a save or of handing a file over.
    await rm(join(paths.data, 'temp'), { recursive: true, force: true }).catch(error =>
      console.error('=> delete temporary files', error),
    );
  }

  private async end(code: number, last?: () => void) {
    // Pages keep things until they end. A disk that doesn't answer by then would hold this process, too.
    const written = Promise.all([this.store.flush(), this.shell?.quit()])
      .then(() => this.pageStorage.flush())
      .then(() => exists(paths.userData));
    await endProcess(code, written, () => {
      this.server.close();
      console.log('=> app quit', { exitCode: code });
      last?.();
      return Promise.allSettled([finishReporting(), finishLogging()]);
    });
  }
}
