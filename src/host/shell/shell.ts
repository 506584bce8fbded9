import { EventEmitter } from 'node:events';
import {
  type Bounds,
  type FilePicker,
  type FrameState,
  type MenuItem,
  type Question,
  SHELL_ORIGIN,
  type ShellPage,
  type ShellPageMessage,
  TELL_HOST,
} from '@/protocol/shell-page';
import type { BrowserConnection } from './browser-connection';
import { BrowserTargets, type TargetInfo } from './browser-targets';
import { BrowserWindow } from './browser-window';
import { type FrameProcess, readFrameProcesses } from './frame-processes';
import { guard } from './guard-foreign-frame';
import type { RunningBrowser } from './launch-browser';
import { pathOfChosen, pathOfDropped } from './paths-of-files';
import { saveDownload } from './save-download';

export interface GoneDetails {
  url: string;
  reason: string;
  exitCode: number;
}

interface ShellEvents {
  resize: [size: { width: number; height: number }];
  fullscreen: [on: boolean];
  /** The display's scale has changed, and with it the work area. */
  scale: [];
  /** The user wants to close the window; it stays open. */
  close: [];
  loaded: [frameId: string];
  'page-gone': [frameId: string | undefined, details: GoneDetails];
  'child-gone': [details: GoneDetails];
  /** An address for the user's own browser. */
  link: [url: string];
  /** The browser has ended, wanted or not. */
  exit: [];
}

/** A browser that has been started for this shell. */
export interface ShellBrowser extends RunningBrowser {
  size: { width: number; height: number };
}

/** Editing commands of the browser, with the letter that stands for each. */
const EDIT_KEYS = { undo: 'z', redo: 'y', copy: 'c', cut: 'x', paste: 'v', selectAll: 'a' };
export type EditCommand = keyof typeof EDIT_KEYS;
const CONTROL = 2;
const META = 4;

/**
 * The desktop shell: one browser window whose page holds a frame for every view.
 * Nothing above this class knows about the browser.
 */
export class Shell extends EventEmitter<ShellEvents> {
  size: { width: number; height: number };
  workArea: Bounds = { x: 0, y: 0, width: 0, height: 0 };
  readonly window: BrowserWindow;
  /** Whether there has been a window. */
  isOpen = false;

  private readonly connection: BrowserConnection;
  private readonly frames = new Map<string, FrameState>();
  private readonly targets: BrowserTargets;
  /** The frame that has the keyboard. */
  private focused = '';
  private isAwake = false;
  /** With the window's own page. */
  private session = '';
  private frameReading: Promise<FrameProcess[]> | undefined;
  private pageReady!: () => void;
  private attached!: () => void;
  private readonly ready = Promise.all([
    new Promise<void>(resolve => (this.pageReady = resolve)),
    new Promise<void>(resolve => (this.attached = resolve)),
  ]);
  private keyArrived!: () => void;

  /** Settles when the browser can prove to our server that it is ours. */
  readonly hasKey = new Promise<void>(resolve => (this.keyArrived = resolve));

  constructor(
    private readonly browser: ShellBrowser,
    key: { name: string; value: string },
  ) {
    super();
    this.size = browser.size;
    this.connection = browser.connection;
    this.window = new BrowserWindow(this.connection, () => this.size);
    this.targets = new BrowserTargets(this.connection, url => this.emit('link', url));
    void browser.ended.then(() => this.exited());
    this.listen();
    void this.attach(key).catch(error => console.warn('=> browser attach error', String(error)));
  }

  /** Resolves when frames can be shown. */
  async whenReady(): Promise<void> {
    await this.ready;
  }

  get frameStates(): FrameState[] {
    return [...this.frames.values()];
  }

  setFrame(frame: FrameState): void {
    this.frames.set(frame.id, frame);
    void this.call('setFrame', frame);
  }

  removeFrame(id: string): void {
    this.frames.delete(id);
    void this.call('removeFrame', id);
  }

  reloadFrame(id: string): void {
    void this.call('reloadFrame', id);
  }

  /** Ends the process of a frame, which counts as a crash. A page that hangs can't even be replaced by another. */
  async crashFrame(id: string): Promise<boolean> {
    const target = this.targetOf(id);
    const frame = (await this.frameProcesses()).find(one => one.target === target);
    return frame !== undefined && process.kill(frame.pid, 'SIGKILL');
  }

  focusFrame(id: string): void {
    this.focused = id;
    void this.call('focusFrame', id);
  }

  showMenu(x: number, y: number, items: MenuItem[]): Promise<string | null | undefined> {
    return this.call('showMenu', x, y, items);
  }

  /** Asks in the host's own name; gives the number of the answer. */
  async ask(question: Question): Promise<number> {
    return (await this.call('ask', question)) ?? question.answers.length - 1;
  }

  keepAwake(): void {
    this.isAwake = true;
    void this.call('keepAwake');
  }

  /** Runs an editing command where the keyboard's focus is, in a text as on a canvas that knows the command's key. */
  async edit(command: EditCommand): Promise<void> {
    const key = EDIT_KEYS[command];
    const code = key.toUpperCase();
    const modifiers = process.platform === 'darwin' ? META : CONTROL;
    const press = { key, code: `Key${code}`, windowsVirtualKeyCode: code.charCodeAt(0), modifiers };
    await this.toPage('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...press, commands: [command] });
    await this.toPage('Input.dispatchKeyEvent', { type: 'keyUp', ...press });
  }

  /** The paths of the files, or of the folder, that the user chose in the system's dialog. */
  async pickFiles(picker: FilePicker): Promise<string[]> {
    const count = (await this.call('pickFiles', picker)) ?? 0;
    const chosen = Array.from({ length: picker.folder ? Math.min(count, 1) : count }, (_, index) =>
      pathOfChosen(this.connection, this.session, index, picker.folder),
    );
    return Promise.all(chosen);
  }

  /** The path of the file that a frame's page holds under this name, for files that came by dragging. */
  async pathOfFile(frameId: string, name: string): Promise<string | undefined> {
    const target = this.targetOf(frameId);
    return target && pathOfDropped(this.connection, target, name);
  }

  async focusWindow(): Promise<void> {
    if ((await this.window.read()).state === 'minimized') await this.window.setState('normal');
    await this.toPage('Page.bringToFront');
  }

  /**
   * The system's own save dialog. What the address answers is written to the chosen place, so that a file
   * that was there is never left empty. Gives nothing when the user cancels, and fails when there is no room.
   */
  async saveFile(url: string, name: string): Promise<string | undefined> {
    const address = new URL(url, SHELL_ORIGIN).href;
    return saveDownload(this.connection, address, () => this.call('download', address, name));
  }

  openDevTools(target: string): Promise<void> {
    return this.targets.openDevTools(target);
  }

  /** Opens the developer tools of a frame, or closes them. */
  async toggleDevTools(frameId: string): Promise<void> {
    const target = this.targetOf(frameId);
    if (target) await this.targets.toggleDevTools(target);
  }

  /** The frame's name in the browser, by our own. */
  targetOf(frameId: string): string | undefined {
    return this.targets.findFrame(url => this.frameOf(url) === frameId);
  }

  /** Whoever asks meanwhile gets the same answer: the browser takes one trace at a time. */
  frameProcesses(): Promise<FrameProcess[]> {
    this.frameReading ??= readFrameProcesses(this.connection, this.session).finally(
      () => (this.frameReading = undefined),
    );
    return this.frameReading;
  }

  /** Figures of all processes of the browser. */
  async processes(): Promise<{ pid: number; type: string; cpuTime: number }[]> {
    const { processInfo } = await this.connection.send('SystemInfo.getProcessInfo');
    return processInfo.map(({ id, type, cpuTime }: { id: number; type: string; cpuTime: number }) => ({
      pid: id,
      type,
      cpuTime,
    }));
  }

  /** Ends the browser and resolves when it is gone. */
  async quit(): Promise<void> {
    this.connection.send('Browser.close').catch(() => {});
    const timer = setTimeout(() => this.browser.process.kill('SIGKILL'), 3000);
    await this.browser.ended;
    clearTimeout(timer);
  }

  private async attach({ name, value }: { name: string; value: string }) {
    const domain = new URL(SHELL_ORIGIN).hostname;
    const cookie = { name, value, domain: `.${domain}`, path: '/', httpOnly: true, sameSite: 'Strict' };
    await this.connection.send('Storage.setCookies', { cookies: [cookie] });
    this.keyArrived();
    const { targetInfos } = await this.connection.send<{ targetInfos: TargetInfo[] }>('Target.getTargets');
    const pages = targetInfos.filter(({ type }) => type === 'page');
    // Until the window is guarded, a key may have opened another one of the browser's.
    const page = pages.find(({ url }) => url.startsWith(SHELL_ORIGIN)) ?? pages[0] ?? (await this.nextPage());
    const { sessionId } = await this.connection.send('Target.attachToTarget', {
      targetId: page.targetId,
      flatten: true,
    });
    this.targets.ownPage = page.targetId;
    this.session = sessionId;
    await Promise.all([
      this.toPage('Runtime.enable'),
      this.toPage('Page.enable'),
      this.toPage('Runtime.addBinding', { name: TELL_HOST }),
      this.toPage('Page.addScriptToEvaluateOnNewDocument', { source: await guard, runImmediately: true }),
      this.connection.send('Browser.setDownloadBehavior', { behavior: 'default', eventsEnabled: true }),
      this.allowPasting(),
      this.connection.send('Target.setDiscoverTargets', { discover: true, filter: [{}] }),
      this.window.follow(page.targetId),
    ]);
    this.attached();
    if (!page.url.startsWith(SHELL_ORIGIN)) await this.toPage('Page.navigate', { url: `${SHELL_ORIGIN}/` });
    // The page loads meanwhile and may have told that it is ready before anyone could hear it. It tells it again, and
    // doesn't answer: an answer could be taken in after the news of another size that came later.
    await this.toPage('Runtime.evaluate', { expression: 'window.shell?.greet()' });
  }

  /** Pasting from a menu reads the clipboard. The window's page hands the right on to our own views only. */
  private async allowPasting() {
    const permission = { name: 'clipboard-read', allowWithoutSanitization: false };
    await this.connection
      .send('Browser.setPermission', { permission, setting: 'granted', origin: SHELL_ORIGIN })
      .catch((error: unknown) => console.warn('=> clipboard permission', error));
  }

  private nextPage(): Promise<TargetInfo> {
    void this.connection.send('Target.setDiscoverTargets', { discover: true });
    return new Promise(resolve => {
      this.connection.on('Target.targetCreated', ({ targetInfo }) => targetInfo.type === 'page' && resolve(targetInfo));
    });
  }

  private listen() {
    this.connection.on('Target.targetCrashed', ({ targetId, status, errorCode }) => {
      const target = this.targets.get(targetId);
      const details = { url: target?.url ?? '', reason: status, exitCode: errorCode };
      if (target?.type === 'iframe') this.emit('page-gone', this.frameOf(details.url), details);
      else if (targetId === this.targets.ownPage) this.shellPageGone(details);
      else this.emit('child-gone', details);
    });
    this.connection.on('Runtime.bindingCalled', ({ name, payload }) => {
      if (name === TELL_HOST) this.hear(JSON.parse(payload) as ShellPageMessage);
    });
    this.connection.on('Page.javascriptDialogOpening', ({ type }, sessionId) => {
      if (type !== 'beforeunload') return;
      void this.connection.send('Page.handleJavaScriptDialog', { accept: false }, sessionId);
      this.emit('close');
    });
  }

  private shellPageGone(details: GoneDetails) {
    this.emit('page-gone', undefined, details);
    void this.toPage('Page.navigate', { url: `${SHELL_ORIGIN}/` });
  }

  private hear(message: ShellPageMessage) {
    switch (message.type) {
      case 'ready':
        this.size = message.size;
        this.workArea = message.workArea;
        // A mouse's back button would leave a page that has come in another's place, and so ask to close the window.
        void this.toPage('Page.resetNavigationHistory');
        // A page that comes back after a crash gets all of its frames again, and the keyboard where it was.
        for (const frame of this.frames.values()) void this.evaluate('setFrame', [frame]);
        if (this.isOpen) void this.toPage('Page.bringToFront');
        if (this.focused) void this.evaluate('focusFrame', [this.focused]);
        if (this.isAwake) void this.evaluate('keepAwake', []);
        this.isOpen = true;
        this.pageReady();
        break;
      case 'resize':
        this.size = message.size;
        this.emit('resize', message.size);
        break;
      case 'scale':
        this.workArea = message.workArea;
        this.emit('scale');
        break;
      case 'loaded':
        this.emit('loaded', message.id);
        break;
      case 'restored':
        // On X11 the browser doesn't notice that its window has the keyboard again. Elsewhere the page may only have been
        // uncovered, while another program is in front.
        if (process.platform === 'linux') this.toPage('Page.bringToFront').catch(() => {});
        break;
      case 'fullscreen':
        this.emit('fullscreen', message.on);
    }
  }

  private frameOf(url: string): string | undefined {
    const origin = URL.canParse(url) ? new URL(url).origin : '';
    return [...this.frames.values()].find(frame => new URL(frame.url).origin === origin)?.id;
  }

  private toPage(method: string, params: object = {}) {
    return this.connection.send(method, params, this.session);
  }

  private async call<K extends Exclude<keyof ShellPage, 'chosenFiles'>>(
    method: K,
    ...args: Parameters<ShellPage[K]>
  ): Promise<Awaited<ReturnType<ShellPage[K]>> | undefined> {
    await this.ready;
    return this.evaluate(method, args);
  }

  private async evaluate(method: string, args: unknown[]) {
    const { result, exceptionDetails } = await this.toPage('Runtime.evaluate', {
      expression: `shell.${method}(...${JSON.stringify(args)})`,
      awaitPromise: true,
      returnByValue: true,
      // File dialogs, and the question before the window closes, need a gesture of the user.
      userGesture: true,
    }).catch(() => ({ result: undefined, exceptionDetails: undefined }));
    if (exceptionDetails) console.error(`=> shell ${method} error`, exceptionDetails.exception?.description);
    return result?.value;
  }

  private exited() {
    this.connection.close();
    this.emit('exit');
  }
}
