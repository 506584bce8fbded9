/*
 * Reads a font file's bytes in a worker and answers with the records of its listable faces.
 */
import { serveWorker } from '@/workers/worker-shell';
import { readFontFile } from './font-file';
import { toFontRecords } from './font-records';
import type { FontSource } from './types';

serveWorker({
  readRecords: async ({ bytes, path, source }: { bytes: Uint8Array; path: string; source: FontSource }) =>
    toFontRecords(await readFontFile(bytes), path, source),
});
