import { SHELL_CHANNELS } from '@/protocol/channels';
import type { Bounds } from '@/protocol/shell-page';
import type { DataOf, OpenMessageName, ViewMessageName } from '@/protocol/view-messages';
import { PAGES } from '../page-table';
import type { PageServer } from '../page-server';
import type { GoneDetails, Shell } from '../shell/shell';
import { type CommonExtent, type MessageExtent, MessagePlace, TabBarPlace } from './bar-places';
import { FloatingView, type FloatingViewOptions } from './floating-view';
import { PageView, type PageViewOptions, type ViewHost } from './page-view';
import { PreparedView } from './prepared-view';
import { findFront, orderViews } from './view-order';

const RECOVER_DELAY = 100;
/** The longest that the other views wait for the tab bar. */
const HEAD_START = 2000;
/** A page that dies again this soon comes back only then, or it would do nothing but die and begin. */
const RELOAD_PAUSE = 5000;
/** How long a page may take to write what its user has not saved. */
const KEEP_LIMIT = 5000;

/** Creates, lays out, stacks and destroys the views of the main window, and carries messages to them. */
export class ViewManager implements ViewHost {
  readonly views = new Map<string, PageView>();
  /** Not among the views until it has a tab. */
  readonly prepared = new PreparedView(this);
  lastNormalSize = { width: 800, height: 600 };
  enableCustomHMR = false;
  currentId = '';

  private readonly tabBarPlace = new TabBarPlace();
  private readonly messagePlace = new MessagePlace();
  private isFullScreen = false;
  /** All that lies in the window, the start's own screens too. */
  private readonly placed = new Set<PageView>();
  /** Which view has been given the keyboard, and for which of its comings. */
  private turn: string | undefined;
  private recovery: NodeJS.Timeout | undefined;
  private readonly reloadedAt = new Map<string, number>();

  constructor(
    readonly shell: Shell,
    readonly server: PageServer,
  ) {
    shell.on('page-gone', (id, details) => this.pageGone(id, details));
    shell.on('loaded', id => {
      const view = this.views.get(id);
      if (view) console.log('=> did-finish-load', view.name, view.url);
    });
    shell.on('fullscreen', on => {
      this.isFullScreen = on;
      this.tellFullScreen();
    });
  }

  get commonView(): PageView | undefined {
    return this.views.get('common');
  }

  get homeView(): PageView | undefined {
    return this.views.get('home');
  }

  get messageView(): PageView | undefined {
    return this.views.get('message');
  }

  get projectsViews(): Map<string, PageView> {
    return this.viewsNamed('project');
  }

  get embedViews(): Map<string, PageView> {
    return this.viewsNamed('embed-page');
  }

  arrange(view: PageView): void {
    if (view.isDestroyed) this.placed.delete(view);
    else this.placed.add(view);
    const places = orderViews(this.placed);
    for (const [placed, place] of places) placed.takePlace(place);
    this.giveKeyboard(findFront(places));
  }

  /** Once for each time that a view comes to the front: meanwhile the user may have taken it elsewhere. */
  private giveKeyboard(front?: PageView) {
    const turn = front && `${front.id} ${front.raised}`;
    if (front && turn !== this.turn) this.shell.focusFrame(front.id);
    this.turn = turn;
  }

  /** The tab bar has the processors for itself until it answers; the others follow at once, behind the launch screen. */
  setup(): void {
    const common = this.createCommonView();
    const headStart = this.shell.whenReady().then(() => new Promise<void>(done => setTimeout(done, HEAD_START)));
    const after = Promise.race([common.connects(), headStart]);
    this.createHomeView(after);
    this.createMessageView(after);
  }

  createPageView(options: PageViewOptions): PageView {
    const view = new PageView(this, options);
    view.init(options);
    this.views.set(view.id, view);
    return view;
  }

  createFloatingView(options: FloatingViewOptions): FloatingView {
    const view = new FloatingView(this, options);
    view.init();
    this.views.set(view.id, view);
    return view;
  }

  createCommonView(): PageView {
    if (this.commonView) return this.commonView;
    const view = this.createPageView({ id: 'common', name: 'common', url: PAGES.common, layer: 'strip' });
    view.onRestart = () => {
      // It knows no more of the view that it wanted next.
      this.prepared.discard();
      // Without its dialogs it would cover the window for nothing.
      if (this.tabBarPlace.toggleType === 'max') this.toggleCommonView('min');
      this.showTip();
      // What ends both it and a project, such as a lack of memory, leaves nobody to hear of the other's end.
      for (const one of this.views.values()) if (one.shows(PAGES.crash)) view.tell('BrowserViewGone', { id: one.id });
      // It may have heard what projects told it last, and not have kept it.
      this.setToAllProjectViewWebContent({ eventName: 'SYNC_BACKUP_TAB_STATUS', data: {} });
    };
    return view;
  }

  createHomeView(after?: Promise<unknown>): PageView {
    if (this.homeView) return this.homeView;
    const view = this.createPageView({ id: 'home', name: 'home', url: PAGES.home, after });
    this.changeCurrentView('home');
    return view;
  }

  createMessageView(after?: Promise<unknown>): PageView {
    if (this.messageView) return this.messageView;
    const view = this.createPageView({ id: 'message', name: 'message', url: PAGES.message, layer: 'messages', after });
    view.onRestart = () => this.messagePlace.toggleMessageType !== 'min' && this.toggleMessageView('min');
    return view;
  }

  createView(options: PageViewOptions): { id: string } {
    const known = this.views.get(options.id ?? options.name ?? '');
    if (known) {
      const { id } = known;
      console.log('=> view exists, reload', id, this.enableCustomHMR);
      if (this.enableCustomHMR) {
        known.tell('PREOJECT_RECOVER', { id });
        clearTimeout(this.recovery);
        this.recovery = setTimeout(() => this.changeCurrentView(id), RECOVER_DELAY);
        return { id };
      }
      known.reload();
    }
    const prepared = options.name === 'project' ? this.prepared.take(options.id) : undefined;
    if (prepared) this.views.set(prepared.view.id, prepared.view);
    const view = known ?? prepared?.view ?? this.createPageView(options);
    console.log('=> view has its tab', view.id, { isPrepared: Boolean(prepared) });
    view.setBackground('#ffffff');
    this.makeCurrent(view);
    // What the strip was told just before may arrive only now, and would leave it at the tab before this one.
    this.commonView?.tell('ChangeTab', { id: view.id });
    prepared?.letSpeak();
    return { id: view.id };
  }

  findByName(name: string): PageView | undefined {
    return this.views.get(name) ?? [...this.views.values()].find(view => view.name === name);
  }

  toggleExternalViewVisible({ name }: { name: string }): void {
    const view = this.findByName(name);
    if (!view) return console.log(`toggleExternalViewVisible: No view for name: ${name}`);
    view.toggleVisible();
    const data = { name, visible: view.isVisible };
    this.messageToAllView({ eventName: 'toggleExternalViewVisible', data });
  }

  redirectWebViewUrl({ name, url }: { name: string; url: string }): void {
    this.findByName(name)?.loadURL(url);
  }

  changeCurrentView(id: string, needInitDeviceInfo = true): void {
    console.log('=> changeCurrentView', id);
    const view = this.views.get(id);
    if (!view) return;
    this.makeCurrent(view);
    for (const hearer of [this.commonView, ...this.projectsViews.values()])
      hearer?.tell('ChangeTab', { id, needInitDeviceInfo });
  }

  private makeCurrent(view: PageView) {
    const last = this.views.get(this.currentId);
    if (last && last !== view) last.inActive();
    this.currentId = view.id;
    view.active();
  }

  setTopView(id: string): void {
    this.views.get(id)?.active();
  }

  /** The next one takes its place, unless the user has gone to another tab since it was asked for. */
  deleteView(id: string, nextId?: string): { id: string } {
    const view = this.views.get(id);
    if (view) {
      if (nextId && this.currentId === id) this.changeCurrentView(nextId);
      view.destroy();
      this.views.delete(id);
    }
    return { id };
  }

  toggleCommonView(extent: CommonExtent): void {
    const isChange = extent !== this.tabBarPlace.toggleType;
    this.tabBarPlace.toggleType = extent;
    this.commonView?.raise(extent === 'max' ? 'dialogs' : 'strip');
    this.placeCommonView();
    if (!isChange) return;
    // The strip has been raised to change its size: the current view comes back in front of it. Only here is known which
    // one that is, since the user may have gone to another tab meanwhile.
    if (extent === 'min' && this.currentId !== 'home') this.changeCurrentView(this.currentId, false);
  }

  /** A tip of the tab bar hangs below its strip. All around it, presses reach the page. */
  showTip(tip?: Bounds): void {
    this.tabBarPlace.tip = tip;
    this.placeCommonView();
  }

  private placeCommonView(): void {
    if (this.commonView) this.tabBarPlace.give(this.commonView);
  }

  toggleMessageView(extent: MessageExtent, cards?: Partial<Bounds>): void {
    this.messagePlace.toggleMessageType = extent;
    if (cards) this.messagePlace.messageViewSize = cards;
    this.placeMessageView();
  }

  private placeMessageView(): void {
    if (this.messageView) this.messagePlace.give(this.messageView, this.shell.size);
  }

  resizeViews(): void {
    // What it points at moves.
    this.tabBarPlace.tip = undefined;
    this.placeCommonView();
    this.placeMessageView();
    for (const view of [this.homeView, ...this.projectsViews.values(), ...this.embedViews.values()]) view?.setBounds();
    this.prepared.resize();
    for (const view of this.views.values()) if (view instanceof FloatingView) view.followParent();
  }

  messageToAllView<Name extends OpenMessageName>(message: { eventName: Name } & DataOf<Name>): void {
    for (const view of this.views.values()) view.send(message);
  }

  /** To those that are open now. */
  setToAllProjectViewWebContent<Name extends ViewMessageName>(message: { eventName: Name; data: DataOf<Name> }): void {
    for (const view of this.projectsViews.values()) view.send(message);
  }

  /** Brings the page of a tab back, also after it has crashed. */
  async reloadTab(id: string): Promise<void> {
    const view = this.projectsViews.get(id) ?? this.embedViews.get(id);
    await view?.keepWork(KEEP_LIMIT);
    view?.reload();
  }

  tellFullScreen(): void {
    const { ENTER_FULL_SCREEN, LEAVE_FULL_SCREEN } = SHELL_CHANNELS;
    this.commonView?.sendToChannel(this.isFullScreen ? ENTER_FULL_SCREEN : LEAVE_FULL_SCREEN);
  }

  /** Brings the tab bar back, whether it hangs or has crashed. */
  async restartCommonView(): Promise<void> {
    const view = this.commonView;
    if (!view?.isAlive) return view?.reload();
    this.reloadedAt.delete(view.id);
    if (!(await this.shell.crashFrame(view.id))) view.reload();
  }

  getProjectViewById(id: string): PageView | undefined {
    return this.projectsViews.get(id);
  }

  /**
   * Settles when all pages have written what their users have not saved, or are too busy for it. The application ends
   * then, so they have the computer for themselves.
   */
  async keepWork(limit = KEEP_LIMIT): Promise<void> {
    this.prepared.end();
    await Promise.all([...this.projectsViews.values()].map(view => view.keepWork(limit)));
  }

  closeAllViews(): void {
    clearTimeout(this.recovery);
    this.prepared.end();
    for (const view of this.views.values()) view.destroy();
    this.views.clear();
  }

  private viewsNamed(name: string) {
    return new Map([...this.views].filter(([, view]) => view.name === name));
  }

  private pageGone(id: string | undefined, details: GoneDetails) {
    console.warn('=> app:render-process-gone', id, details.url, details);
    const view = id === undefined ? undefined : this.views.get(id);
    if (!view) return this.prepared.gone(id);
    view.gone();
    if (['project', 'embed-page'].includes(view.name)) {
      this.commonView?.tell('BrowserViewGone', { id: view.id });
      view.loadURL(PAGES.crash);
    } else this.bringBack(view);
  }

  /** Without the tab bar nobody reaches another project, nor the list of jobs. */
  private bringBack(view: PageView) {
    const now = performance.now();
    const due = Math.max(now, (this.reloadedAt.get(view.id) ?? -Infinity) + RELOAD_PAUSE);
    this.reloadedAt.set(view.id, due);
    const reload = () => this.views.get(view.id) === view && !view.isAlive && view.reload();
    if (due > now) setTimeout(reload, due - now);
    else reload();
  }
}
