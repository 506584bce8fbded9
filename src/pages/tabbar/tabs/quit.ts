import { HOME_TAB_KEY } from '@/protocol/view-events';
import type { CloseOptions, TabCloser } from './tab-closer';
import type { TabRecord } from './tab-record';

export interface QuitPorts {
  tabs(): readonly TabRecord[];
  currentId(): string;
  /** A machine works, perhaps for a tab that has crashed or gone. */
  jobRuns(): boolean;
  tellJobRuns(): Promise<void>;
  quitApp(): unknown;
}

/** Closes the tabs one after the other and then the application. The first tab that stays ends the quit. */
export class Quit {
  private running: Promise<boolean> | undefined;

  constructor(
    private readonly ports: QuitPorts,
    private readonly closer: TabCloser,
  ) {}

  /** True when the application ends. A second request joins the first. */
  start(options?: CloseOptions): Promise<boolean> {
    const next = this.next();
    // Lets a tab that has been saving for long ask whether to wait on.
    if (this.running && next && this.closer.isClosing(next.id)) void this.closer.close(next.id);
    this.running ??= this.run(options).finally(() => (this.running = undefined));
    return this.running;
  }

  private next(): TabRecord | undefined {
    const tabs = this.ports.tabs();
    const current = this.ports.currentId();
    return (current === HOME_TAB_KEY ? undefined : tabs.find(({ id }) => id === current)) ?? tabs[0];
  }

  private async run(options?: CloseOptions): Promise<boolean> {
    if ((options?.processing ?? true) && this.ports.jobRuns()) {
      await this.ports.tellJobRuns();
      return false;
    }
    for (let tab = this.next(), first = options; tab; tab = this.next(), first = undefined)
      if (!(await this.closer.close(tab.id, first))) return false;
    await this.ports.quitApp();
    return true;
  }
}
