import { spawn } from 'node:child_process';
import { setTimeout as pause } from 'node:timers/promises';
import { opener } from '../../system-programs';

/** Starts other programs for the updaters. */
export interface Programs {
  /** One that runs on after the host has ended. True as soon as it runs. */
  spawnDetached(command: string, args: string[]): Promise<true>;
  /** Settles when the program ends; any status but 0 is a failure. */
  spawnAndWait(command: string, args: string[], onOutput?: (text: string) => void): Promise<void>;
  /** Opens a file with the program that the system has for it. Gives what went wrong, if anything. */
  openPath(path: string): Promise<string>;
}

export const programs: Programs = {
  spawnDetached: (command, args) =>
    new Promise((resolve, reject) => {
      const child = spawn(command, args, { detached: true, stdio: 'ignore' });
      child.on('error', reject).on('spawn', () => {
        child.unref();
        resolve(true);
      });
    }),

  spawnAndWait: (command, args, onOutput) =>
    new Promise((resolve, reject) => {
      const child = spawn(command, args, { stdio: ['ignore', onOutput ? 'pipe' : 'ignore', 'ignore'] });
      child.stdout?.on('data', (part: Buffer) => onOutput?.(part.toString()));
      child.on('error', reject).on('close', (code, signal) => {
        if (code === 0) resolve();
        else reject(new Error(`${command} ended with ${signal ?? code}.`));
      });
    }),

  async openPath(path) {
    const [command, ...args] = opener();
    return programs.spawnDetached(command, [...args, path]).then(
      () => '',
      (error: unknown) => String(error),
    );
  },
};

const MOST_TRIES = 5;

/** Something else may hold a file for a moment. */
export const retryWithBackoff = async <Result>(
  name: string,
  attempt: (round: number) => Promise<Result>,
): Promise<Result> => {
  for (let round = 1; ; round++) {
    try {
      return await attempt(round);
    } catch (error) {
      const { code, message } = error as NodeJS.ErrnoException;
      if (round === MOST_TRIES)
        throw new Error(`Failed to ${name}. Last error: code=${code} message=${message}`, { cause: error });
      await pause(round ** 2 * 50);
    }
  }
};
