import { delay } from '@/platform/async';
import { fileHelper, path as paths } from '@/platform/bridge';

/** A drive that answers at all has done so by then, in milliseconds. */
const PATIENCE = 2000;

/** Where links and ".." lead. Of a file whose drive sleeps or has gone, only its path can tell that. */
const placeOf = (path: string): Promise<string> => {
  const asWritten = paths.join(path);
  return Promise.race([fileHelper.realPath(path), delay(PATIENCE).then(() => asWritten)]).catch(() => asWritten);
};

/**
 * The addresses of open projects that lead to the same file by another way: through a link, or with "..". None of their
 * drives keeps the user from opening what lies elsewhere.
 */
export async function findAliases(path: string, open: readonly (string | undefined)[]): Promise<string[]> {
  const files = open.filter(url => url !== undefined).filter(url => !/^\w+:\/\//.test(url));
  const [file, ...places] = await Promise.all([path, ...files].map(placeOf));
  return files.filter((_, index) => places[index] === file);
}
