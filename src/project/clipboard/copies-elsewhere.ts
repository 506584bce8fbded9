import { createPromiseHandler } from '@/platform/async';
import { postMessageToAllView } from '@/platform/view-messages';

/** Longer than the largest pictures take, in milliseconds. A page that has crashed never says that it's done. */
const LONGEST_COPY = 10_000;

/** What was copied last in any project, until the clipboard has it. */
let latest: { id: string; taken: ReturnType<typeof createPromiseHandler<void>> } | undefined;

export function hearOfCopy({ id, isTaken }: { id: string; isTaken: boolean }): void {
  if (isTaken && latest?.id !== id) return;
  latest?.taken.resolve();
  latest = isTaken ? undefined : { id, taken: createPromiseHandler<void>() };
  if (latest) setTimeout(hearOfCopy, LONGEST_COPY, { id, isTaken: true });
}

/**
 * Whoever copies and goes to another project at once finds there what was copied, not what was copied before. Gives what
 * to call when the clipboard has it.
 */
export function tellOfCopy(): () => void {
  const id = crypto.randomUUID();
  const tell = (isTaken: boolean) => void postMessageToAllView({ type: 'copying', data: { id, isTaken } });
  tell(false);
  return () => tell(true);
}

export const copiesEnd = (): Promise<void> | undefined => latest?.taken.promise;
