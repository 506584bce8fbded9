import { trackSave } from '@/platform/analytics/application-events';
import { PROJECT_STATUS } from '../editor-constants';
import { useProjectState } from '../stores/project-state';

/**
 * What a save waits for: the disk; the system's dialog, and the disk that was chosen there; the user's answer to the
 * page, or the page itself.
 */
type Wait = 'disk' | 'dialog' | 'page';

/**
 * After so many milliseconds nobody is kept from saving in another place. A dialog of the system keeps presses from the
 * page: whoever presses so long after it was called has answered it.
 */
const LATE: Record<Wait, number> = { disk: 1000, dialog: 3000, page: Infinity };

/** In the order in which they have begun. */
const running: Saving[] = [];

/** A save that is on its way, and what it waits for. */
export class Saving {
  /** A later one has put the project into another place. */
  isOutdated = false;
  /** For the statistics. */
  readonly report: Record<string, unknown>;
  ends: Promise<boolean> | undefined;
  private wait: Wait = 'page';
  private since = 0;

  constructor(
    readonly saveAs: boolean,
    /** Another computer was quicker at the first try. Some disks change what they tell of a file by themselves. */
    readonly isSecondTry: boolean,
  ) {
    this.report = { saveAs };
  }

  run(save: (saving: Saving) => Promise<boolean>): Promise<boolean> {
    running.push(this);
    return (this.ends = save(this));
  }

  waitFor(wait: Wait): void {
    this.wait = wait;
    this.since = performance.now();
  }

  get isLate(): boolean {
    return performance.now() - this.since > LATE[this.wait];
  }

  /** For how long the disk has kept it, in milliseconds. */
  get diskTime(): number {
    return this.wait === 'disk' ? performance.now() - this.since : 0;
  }

  noteDialogAnswered(): void {
    if (this.wait === 'dialog') this.waitFor('disk');
  }

  end(result: boolean): boolean {
    if (result && !this.isOutdated)
      for (const earlier of running.splice(0, running.indexOf(this))) earlier.isOutdated = true;
    if (running.includes(this)) running.splice(running.indexOf(this), 1);
    if (!this.isOutdated && !running.length)
      useProjectState().status = result ? PROJECT_STATUS.SAVED : PROJECT_STATUS.CANCEL;
    trackSave({ result: result ? 'success' : 'fail', ...this.report });
    return result;
  }
}

/** Not beside another save, unless that is late: the place chosen for a copy may sleep while the project's is awake. */
export function mayBegin(saveAs: boolean): boolean {
  const last = running.at(-1);
  return !last || ((saveAs || last.saveAs) && last.isLate);
}

/** Settles when a save that has begun has ended. Whoever asks was pressed, so no dialog of the system is open. */
export async function saveEnds(): Promise<unknown> {
  for (const saving of running) saving.noteDialogAnswered();
  return running.at(-1)?.ends;
}

/** For how long the disk has kept the last save waiting, in milliseconds. */
export const waitsForDisk = (): number => running.at(-1)?.diskTime ?? 0;
