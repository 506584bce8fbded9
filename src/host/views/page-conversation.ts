import { PendingRequests } from '@/protocol/correlation';
import type { PageLink } from '../page-link';

/** What a view says to its page, and what it hears back. Pages come and go: what is said meanwhile waits for the next. */
export class PageConversation {
  private readonly replies = new PendingRequests();
  /** What waits until the page has reached the host. */
  private readonly early: ((link: PageLink) => void)[] = [];
  private link: PageLink | undefined;
  /** All pages that speak for the view, the last one last. */
  private readonly links = new Set<PageLink>();
  private hasConnected = false;

  constructor(
    private readonly missing: () => Error,
    /** Another page has come in the place of one before. */
    private readonly restarted: () => void,
  ) {}

  get isConnected(): boolean {
    return this.link !== undefined;
  }

  whenConnected(action: (link: PageLink) => void): void {
    if (this.link) action(this.link);
    else this.early.push(action);
  }

  /** Settles with the page's answer. A question that nobody waits for any more isn't asked. */
  ask(
    question: (link: PageLink, id: string) => void,
    limit: { timeout: number; timeoutMessage?: string },
  ): Promise<unknown> {
    const { id, reply } = this.replies.add(limit);
    this.whenConnected(link => this.replies.has(id) && question(link, id));
    return reply;
  }

  connect(link: PageLink): void {
    this.link = link;
    this.links.add(link);
    link.onReply = (id, value) => void this.replies.resolve(id, value);
    link.onFailure = (id, error) => void this.replies.reject(id, error);
    link.onGone(() => {
      this.links.delete(link);
      if (this.link !== link) return;
      this.link = [...this.links].at(-1);
      this.endQuestions();
    });
    if (this.hasConnected) this.restarted();
    this.hasConnected = true;
    for (const action of this.early.splice(0)) action(link);
  }

  /** The page gives way to another one, which hears what is said from now on. */
  leave(): void {
    this.link = undefined;
    this.endQuestions();
  }

  /** The page is lost, with all that was to be said to it. */
  lose(): void {
    this.early.length = 0;
    this.leave();
  }

  endQuestions(): void {
    this.replies.rejectAll(this.missing());
  }
}
