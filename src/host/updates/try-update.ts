import { setTimeout as pause } from 'node:timers/promises';
import { readKept } from '../files/exists';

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

/**
 * What the user's copy of a set says of itself; nothing where there is none, or a damaged one. Fails while it can't be read:
 * the copy, with all that has come since, would make room for the built-in set.
 */
export const readRecord = async <Content>(path: string): Promise<Content | undefined> => {
  const text = await readKept(path);
  try {
    return text === undefined ? undefined : (JSON.parse(text) as Content);
  } catch {
    return undefined;
  }
};

/** What a built-in set, or a user's copy of one, says of itself. */
export interface SetRecord {
  version?: string;
  /** Differs between two builds of the same version whose contents differ. */
  build?: string;
}
