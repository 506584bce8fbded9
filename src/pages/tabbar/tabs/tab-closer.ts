import { createPromiseHandler, delay } from '@/platform/async';
import { PROJECT_TAB_KEY, SaveProjectType } from '@/protocol/view-events';
import type { TabRecord } from './tab-record';

export interface CloseOptions {
  /** Whether a running job keeps the tab open; it does when absent. */
  processing?: boolean;
}

/** What the user wants done with changes that are not saved. */
export type SaveChoice = Exclude<SaveProjectType, 'noChange'>;

/** What closing needs of the tab bar, the project and the host. */
export interface ClosingPorts {
  find(id: string): TabRecord | undefined;
  tellJobRuns(): Promise<void>;
  askToSave(tab: TabRecord): Promise<SaveChoice>;
  /** The project doesn't answer: true closes it all the same and keeps its recovery data. */
  askToForce(tab: TabRecord): Promise<boolean>;
  /** Rejects when the project has not answered in time. */
  exitEditing(id: string): Promise<unknown>;
  /** Settles when the project has done what was chosen; a `limit` of 0 waits for ever. */
  confirmSave(id: string, choice: SaveProjectType, limit: number): Promise<unknown>;
  /** Takes the view and its tab away. */
  deleteView(id: string): Promise<void>;
}

interface Closing {
  result: Promise<boolean>;
  /** The project has asked for the end of its tab. */
  released: ReturnType<typeof createPromiseHandler<void>>;
  /** Since when the project has been saving, 0 before. */
  savingSince: number;
}

export const ANSWER_LIMIT = 10_000;
/** The request to close the tab and the answer after it take different roads to this page. */
const GRACE = 250;

type Outcome = 'released' | 'answered' | 'silent';

/**
 * Closes tabs, one road for each: a second request for the same tab joins the first. Every closing ends, with the tab
 * gone or with the tab kept.
 */
export class TabCloser {
  private readonly closings = new Map<string, Closing>();

  constructor(
    private readonly ports: ClosingPorts,
    private readonly limit = ANSWER_LIMIT,
  ) {}

  isClosing(id: string): boolean {
    return this.closings.has(id);
  }

  /** True when the tab is gone, false when it stays. */
  close(id: string, options: CloseOptions = {}): Promise<boolean> {
    const known = this.closings.get(id);
    if (known) {
      this.hurry(id, known);
      return known.result;
    }
    if (!this.ports.find(id)) return Promise.resolve(true);
    const closing: Closing = { result: Promise.resolve(false), released: createPromiseHandler(), savingSince: 0 };
    this.closings.set(id, closing);
    closing.result = this.run(id, closing, options)
      .catch((error: unknown) => {
        console.error('=> close tab', error);
        return false;
      })
      .finally(() => this.closings.delete(id));
    return closing.result;
  }

  /** The project has finished and gives its tab up. */
  async release(id: string): Promise<void> {
    const closing = this.closings.get(id);
    if (closing?.savingSince) closing.released.resolve();
    else if (!closing) await this.ports.deleteView(id);
  }

  private async run(id: string, closing: Closing, { processing = true }: CloseOptions): Promise<boolean> {
    const { ports } = this;
    const tab = () => ports.find(id);
    const isAlive = () => tab()?.key === PROJECT_TAB_KEY && tab()?.status !== 'noResponse';

    if (processing && tab()?.status === 'isProcessing') {
      await ports.tellJobRuns();
      return false;
    }
    if (isAlive() && !(await this.hasAnswered(ports.exitEditing(id))) && isAlive()) {
      if (!(await this.force(id))) return false;
    } else if (isAlive() && tab()?.isChanged) {
      if (!(await this.saveFirst(id, closing))) return false;
    } else if (isAlive()) {
      const told = ports.confirmSave(id, SaveProjectType.NO_CHANGE, this.limit);
      if (!(await this.hasAnswered(told)) && isAlive() && !(await this.force(id))) return false;
    }
    if (tab()) await ports.deleteView(id);
    return true;
  }

  /** True when the tab may go. */
  private async saveFirst(id: string, closing: Closing): Promise<boolean> {
    const { ports } = this;
    const choice = await ports.askToSave(ports.find(id)!);
    if (choice === SaveProjectType.CANCEL) {
      void this.hasAnswered(ports.confirmSave(id, choice, this.limit));
      return false;
    }
    closing.savingSince = performance.now();
    // A save may wait for the user, who chooses a file; throwing changes away may not.
    const limit = choice === SaveProjectType.NO ? this.limit : 0;
    const done = ports.confirmSave(id, choice, limit).then(
      () => delay(GRACE).then((): Outcome => 'answered'),
      (): Outcome => 'silent',
    );
    const outcome = await Promise.race([closing.released.promise.then((): Outcome => 'released'), done]);
    if (outcome !== 'silent') return outcome === 'released';
    return ports.find(id)?.status === 'noResponse' || this.force(id);
  }

  private async force(id: string): Promise<boolean> {
    const tab = this.ports.find(id);
    return !tab || this.ports.askToForce(tab);
  }

  /** The user asks again for a tab that has been saving for long: maybe its project hangs. */
  private hurry(id: string, closing: Closing): void {
    if (!closing.savingSince || performance.now() - closing.savingSince < this.limit) return;
    closing.savingSince = performance.now();
    void this.force(id).then(isForced => isForced && closing.released.resolve());
  }

  private hasAnswered(answer: Promise<unknown>): Promise<boolean> {
    return answer.then(
      () => true,
      () => false,
    );
  }
}
