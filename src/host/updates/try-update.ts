import { setTimeout as pause } from 'node:timers/promises';

const TRIES = 3;

/** Before the first page opens. A start with the old state is better than none. */
export const tryUpdate = async (name: string, update: () => Promise<void>): Promise<void> => {
  for (let attempt = 1; attempt <= TRIES; attempt++) {
    try {
      return await update();
    } catch (error) {
      console.error(`=> try update ${name} error.`, error, attempt);
      if (attempt < TRIES) await pause(250);
    }
  }
};

/** What a built-in set, or a user's copy of one, says of itself. */
export interface SetRecord {
  version?: string;
  /** Differs between two builds of the same version whose contents differ. */
  build?: string;
}
