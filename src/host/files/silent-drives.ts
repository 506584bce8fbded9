import { dirname, parse } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { SILENT_DRIVES } from '@/protocol/silent-drives';
import type { RequestContext } from '../request-server';

/** What takes so long makes one ask the drive for a sign of life. */
const LONG = 1000;
/** Then it gets so long for that. */
const GRACE = 1000;
/** One that is only slow, since everything is, has answered by then. */
const LONG_GRACE = 5000;

/** Where each system shows drives that come and go. */
const DRIVES = /^(?:\/Volumes|\/mnt|\/net|\/(?:run\/)?media\/[^/]+|\/run\/user\/\d+\/gvfs)\/[^/]+/;

/** How the user knows the drive of a file; where the system has no name for it, by the folder. */
export const driveOf = (path: string): string => {
  const { root } = parse(path);
  return root.length > 1 ? root : (DRIVES.exec(path)?.[0] ?? dirname(path));
};

const lasts = async (work: Promise<unknown>, time: number): Promise<boolean> =>
  Promise.race([work.then(() => false), delay(time, true, { ref: false })]);

const endOf = (work: Promise<unknown>): Promise<void> =>
  work.then(
    () => {},
    () => {},
  );
const drivesOf = (places: string[]) => new Map(places.map(place => [driveOf(place), dirname(place)]));

/** Tells pages which drives keep them waiting. */
export class SilentDrives {
  private readonly questions = new Map<string, Promise<void>>();
  private readonly waiting = new Map<RequestContext, string[]>();

  /** The question must reach the drive: a system remembers much of what lies there. */
  constructor(private readonly ask: (folder: string) => Promise<unknown>) {}

  /** Follows what a page has asked for, as long as it runs. */
  async follow(page: RequestContext, places: string[], work: Promise<unknown>): Promise<void> {
    const end = endOf(work);
    if (places.length === 0 || !(await lasts(end, LONG))) return;
    await Promise.all([...drivesOf(places)].map(([drive, folder]) => this.followDrive(page, drive, folder, end)));
  }

  /** Settles with the work, or as soon as one of its drives has fallen silent. */
  async untilSilent(places: string[], work: Promise<unknown>): Promise<void> {
    const end = endOf(work);
    while (places.length > 0 && (await lasts(end, LONG))) {
      const answers = [...drivesOf(places)].map(([drive, folder]) => this.signOfLife(drive, folder));
      if (await lasts(Promise.race([end, Promise.all(answers)]), LONG_GRACE)) return;
    }
    await end;
  }

  private async followDrive(page: RequestContext, drive: string, folder: string, end: Promise<void>): Promise<void> {
    const isOver = Promise.race([end, this.signOfLife(drive, folder)]);
    if (!(await lasts(isOver, GRACE))) return;
    this.tell(page, [...(this.waiting.get(page) ?? []), drive]);
    await isOver;
    const others = this.waiting.get(page) ?? [];
    this.tell(page, others.toSpliced(others.indexOf(drive), 1));
  }

  /** One question for all who wait. */
  private signOfLife(drive: string, folder: string): Promise<void> {
    const known = this.questions.get(drive);
    if (known) return known;
    const end = () => void this.questions.delete(drive);
    const question = this.ask(folder).then(end, end);
    this.questions.set(drive, question);
    return question;
  }

  private tell(page: RequestContext, drives: string[]): void {
    if (drives.length > 0) this.waiting.set(page, drives);
    else this.waiting.delete(page);
    page.send(SILENT_DRIVES, [...new Set(drives)]);
  }
}
