declare function setTimeout(handler: () => void, delay: number): unknown;

/** Tells a page which drives keep it waiting; an empty list when none does any more. */
export const SILENT_DRIVES = 'SILENT_DRIVES';

/** How systems say that a drive doesn't answer. What lies there may well be there. */
const SILENCE = new Set([
  'EAGAIN',
  'EBUSY',
  'ECONNABORTED',
  'ECONNRESET',
  'EHOSTDOWN',
  'EHOSTUNREACH',
  'EIO',
  'ENETDOWN',
  'ENETUNREACH',
  'ENODEV',
  'ENOTCONN',
  'ENXIO',
  'ESTALE',
  'ETIMEDOUT',
  'UNKNOWN',
]);

/** Whether a file's drive, not the lack of the file, made something fail, whoever tells it. */
export const isSilence = (error: unknown): boolean => {
  if (typeof error !== 'object' || error === null) return false;
  const { code, cause } = error as { code?: string; cause?: unknown };
  return SILENCE.has(code ?? '') || isSilence(cause);
};

const PAUSE = 300;

/** Asks again while a drive is away, for so many milliseconds at most. */
export const untilBack = async <T>(ask: () => Promise<T>, patience: number): Promise<T> => {
  for (let waited = 0; ; waited += PAUSE) {
    try {
      return await ask();
    } catch (error) {
      if (!isSilence(error) || waited >= patience) throw error;
    }
    await new Promise<void>(done => void setTimeout(done, PAUSE));
  }
};
