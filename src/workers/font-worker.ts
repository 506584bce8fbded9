/*
 * Runs font reading in a worker: the bytes are parsed as a font file first, then turned into
 * records that carry path and source.
 */
import { readFontFile } from '@/io/fonts/font-file';
import { toFontRecords } from '@/io/fonts/font-records';
import type { FontSource } from '@/io/fonts/types';
import { serveWorker } from '@/pages/shared/workers/worker-shell';

serveWorker({
  readRecords: async ({ bytes, path, source }: { bytes: Uint8Array; path: string; source: FontSource }) =>
    toFontRecords(await readFontFile(bytes), path, source),
});
