import { requestInstanceLock, type SecondStart } from './instance-lock';
import { type OpenedBrowser, openBrowser } from './open-browser';
import { startArguments } from './start-arguments';

export interface Beginning {
  /** Nothing when none is installed. */
  browser: OpenedBrowser | undefined;
  /** Until somebody hears them, further starts wait and ask again. */
  hearSecondStarts(listener: (message: SecondStart) => boolean): void;
  /** Takes all of it back, before the browser has shown anything. */
  undo(): void;
}

const beginNow = async (): Promise<Beginning | undefined> => {
  let secondStart = (_: SecondStart) => false;
  const release = await requestInstanceLock({ argv: startArguments, workingFolder: process.cwd() }, message =>
    secondStart(message),
  );
  if (!release) return undefined;
  const browser = await openBrowser();
  return {
    browser,
    hearSecondStarts: listener => (secondStart = listener),
    undo() {
      begun = undefined;
      browser?.process.kill('SIGKILL');
      browser?.socket.server.close();
      release();
    },
  };
};

let begun: Promise<Beginning | undefined> | undefined;

/**
 * Makes this the only instance and starts the browser; gives nothing when another instance has taken this start over.
 * `npm start` does so first of all, and the host then goes on with what has begun.
 */
export const begin = (): Promise<Beginning | undefined> => (begun ??= beginNow());
