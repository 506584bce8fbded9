import type { Bounds } from '@/protocol/shell-page';
import type { BrowserConnection } from './browser-connection';

interface Size {
  width: number;
  height: number;
}

export type WindowState = 'normal' | 'minimized' | 'maximized' | 'fullscreen';

/** Our window as the system shows it, with the frame that the system gives it. */
export class BrowserWindow {
  private windowId = 0;

  constructor(
    private readonly connection: BrowserConnection,
    private readonly pageSize: () => Size,
  ) {}

  /** From now on it is the window that shows this page. */
  async follow(targetId: string): Promise<void> {
    const { windowId } = await this.connection.send('Browser.getWindowForTarget', { targetId });
    this.windowId = windowId;
  }

  async read(): Promise<Bounds & { state: WindowState }> {
    const { bounds } = await this.connection.send('Browser.getWindowBounds', { windowId: this.windowId });
    const { left = 0, top = 0, width = 0, height = 0, windowState = 'normal' } = bounds;
    return { x: left, y: top, width, height, state: windowState };
  }

  async setState(windowState: WindowState): Promise<void> {
    // The browser refuses to go from a full screen to anything else.
    if ((await this.read()).state === 'fullscreen') await this.setBounds({ windowState: 'normal' });
    await this.setBounds({ windowState });
  }

  async setPlace({ x, y, width, height }: Bounds): Promise<void> {
    await this.setBounds({ left: x, top: y, width, height });
  }

  /** Gives the page this size, whatever the window's frame adds to it. */
  async setContentSize({ width, height }: Size): Promise<void> {
    const outer = await this.read();
    if (outer.state !== 'normal') await this.setState('normal');
    const now = this.pageSize();
    await this.setBounds({
      width: width + Math.max(0, outer.width - now.width),
      height: height + Math.max(0, outer.height - now.height),
    });
  }

  private async setBounds(bounds: object): Promise<void> {
    await this.connection.send('Browser.setWindowBounds', { windowId: this.windowId, bounds });
  }
}
