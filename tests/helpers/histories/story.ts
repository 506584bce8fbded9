import { world } from '@/host/devices/testing/virtual-network';
import type { Random } from '../random';
import type { Bench } from './bench';
import type { Computer } from './computer';
import type { Page } from './page';

/** Something has happened that nobody wanted. */
export class Violation extends Error {}

/** Of one history. */
export const story = {
  random: undefined as unknown as Random,
  jobs: new Map<string, Job>(),
  benches: [] as Bench[],
  pages: new Set<Page>(),
  lines: [] as string[],
  /** Of names. */
  count: 0,
  violation: undefined as Violation | undefined,
  tell: (text: string) => void story.lines.push(`${(world.time.now / 1000).toFixed(2)} ${text}`),
  /** It may be noticed deep within the code that is tested, which would swallow an error. */
  blame(text: string): void {
    story.tell(`!! ${text}`);
    story.violation ??= new Violation(text);
  },
};

/** What people want of a job, and what has become of it. */
export interface Job {
  id: string;
  by: Computer;
  wish: 'burn' | 'pause' | 'cancel';
  wishedAt: number;
  /** Nobody, when it was the machine's own button. */
  wishedBy?: Computer;
  brakedAt: number;
  /** Until its page hears whether it has begun. */
  isSending: boolean;
  sentAt: number;
  hasBegun?: boolean;
  hasFinished?: boolean;
  isWithdrawn?: boolean;
  /** Somebody at the machine has let it go on while a brake may still be kept for it. */
  isLetGo?: boolean;
  /** Its machine's button has begun it while the computer that sent it heard nothing. */
  isUnheard?: boolean;
}

/** Somebody presses something. */
export function wish(id: string, what: Job['wish'], by?: Computer): void {
  const job = story.jobs.get(id);
  story.tell(`${by?.name ?? 'somebody'} wants ${what} of ${id}`);
  if (!job) return;
  if (what !== 'burn') job.brakedAt = world.time.now;
  Object.assign(job, { wish: what, wishedAt: world.time.now, wishedBy: by });
}

/** Whoever presses a button hears of a failure. */
export const noted = (work: Promise<unknown>, what: string): Promise<void> =>
  work.then(
    () => {},
    error => story.tell(`   ${what}: ${(error as Error)?.message ?? error}`),
  );
