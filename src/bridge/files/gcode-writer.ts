/*
 * Writes G-code files piece by piece and hands joining and wrapping of whole files to the host.
 * `writing` holds the latest write for each open path, and every new piece is chained to it, so
 * pieces land in the order of the calls even if the caller doesn't wait. A call with `isEnd`
 * closes the file; its text isn't written.
 */
import type { FileHelper } from '../file-types';
import { host } from '../host-operations';
import { log } from '../logger';
import { absolute, dataPath } from '../paths';

/** Files that are being written, each with its last write. */
const writing = new Map<string, Promise<unknown>>();

const close = async (path: string, last: Promise<unknown> | undefined) => {
  // Forgotten before the wait, so that a piece sent from now on starts a new file.
  writing.delete(path);
  if (!last) return path;
  await last.catch(() => {});
  log.info('close', path);
  try {
    const { size } = await host.stat(path);
    log.info('=> file size:', size);
    return { fileName: path, size };
  } catch (error) {
    log.error('close stream error.', error);
    return path;
  }
};

/** The first piece replaces an old file, later ones are added until the end is told. */
const writeGCode = async (relativePath: string, text: string, isEnd = false) => {
  const path = dataPath(relativePath);
  const last = writing.get(path);
  if (isEnd) return close(path, last);

  const piece = (last ?? Promise.resolve()).then(() => {
    // An empty later piece adds nothing, but an empty first one still replaces the old file. If
    // the previous write failed, this step is skipped and the same error is passed on.
    if (last && !text) return;
    return host.write(path, text, last ? { flag: 'a' } : undefined);
  });
  writing.set(path, piece);
  try {
    await piece;
    return path;
  } catch (error) {
    log.error('write error', error);
    // A later piece may have taken the entry already, and then it must stay.
    if (writing.get(path) === piece) writing.delete(path);
    throw error;
  }
};

export const gcodeFiles = {
  writeGCode,
  combineFiles: async (files: string[], output: string) => {
    await host.combine(files.map(dataPath), dataPath(output));
    return true;
  },
  writeWithHeadTail: async (head: string, path: string, tail: string, isAbsolute = false) => {
    await host.wrap(head, absolute(path, isAbsolute), tail);
    return path;
  },
} satisfies Partial<FileHelper>;
