import { createHash, randomUUID } from 'node:crypto';
import { MESSAGE_FROM_MAIN, type ViewMessage } from '@/protocol/channels';
import type { Bounds, FrameState } from '@/protocol/shell-page';
import type { DataOf, ViewMessageName } from '@/protocol/view-messages';
import type { PageLink } from '../page-link';
import type { PageServer, ServedView } from '../page-server';
import type { Shell } from '../shell/shell';
import { getViewBounds, type Size } from './bounds';
import { PageConversation } from './page-conversation';
import type { Layer, Place, PlacedView } from './view-order';

export interface PageViewOptions {
  id?: string;
  name?: string;
  /** Address of one of our pages. */
  url: string;
  initialBounds?: Partial<Bounds>;
  background?: string;
  layer?: Layer;
  /** The page is loaded when this has settled; messages wait for it. */
  after?: Promise<unknown>;
}

export interface ViewHost {
  shell: Shell;
  server: PageServer;
  /** Called by each view when it comes, goes or changes its place: the host then gives all of them theirs. */
  arrange(view: PageView): void;
}

/** A view's own origin. The same view has the same one at every start. */
const hostName = (id: string, name: string) => {
  const label = /^[a-z0-9-]{1,50}$/.test(id) ? id : createHash('sha1').update(id).digest('hex');
  const prefix = name === 'project' ? 'p-' : ['common', 'home', 'message'].includes(id) ? '' : 'v-';
  return `${prefix}${label}.loomwork.localhost`;
};

const none = { x: 0, y: 0, width: 0, height: 0 };

let raises = 0;
const nextRaise = () => ++raises;

/** A page laid into the main window, in a frame and a process of its own. */
export class PageView implements PlacedView {
  readonly id: string;
  readonly name: string;
  /** The view's own page, which `reload` brings back. */
  readonly url: string;
  latestBounds: Bounds = none;
  isVisible = true;
  onCrash: () => void = () => {};
  /** The page has begun anew and knows nothing of what it had asked for. */
  onRestart: () => void = () => {};
  background: string;
  layer: Layer;
  raised = 0;
  shape = '';
  bounds: Bounds = none;

  protected readonly served: ServedView;
  private readonly page = new PageConversation(
    () => this.missing(),
    () => this.onRestart(),
  );
  private shownUrl: string;
  private shownState = '';
  private isHeld: boolean;
  private crashed = false;
  private destroyed = false;

  constructor(
    protected readonly host: ViewHost,
    { id = randomUUID(), name = 'common', url, background = 'transparent', layer = 'page', after }: PageViewOptions,
  ) {
    this.id = id;
    this.name = name;
    this.url = url;
    this.shownUrl = url;
    this.background = background;
    this.layer = layer;
    this.raised = nextRaise();
    this.isHeld = after !== undefined;
    void after?.finally(() => {
      this.isHeld = false;
      this.update();
    });
    this.served = host.server.addView({ id, name, host: hostName(id, name), connected: link => this.connected(link) });
  }

  get isDestroyed(): boolean {
    return this.destroyed;
  }

  get isAlive(): boolean {
    return !this.crashed && !this.destroyed;
  }

  init(options: Pick<PageViewOptions, 'initialBounds'> = {}): void {
    this.setBounds(this.name, options.initialBounds);
  }

  /** Takes the place that the name stands for; a name without one takes the bounds as they are. */
  setBounds(name = this.name, bounds: Partial<Bounds> = {}): void {
    const content = this.host.shell.size;
    const size: Size = { width: bounds.width ?? content.width, height: bounds.height ?? content.height };
    const place = getViewBounds(name, size, content.width) ?? { ...none, ...bounds };
    if (this.isVisible) this.place(place);
    else this.latestBounds = place;
  }

  reload(): void {
    this.loadURL(this.url);
  }

  /** Shows another page in the view's place. */
  loadURL(url: string): void {
    this.crashed = false;
    this.page.leave();
    if (url === this.shownUrl) return this.host.shell.reloadFrame(this.id);
    this.shownUrl = url;
    this.update();
  }

  shows(url: string): boolean {
    return url === this.shownUrl;
  }

  /** Fire and forget. What is sent while the page loads reaches it as soon as it listens. */
  send(message: ViewMessage): void {
    if (!this.isAlive)
      console.warn(
        `"${this.name}" view webContents is not exist.crashed: ${this.crashed}, destroyed: ${this.destroyed}.`,
      );
    else this.page.whenConnected(link => link.send(MESSAGE_FROM_MAIN, message));
  }

  /** The same for the host's own messages. */
  tell<Name extends ViewMessageName>(eventName: Name, data: DataOf<Name>): void {
    this.send({ eventName, data });
  }

  /** Sends and waits for the page's answer; a time-out of 0 waits without limit. */
  async sendToWebContent(message: ViewMessage, timeout = 10_000): Promise<unknown> {
    if (!this.isAlive) throw this.missing();
    const timeoutMessage = `Send message "${message.eventName}" to "${this.name}" view webContent timeout.`;
    return this.page.ask((link, id) => link.ask(id, MESSAGE_FROM_MAIN, message), { timeout, timeoutMessage });
  }

  /** Whether the page's own thread still works and can take messages. */
  async answers(limit: number): Promise<boolean> {
    if (!this.isAlive) return false;
    const answer = this.page.ask((link, id) => link.transmit(['ping', id]), { timeout: limit });
    return answer.then(
      () => true,
      () => false,
    );
  }

  /** Lets the page write what its user has not saved, before it goes. */
  async keepWork(limit: number): Promise<void> {
    // After a crash another page stands here, which has nothing to write and wouldn't answer.
    if (this.name !== 'project' || !this.page.isConnected || !this.shows(this.url)) return;
    const message = { eventName: 'KeepWork', data: null };
    await this.sendToWebContent(message, limit).catch(error =>
      console.warn('=> work not kept', this.id, String(error)),
    );
  }

  /** Resolves when the page has reached the host. */
  connects(): Promise<void> {
    return new Promise(resolve => this.page.whenConnected(() => resolve()));
  }

  /** A plain message on a channel of its own. */
  sendToChannel(channel: string, ...args: unknown[]): void {
    if (this.isAlive) this.page.whenConnected(link => link.send(channel, ...args));
  }

  /** To the front of its layer. */
  raise(layer = this.layer): void {
    this.layer = layer;
    this.raised = nextRaise();
    this.update();
  }

  active(): void {
    this.raise();
    this.tell('BrowserViewActive', null);
  }

  inActive(): void {
    this.tell('BrowserViewInActive', null);
  }

  toggleVisible(): void {
    if (this.isVisible) this.hide();
    else this.show();
  }

  hide(): void {
    this.isVisible = false;
    this.latestBounds = this.bounds;
    this.place({ ...this.bounds, height: 0 });
  }

  show(): void {
    if (this.isVisible) return;
    this.isVisible = true;
    this.raised = nextRaise();
    this.place(this.latestBounds);
  }

  setBackground(color: string): void {
    this.background = color;
    this.update();
  }

  /** The page's process has ended by itself. */
  gone(): void {
    this.crashed = true;
    this.page.lose();
    this.onCrash();
  }

  destroy(): void {
    if (this.destroyed) return;
    if (!this.crashed) this.tell('BrowserViewDestroy', null);
    this.end();
    // The page still hears that it goes.
    setImmediate(() => this.removeFrame());
  }

  /** Without a word to the page. Another view may follow under the same id at once. */
  remove(): void {
    this.end();
    this.removeFrame();
  }

  private end() {
    this.destroyed = true;
    this.host.arrange(this);
    this.page.endQuestions();
  }

  private removeFrame() {
    this.host.shell.removeFrame(this.id);
    this.host.server.removeView(this.served);
  }

  protected place(bounds: Bounds): void {
    this.bounds = bounds;
    this.update();
  }

  protected update(): void {
    if (!this.destroyed && !this.isHeld) this.host.arrange(this);
  }

  /** The host has decided where the view lies among the others. */
  takePlace({ level, isCovered }: Place): void {
    const state: FrameState = {
      id: this.id,
      url: new URL(this.shownUrl, `http://${this.served.host}`).href,
      bounds: this.bounds,
      visible: this.isVisible,
      level,
      inert: isCovered,
      background: this.background,
      shape: this.shape,
    };
    const text = JSON.stringify(state);
    if (text === this.shownState) return;
    this.shownState = text;
    this.host.shell.setFrame(state);
  }

  private connected(link: PageLink) {
    this.crashed = false;
    this.page.connect(link);
  }

  private missing() {
    return new Error(`"${this.name}" view webContents is not exist or crashed.`);
  }
}
