import { freemem, totalmem } from 'node:os';
import { PAGES } from '../page-table';
import { PageView, type ViewHost } from './page-view';

/** Nobody asks for a project any more. */
const LONGEST_WAIT = 10 * 60_000;
const LOOK_AT_MEMORY = 30_000;
const LEAST_MEMORY = 2 * 1024 ** 3;

/** macOS fills its memory with what it can drop at once: a share of all says more there than what is free. */
const hasMemory = () => (process.platform === 'darwin' ? totalmem() / 4 : freemem()) >= LEAST_MEMORY;

/**
 * The page of the next project, loaded before anybody asks for one. It is nobody's project until it has a tab: it lies
 * behind all others, gets no messages, and what it tells and asks other views waits here.
 */
export class PreparedView {
  private view: PageView | undefined;
  private readonly held: (() => void)[] = [];
  private isOver = false;
  private wantedUntil = 0;
  private watch: NodeJS.Timeout | undefined;

  constructor(private readonly host: ViewHost) {}

  /** Under the id of the tab that will come next. */
  prepare(id: string): void {
    if (this.isOver || !hasMemory()) return this.discard();
    this.wantedUntil = performance.now() + LONGEST_WAIT;
    if (this.view?.id === id) return;
    this.discard();
    console.log('=> prepare view', id);
    this.view = new PageView(this.host, { id, name: 'project', url: PAGES.project, background: '#ffffff' });
    this.view.raised = 0;
    this.view.init();
    this.watch = setInterval(
      () => (performance.now() > this.wantedUntil || !hasMemory()) && this.discard(),
      LOOK_AT_MEMORY,
    ).unref();
  }

  /** Gives the view to its tab, if it is there; the caller then lets it speak. */
  take(id: string | undefined): { view: PageView; letSpeak: () => void } | undefined {
    const { view } = this;
    if (!view || view.id !== id) return undefined;
    const held = this.held.splice(0);
    this.forget();
    return { view, letSpeak: () => held.forEach(speak => speak()) };
  }

  /** Sends what a view has to say to others: at once, or when it has a tab. */
  whenInTab<T>(viewId: string, send: () => T | Promise<T>): T | Promise<T> {
    if (this.view?.id !== viewId) return send();
    return new Promise<void>(speak => this.held.push(speak)).then(send);
  }

  resize(): void {
    this.view?.setBounds();
  }

  /** Its process has ended: no tab gets a dead page. */
  gone(id: string | undefined): void {
    if (this.view?.id === id) this.discard();
  }

  /** No project will follow. */
  end(): void {
    this.isOver = true;
    this.discard();
  }

  discard(): void {
    const { view } = this;
    if (!view) return;
    console.log('=> discard prepared view', view.id);
    this.forget();
    view.remove();
  }

  private forget() {
    clearInterval(this.watch);
    this.view = undefined;
    this.held.length = 0;
  }
}
