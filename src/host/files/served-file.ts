import { createReadStream } from 'node:fs';
import { realpath, stat } from 'node:fs/promises';
import { Readable } from 'node:stream';
import { askOthers, isOurs } from './user-files';

/** Small enough for a message between processes. */
const PIECE = 192 * 1024;

/** A file for a page, wherever it lies. Both ends of a range belong to it. */
export interface ServedFile {
  size: number;
  mtimeMs: number;
  read(range: { start: number; end: number }): Readable;
}

const piecesOf = async function* (path: string, start: number, end: number) {
  for (let from = start; from <= end; from += PIECE) {
    const piece = await askOthers('readPart', path, from, Math.min(PIECE, end + 1 - from));
    if (piece.length === 0) throw new Error(`"${path}" has become shorter.`);
    yield piece;
  }
};

/** Where links lead; nothing when there is no such file. */
export const whereItLies = (path: string): Promise<string | undefined> =>
  (isOurs(path) ? realpath(path) : askOthers('realPath', path)).catch(() => undefined);

/** Nothing when there is no such file, or no answer. */
export const openServedFile = async (path: string): Promise<ServedFile | undefined> => {
  if (isOurs(path)) {
    const facts = await stat(path).catch(() => undefined);
    if (!facts?.isFile()) return undefined;
    return { size: facts.size, mtimeMs: facts.mtimeMs, read: range => createReadStream(path, range) };
  }
  const facts = await askOthers('stat', path).catch(() => undefined);
  if (!facts?.file) return undefined;
  const read = ({ start, end }: { start: number; end: number }) =>
    Readable.from(piecesOf(path, start, end), { objectMode: false });
  return { size: facts.size, mtimeMs: facts.mtimeMs, read };
};
