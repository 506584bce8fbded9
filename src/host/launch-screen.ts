import { SHELL_CHANNELS } from '@/protocol/channels';
import type { RequestServer } from './request-server';
import type { PageView } from './views/page-view';

/** The longest that it may cover the finished application. */
const LONGEST = 5000;

interface LaunchEvents {
  /** The tab bar has loaded. */
  loaded: () => void;
  /** The user doesn't want to wait for it. */
  cancelled: () => void;
}

/** Covers the views until the tab bar has started. */
export class LaunchScreen {
  private leave!: () => void;
  /** Settles when the views may be seen, or the screen itself has crashed. */
  readonly left = new Promise<void>(resolve => (this.leave = resolve));
  private readonly stops: (() => void)[];

  constructor(
    private readonly screen: PageView,
    ipc: RequestServer,
    events: LaunchEvents,
  ) {
    screen.onCrash = this.leave;
    this.stops = [
      ipc.on(SHELL_CHANNELS.CLOSE_LAUNCH, events.cancelled),
      ipc.on(SHELL_CHANNELS.MAIN_WINDOW_LOADED, () => {
        screen.sendToChannel(SHELL_CHANNELS.MAIN_WINDOW_TO_BE_READY);
        events.loaded();
        setTimeout(this.leave, LONGEST);
      }),
      ipc.on(SHELL_CHANNELS.LAUNCH_FINISHED, () => this.leave()),
    ];
  }

  end(): void {
    this.stops.forEach(stop => stop());
    this.screen.destroy();
  }
}
