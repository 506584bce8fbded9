declare function setInterval(handler: () => void, delay: number): unknown;
declare function clearInterval(timer: unknown): void;

/** How often an awake computer looks at the clock, and how long it may be too busy for that, in milliseconds. */
const [LOOK, BUSY] = [1000, 30_000];
/** Nobody's computer sleeps for a year. One whose clock began in 1970 gets the time from the network. */
const LONGEST_SLEEP = 365 * 24 * 3600_000;

/**
 * Fails when the computer has slept meanwhile: whoever began this went away with it, and somebody else may have a hand in
 * the machine. `onWaking` hears of it first, and can end what still runs.
 */
export async function whileAwake<Result>(
  run: () => Promise<Result>,
  onWaking: (reason: Error) => void = () => {},
): Promise<Result> {
  // The other clock may stand still in sleep.
  let looked = Date.now();
  let reason: Error | undefined;
  const look = () => {
    const now = Date.now();
    const hasSlept = now - looked > BUSY && now - looked < LONGEST_SLEEP;
    looked = now;
    if (hasSlept && !reason) onWaking((reason = new Error('The computer has slept meanwhile.')));
  };
  const timer = setInterval(look, LOOK);
  try {
    const result = await run();
    look();
    if (reason) throw reason;
    return result;
  } finally {
    clearInterval(timer);
  }
}
