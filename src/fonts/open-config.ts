/** How much the computer is asked for at once. */
export interface OpenConfig {
  /** Files read at the same time. */
  concurNum: number;
  /** Milliseconds of rest after each newly parsed file. */
  waitTime: number;
  /** Newly parsed files for each run. */
  maxLimit?: number;
}

/** As it is set for the page, else as many at once as its processors bear. */
export function openConfig(stored: string | null | undefined): OpenConfig {
  const processors = globalThis.navigator?.hardwareConcurrency;
  const config: OpenConfig = {
    concurNum: processors ? Math.min(4, Math.max(1, Math.floor(processors / 4))) : 2,
    waitTime: 0,
  };
  try {
    const given = JSON.parse(stored ?? '{}') ?? {};
    if (Number.isFinite(given.concurNum) && given.concurNum > 0)
      config.concurNum = Math.max(1, Math.floor(given.concurNum));
    if (Number.isFinite(given.waitTime) && given.waitTime >= 0) config.waitTime = given.waitTime;
    if (Number.isFinite(given.maxLimit) && given.maxLimit >= 0) config.maxLimit = given.maxLimit;
  } catch (error) {
    console.warn('FontOpenConfig', error);
  }
  return config;
}
