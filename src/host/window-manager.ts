import type { Bounds } from '@/protocol/shell-page';
import type { JsonStore } from './json-store';
import { PAGES } from './page-table';
import type { PageServer } from './page-server';
import type { Shell } from './shell/shell';
import { toSize, type Size } from './views/bounds';
import { PageView } from './views/page-view';
import { ViewManager } from './views/view-manager';

const MINIMUM: Size = { width: 1200, height: 680 };
const WORK_AREA_SHARE = 0.8;
/** How long a size must last before the window is made larger again. */
const GROW_DELAY = 400;

const exceeds = (size: Size, area: Size) => size.width > area.width || size.height > area.height;

/** So much of the window's upper edge is on the display that the hand can take it. */
const GRIP = 100;
const isInReach = ({ x, y, width }: Bounds, area: Bounds) =>
  x + width >= area.x + GRIP &&
  x + GRIP <= area.x + area.width &&
  y + GRIP / 10 >= area.y &&
  y + GRIP <= area.y + area.height;

/** The one window of the application, and the agreement and launch screens that cover it at the start. */
export class WindowManager {
  readonly viewManager: ViewManager;
  protocol: PageView | undefined;
  launch: PageView | undefined;
  /** Whether the views are there, and the window is theirs. */
  hasMain = false;
  private growing: NodeJS.Timeout | undefined;

  constructor(
    private readonly store: JsonStore,
    private readonly shell: Shell,
    server: PageServer,
    private readonly isHeadless: boolean,
  ) {
    this.viewManager = new ViewManager(shell, server);
    shell.on('resize', size => this.resized(size));
    shell.on('page-gone', id => [this.protocol, this.launch].find(screen => screen?.id === id)?.gone());
    shell.on('scale', () => void this.fitIntoWorkArea());
    void shell.whenReady().then(() => this.resized(shell.size));
  }

  createProtocol(): PageView {
    this.protocol = this.createScreen('agreement', PAGES.agreement);
    return this.protocol;
  }

  createLaunch(): PageView {
    this.launch = this.createScreen('launch', PAGES.launch);
    return this.launch;
  }

  /** Fills the window with the views, which load while the window itself still comes up, and gives it its size. */
  async createMain(): Promise<void> {
    this.viewManager.setup();
    await this.shell.whenReady();
    try {
      await this.placeMain();
      if (this.store.get('lastMainIsMaximized')) await this.shell.window.setState('maximized');
    } catch (error) {
      // The system may have given the window another state meanwhile. It has a place all the same.
      console.warn('=> window place', error);
    }
    this.hasMain = true;
    this.resized(this.shell.size);
  }

  private async placeMain() {
    const { size: given, workArea } = this.shell;
    const last = toSize(this.store.get('lastMainSize'));
    console.log('lastMainSize: ', last);
    // Without a display there is no work area to go by. Where there is one, the system has made room on a smaller one.
    const isTooLarge = last && exceeds(last, workArea) && !exceeds(given, workArea);
    const size = isTooLarge ? given : (last ?? (this.isHeadless ? given : this.firstSize));
    if (size.width !== given.width || size.height !== given.height) await this.shell.window.setContentSize(size);
    if (this.isHeadless) return;
    const place = await this.shell.window.read();
    // The display where it stood may have gone.
    if (place.state !== 'normal' || (last && isInReach(place, workArea))) return;
    const middle = {
      x: workArea.x + Math.max(0, Math.round((workArea.width - place.width) / 2)),
      y: workArea.y + Math.max(0, Math.round((workArea.height - place.height) / 2)),
    };
    await this.shell.window.setPlace({ ...place, ...middle });
  }

  async restoreMain(): Promise<void> {
    if (this.hasMain) await this.shell.focusWindow();
  }

  private createScreen(name: string, url: string) {
    const screen = new PageView(this.viewManager, { id: name, name, url, background: '#f2f3f5', layer: 'screen' });
    screen.setBounds('common_max');
    return screen;
  }

  private resized(size: Size) {
    for (const screen of [this.protocol, this.launch]) if (screen?.isAlive) screen.setBounds('common_max');
    if (!this.hasMain) return;
    this.viewManager.lastNormalSize = size;
    this.viewManager.resizeViews();
    void this.noteState(size);
    clearTimeout(this.growing);
    if (!this.isHeadless && (size.width < MINIMUM.width || size.height < MINIMUM.height))
      this.growing = setTimeout(() => void this.growToMinimum(), GROW_DELAY);
  }

  private get minimum(): Size {
    const { width, height } = this.shell.workArea;
    return { width: Math.min(MINIMUM.width, width), height: Math.min(MINIMUM.height, height) };
  }

  private get firstSize(): Size {
    const { minimum } = this;
    const { workArea } = this.shell;
    return {
      width: Math.max(minimum.width, Math.round(workArea.width * WORK_AREA_SHARE)),
      height: Math.max(minimum.height, Math.round(workArea.height * WORK_AREA_SHARE)),
    };
  }

  /** The browser lets the user make its window smaller than our pages can be. */
  private async growToMinimum() {
    const { state, ...place } = await this.shell.window.read();
    const width = Math.max(place.width, this.minimum.width);
    const height = Math.max(place.height, this.minimum.height);
    if (state === 'normal' && (width > place.width || height > place.height))
      await this.shell.window.setPlace({ ...place, width, height });
  }

  private async noteState(size: Size) {
    const { state } = await this.shell.window.read();
    const isMaximized = state === 'maximized';
    // A window that is maximized gets its former size back.
    if (state === 'normal') this.store.set('lastMainSize', size);
    if (state === 'normal' || isMaximized) this.store.set('lastMainIsMaximized', isMaximized);
    this.viewManager.commonView?.tell('NotifyIsMaximized', isMaximized);
  }

  /** After a change of the display's scale the window may be larger than the display. */
  private async fitIntoWorkArea() {
    const { x, y, width, height, state } = await this.shell.window.read();
    const area = this.shell.workArea;
    if (state !== 'normal') return;
    const size = { width: Math.min(width, area.width), height: Math.min(height, area.height) };
    const place = {
      ...size,
      x: Math.min(x, area.x + area.width - this.minimum.width),
      y: Math.min(y, area.y + area.height - this.minimum.height),
    };
    console.log('=> screen-metrics-changed', { x, y, width, height }, area, place);
    await this.shell.window.setPlace(place);
  }
}
