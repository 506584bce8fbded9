import { rm } from 'node:fs/promises';
import { isSafeAddress } from '../page-table';
import { download, type DownloadSettings } from './download';
import { exists } from './exists';
import { getFileHash } from './file-hash';
import { renameWhenFree } from './rename-when-free';

export interface AnnouncedFile {
  url: string;
  /** In hexadecimal, as the service tells it. */
  md5: string;
  /** Where the file shall stand. */
  path: string;
}

/** What came is not what was announced. */
export class WrongDigest extends Error {
  override name = 'WrongDigest';
}

const REDIRECTS = 5;
/** Nothing may arrive for so long before a transfer counts as dead. */
const IDLE_LIMIT = 30_000;
const accepts = (url: string) => URL.canParse(url) && isSafeAddress(new URL(url));

/** Whether a file is there and is the announced one. */
export const hasDigest = async (path: string, md5: string): Promise<boolean> =>
  (await exists(path)) && (await getFileHash(path, 'md5')).digest === md5.toLowerCase();

/**
 * The one way by which packages of any kind come here: extensions, languages, models, firmware, drivers and the
 * application itself. A file stands at its path only when it is whole and the announced one; one that is there already is
 * taken as it is.
 */
export const downloadVerified = async (
  { url, md5, path }: AnnouncedFile,
  settings: Omit<DownloadSettings, 'replace' | 'redirects' | 'accepts'> = {},
): Promise<string> => {
  if (!/^[\da-f]{32}$/i.test(md5 ?? '')) throw new Error(`Nobody says what ${url} must hold, so it isn’t fetched.`);
  if (await hasDigest(path, md5)) return path;
  const arriving = `${path}.temp`;
  try {
    await download(url, arriving, { idleLimit: IDLE_LIMIT, ...settings, replace: true, redirects: REDIRECTS, accepts });
    if (!(await hasDigest(arriving, md5))) throw new WrongDigest(`${url} is not the file that was announced.`);
    await renameWhenFree(arriving, path);
    return path;
  } catch (error) {
    // Another page has fetched the same file meanwhile, and has put it in its place first.
    if (await hasDigest(path, md5)) return path;
    throw error;
  } finally {
    await rm(arriving, { force: true });
  }
};
