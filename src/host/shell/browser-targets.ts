import { isSignInAddress } from '@/protocol/sign-in-address';
import type { BrowserConnection } from './browser-connection';
import { guardForeignFrame } from './guard-foreign-frame';

export interface TargetInfo {
  targetId: string;
  openerId?: string;
  type: string;
  url: string;
}

const isBesideUs = (url: string) => /^(https?:\/\/([\w-]+\.)*loomwork\.localhost|chrome:\/\/new-?tab)/.test(url);

/** All that the browser shows: the window's own page, its frames, and windows that pages have opened. */
export class BrowserTargets {
  /** The window's own page. All others beside it are judged once this is known. */
  ownPage = '';
  private readonly known = new Map<string, TargetInfo>();
  /** Windows that a page has opened, once it is decided what becomes of them. */
  private readonly judgedWindows = new Set<string>();
  /** The developer tools of pages, by the page. */
  private readonly devTools = new Map<string, string>();

  constructor(
    private readonly connection: BrowserConnection,
    /** For addresses that belong in the user's own browser. */
    private readonly openLink: (url: string) => void,
  ) {
    const keep = ({ targetInfo }: { targetInfo: TargetInfo }) => this.keep(targetInfo);
    connection.on('Target.targetCreated', keep);
    connection.on('Target.targetInfoChanged', keep);
    connection.on('Target.targetDestroyed', ({ targetId }) => {
      this.known.delete(targetId);
      this.judgedWindows.delete(targetId);
      this.devTools.delete(targetId);
    });
  }

  get(targetId: string): TargetInfo | undefined {
    return this.known.get(targetId);
  }

  findFrame(isMeant: (url: string) => boolean): string | undefined {
    return [...this.known.values()].find(({ url, type }) => type === 'iframe' && isMeant(url))?.targetId;
  }

  async openDevTools(target: string): Promise<void> {
    const { targetId } = await this.connection.send('Target.openDevTools', { targetId: target });
    this.devTools.set(target, targetId);
  }

  /** Opens them, or closes them. */
  async toggleDevTools(target: string): Promise<void> {
    const tools = this.devTools.get(target);
    if (tools && this.known.has(tools)) await this.connection.send('Target.closeTarget', { targetId: tools });
    else await this.openDevTools(target);
  }

  private keep(target: TargetInfo): void {
    const { targetId, type, url, openerId } = target;
    const isNewPage = this.known.get(targetId)?.url !== url;
    this.known.set(targetId, target);
    // The frame may be gone before it is reached.
    if (isNewPage) guardForeignFrame(this.connection, target).catch(() => {});
    if (type !== 'page' || !this.ownPage || targetId === this.ownPage) return;
    // A second one of ours, such as the last session's, would take the tab bar's place.
    if (isBesideUs(url)) this.close(targetId);
    else if (openerId) this.judgeWindow(target);
  }

  /**
   * A page that opened a window of its own gets it for signing in only; all else belongs in the user's browser.
   * Where the account service leads the user from there is its own affair.
   */
  private judgeWindow({ targetId, url }: TargetInfo): void {
    if (!/^(https?|mailto):/.test(url) || this.judgedWindows.has(targetId)) return;
    this.judgedWindows.add(targetId);
    if (isSignInAddress(url)) return;
    this.close(targetId);
    this.openLink(url);
  }

  private close(targetId: string): void {
    void this.connection.send('Target.closeTarget', { targetId }).catch(() => {});
  }
}
