import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { replaceFileSync } from '../files/replace-file';

// The browser's databases keep each change in a log: blocks of 32 KB with pieces of records, each with a checksum, its
// length and its place in the record.
const BLOCK = 32768;
const HEAD = 7;
const PLACE = { whole: 1, first: 2, middle: 3, last: 4 };

const CHECKSUMS = Uint32Array.from({ length: 256 }, (_, byte) => {
  let value = byte;
  for (let bit = 0; bit < 8; bit++) value = value & 1 ? (value >>> 1) ^ 0x82f63b78 : value >>> 1;
  return value;
});
const checksumOf = (bytes: Uint8Array): number => {
  let value = ~0;
  for (const byte of bytes) value = (value >>> 8) ^ CHECKSUMS[(value ^ byte) & 255];
  value = ~value;
  return (((value >>> 15) | (value << 17)) + 0xa282ead8) >>> 0;
};

/** The length of the piece that begins there; nothing when none does, or not all of it is there. */
function pieceAt(log: Buffer, start: number): number | undefined {
  const length = log.readUInt16LE(start + 4);
  const end = start + HEAD + length;
  const isPossible = log[start + 6] >= PLACE.whole && log[start + 6] <= PLACE.last;
  if (!isPossible || end > log.length || (start % BLOCK) + HEAD + length > BLOCK) return undefined;
  return checksumOf(log.subarray(start + 6, end)) === log.readUInt32LE(start) ? length : undefined;
}

/** All records that are whole, and whether there is nothing else. */
export function readLog(log: Buffer): { records: Buffer[]; isSound: boolean } {
  const records: Buffer[] = [];
  let pieces: Buffer[] = [];
  let isSound = true;
  let start = 0;
  while (start + HEAD <= log.length) {
    const rest = BLOCK - (start % BLOCK);
    if (rest < HEAD) {
      start += rest;
      continue;
    }
    const length = pieceAt(log, start);
    if (length === undefined) {
      [isSound, pieces, start] = [false, [], start + 1];
      continue;
    }
    const place = log[start + 6];
    const begins = place === PLACE.whole || place === PLACE.first;
    if (begins !== (pieces.length === 0)) isSound = false;
    if (begins) pieces = [];
    if (begins || pieces.length) pieces.push(log.subarray(start + HEAD, start + HEAD + length));
    if (pieces.length && (place === PLACE.whole || place === PLACE.last)) {
      records.push(Buffer.concat(pieces));
      pieces = [];
    }
    start += HEAD + length;
  }
  return { records, isSound: isSound && pieces.length === 0 && start >= log.length };
}

function placeOf(isFirst: boolean, isLast: boolean): number {
  if (isFirst && isLast) return PLACE.whole;
  if (isFirst) return PLACE.first;
  return isLast ? PLACE.last : PLACE.middle;
}

function toPiece(content: Buffer, place: number): Buffer {
  const piece = Buffer.concat([Buffer.alloc(HEAD), content]);
  piece.writeUInt16LE(content.length, 4);
  piece[6] = place;
  piece.writeUInt32LE(checksumOf(piece.subarray(6)));
  return piece;
}

export function writeLog(records: Buffer[]): Buffer {
  const parts: Buffer[] = [];
  /** In the block that is being filled. */
  let room = BLOCK;
  const add = (part: Buffer) => {
    parts.push(part);
    room = room - part.length || BLOCK;
  };
  for (const record of records) {
    let rest = record;
    let isFirst = true;
    do {
      if (room < HEAD) add(Buffer.alloc(room));
      const content = rest.subarray(0, room - HEAD);
      rest = rest.subarray(content.length);
      add(toPiece(content, placeOf(isFirst, rest.length === 0)));
      isFirst = false;
    } while (rest.length > 0);
  }
  return Buffer.concat(parts);
}

/**
 * What a full disk or a power cut has left half written, the browser writes on behind. At the next start it takes the
 * whole database for damaged and deletes it, with the copies of all unsaved projects: so the half record goes before.
 */
export function mendDatabases(profile: string): void {
  const root = join(profile, 'Default/IndexedDB');
  let files: string[] = [];
  try {
    files = readdirSync(root, { recursive: true }) as string[];
  } catch {
    // There are none yet.
  }
  for (const name of files.filter(name => /leveldb.(\d+\.log|MANIFEST-\d+)$/.test(name)))
    try {
      const { records, isSound } = readLog(readFileSync(join(root, name)));
      if (isSound) continue;
      console.warn('=> mend database', name);
      replaceFileSync(join(root, name), writeLog(records));
    } catch (error) {
      console.error('=> mend database', name, error);
    }
}
