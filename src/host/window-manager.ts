import type { JsonStore } from './json-store';
import { PAGES } from './page-table';
import type { PageServer } from './page-server';
import type { Shell } from './shell/shell';
import type { Size } from './views/bounds';
import { PageView } from './views/page-view';
import { ViewManager } from './views/view-manager';

const MINIMUM: Size = { width: 1200, height: 680 };
const WORK_AREA_SHARE = 0.8;
/** How long a size must last before the window is made larger again. */
const GROW_DELAY = 400;

const firstWindowSize = ({ width, height }: Size): Size => ({
  width: Math.max(MINIMUM.width, Math.round(width * WORK_AREA_SHARE)),
  height: Math.max(MINIMUM.height, Math.round(height * WORK_AREA_SHARE)),
});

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
    const last = this.store.get<Size>('lastMainSize');
    console.log('lastMainSize: ', last);
    // Without a display there is no work area to go by.
    const size = last ?? (this.isHeadless ? this.shell.size : firstWindowSize(this.shell.workArea));
    if (size.width !== this.shell.size.width || size.height !== this.shell.size.height)
      await this.shell.setContentSize(size);
    this.hasMain = true;
    this.resized(this.shell.size);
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
    this.store.set('lastMainSize', size);
    void this.tellWhetherMaximized();
    clearTimeout(this.growing);
    if (!this.isHeadless && (size.width < MINIMUM.width || size.height < MINIMUM.height))
      this.growing = setTimeout(() => void this.growToMinimum(), GROW_DELAY);
  }

  private get minimum(): Size {
    const { width, height } = this.shell.workArea;
    return { width: Math.min(MINIMUM.width, width), height: Math.min(MINIMUM.height, height) };
  }

  /** The browser lets the user make its window smaller than our pages can be. */
  private async growToMinimum() {
    const { state, ...place } = await this.shell.getWindow();
    const width = Math.max(place.width, this.minimum.width);
    const height = Math.max(place.height, this.minimum.height);
    if (state === 'normal' && (width > place.width || height > place.height))
      await this.shell.setWindowPlace({ ...place, width, height });
  }

  private async tellWhetherMaximized() {
    const { state } = await this.shell.getWindow();
    this.viewManager.commonView?.tell('NotifyIsMaximized', state === 'maximized');
  }

  /** After a change of the display's scale the window may be larger than the display. */
  private async fitIntoWorkArea() {
    const { x, y, width, height, state } = await this.shell.getWindow();
    const area = this.shell.workArea;
    if (state !== 'normal') return;
    const size = { width: Math.min(width, area.width), height: Math.min(height, area.height) };
    const place = {
      ...size,
      x: Math.min(x, area.x + area.width - this.minimum.width),
      y: Math.min(y, area.y + area.height - this.minimum.height),
    };
    console.log('=> screen-metrics-changed', { x, y, width, height }, area, place);
    await this.shell.setWindowPlace(place);
  }
}
