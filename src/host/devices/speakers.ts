import type { RequestContext } from '../request-server';

type Page = Pick<RequestContext, 'viewId' | 'onGone'>;

/** Which pages speak with which machine: one that gives up mustn't take the connection from another. */
export class Speakers {
  private readonly heard = new Map<string, Set<Page>>();
  private readonly pages = new WeakSet<Page>();
  /** Open connections that nobody used when this was asked the last time. */
  private silent = new Set<string>();

  hear(connectIdentity: string, page: Page): void {
    this.heard.set(connectIdentity, (this.heard.get(connectIdentity) ?? new Set()).add(page));
    if (this.pages.has(page)) return;
    this.pages.add(page);
    page.onGone(() => this.heard.forEach(pages => pages.delete(page)));
  }

  leave(connectIdentity: string, page: Page): void {
    this.heard.get(connectIdentity)?.delete(page);
  }

  /** Whoever wants the machine again connects it anew. */
  lose(connectIdentity: string): void {
    this.heard.delete(connectIdentity);
  }

  isAnyLeft(connectIdentity: string): boolean {
    return Boolean(this.heard.get(connectIdentity)?.size);
  }

  /** Those that nobody has used since this was asked the last time. */
  findUnused(open: readonly string[]): string[] {
    const before = this.silent;
    this.silent = new Set(open.filter(id => !this.isAnyLeft(id)));
    return [...this.silent].filter(id => before.has(id));
  }
}
