import { access, readFile } from 'node:fs/promises';
import { isSilence } from '@/protocol/silent-drives';

/** There is no such file. All else may pass: another program has it, or its drive is away for a moment. */
export const isMissing = (error: unknown): boolean =>
  ['ENOENT', 'ENOTDIR'].includes((error as NodeJS.ErrnoException).code ?? '');

/** Nothing when there is no such file. Fails when it can't be read: whoever took it for empty would write over it. */
export const readKept = (path: string): Promise<string | undefined> =>
  readFile(path, 'utf8').catch((error: unknown) => {
    if (isMissing(error)) return undefined;
    throw error;
  });

/** Fails when the file's drive doesn't answer: then nobody knows. */
export const exists = (path: string): Promise<boolean> =>
  access(path).then(
    () => true,
    (error: unknown) => {
      if (isSilence(error)) throw error;
      return false;
    },
  );
