import load from 'libarchive.js/src/webworker/wasm-gen/libarchive.js';
import wasm from 'libarchive.js/src/webworker/wasm-gen/libarchive.wasm?url';
import { serveWorker } from '@/workers/worker-shell';
import { readNames } from './file-names';

/** Reads zip, rar and 7z archives, which it gets once. */

const REGULAR_FILE = 0o100000;
const FILE_TYPE = 0o170000;

export interface ArchiveEntry {
  index: number;
  /** The path, in all ways in which it can be read. */
  names: string[];
  size: number;
}

/**
 * Sheets are zip archives, too. Where one stands uncompressed at the end of an archive of another kind, the library
 * would take all for it: it looks for a zip's mark near the end.
 */
const PADDING = 1 << 16;
const isZip = ([first, second]: Uint8Array) => first === 0x50 && second === 0x4b;

type Module = Awaited<ReturnType<typeof load>>;
let opened: { module: Module; start: number; length: number } | undefined;

async function open(archive: Blob): Promise<ArchiveEntry[]> {
  const module = await load({ locateFile: () => wasm });
  const bytes = new Uint8Array(await archive.arrayBuffer());
  const length = bytes.length + (isZip(bytes) ? 0 : PADDING);
  const start = module.cwrap('malloc', 'number', ['number'])(length) as number;
  if (!start) throw new Error('The archive is too large.');
  module.HEAPU8.set(bytes, start);
  module.HEAPU8.fill(0, start + bytes.length, start + length);
  opened = { module, start, length };
  const entries: ArchiveEntry[] = [];
  walk(entry => {
    entries.push(entry);
    return false;
  });
  return entries;
}

/** Goes through the archive once; hands over the content of the entries that are wanted. */
function walk(isWanted: (entry: ArchiveEntry) => boolean, take?: (entry: ArchiveEntry, content: Blob) => void) {
  const { module, start, length } = opened!;
  const call = (name: string, parameters: string[], ...values: unknown[]) =>
    module.cwrap(name, 'number', parameters)(...values) as number;
  const archive = call('archive_open', ['number', 'number', 'string', 'string'], start, length, null, 'en_US.UTF-8');
  try {
    for (let index = 0; ; index++) {
      const entry = call('get_next_entry', ['number'], archive);
      if (!entry) return;
      const path = call('archive_entry_pathname', ['number'], entry);
      const type = call('archive_entry_filetype', ['number'], entry) & FILE_TYPE;
      const size = call('archive_entry_size', ['number'], entry);
      const end = module.HEAPU8.indexOf(0, path);
      const found = { index, size, names: path ? readNames(module.HEAPU8.slice(path, end)) : [] };
      if (type !== REGULAR_FILE || !isWanted(found)) continue;
      const content = call('get_filedata', ['number', 'number'], archive, size);
      if (content <= 0) throw new Error('The archive is damaged.');
      take?.(found, new Blob([module.HEAPU8.slice(content, content + size)]));
      call('free', ['number'], content);
    }
  } finally {
    module.cwrap('archive_close', null, ['number'])(archive);
  }
}

/** The contents, in the order of the archive: files, which the page gets without holding them. */
function extract(indexes: number[]): { index: number; content: Blob }[] {
  const wanted = new Set(indexes);
  const contents: { index: number; content: Blob }[] = [];
  walk(
    ({ index }) => wanted.has(index),
    ({ index }, content) => contents.push({ index, content }),
  );
  return contents;
}

serveWorker({ open, extract });
