import { isSilence } from '@/protocol/silent-drives';
import { fs } from '../bridge';

/** Nothing when the file isn't there. Fails when its drive doesn't answer: then nobody knows. */
export const findFile = async (path: string): Promise<Awaited<ReturnType<typeof fs.stat>> | undefined> => {
  try {
    return await fs.stat(path);
  } catch (error) {
    if (isSilence(error)) throw error;
    return undefined;
  }
};
