import { fileHelper, makeFilePath } from '@/platform/bridge';
import { WorkerTasks } from '@/workers';
import type { ArchiveEntry } from './archive-worker';
import { isLeftover } from './file-names';

/** What a table brings along: a folder or an archive. Files are read when something names them. */
export interface FileCollection {
  readonly files: readonly CollectedFile[];
  /** In the order in which they are asked for. */
  read(files: readonly CollectedFile[]): Promise<Blob[]>;
  close(): void;
}
export interface CollectedFile {
  names: readonly string[];
}

/** Unpacked. More than that is no design, but an archive that was made to fill the memory. */
const LARGEST_FILE = 512 << 20;
const LARGEST_SHARE = 1 << 30;

const fetchFile = async (path: string): Promise<Blob> => {
  const response = await fetch(makeFilePath(path));
  if (!response.ok) throw new Error(`The file can’t be read: ${path}`);
  return response.blob();
};

export const openFolder = async (path: string): Promise<FileCollection | undefined> => {
  // The system knows what is a folder: its name may end like that of an archive.
  const entries = await fileHelper.readDirectory(path).catch(() => undefined);
  if (!entries) return undefined;
  const files = entries
    .map(entry => ({ names: [entry.path], path: entry.path }))
    .filter(file => !isLeftover(file.path));
  return {
    files,
    read: wanted => Promise.all(wanted.map(file => fetchFile((file as (typeof files)[number]).path))),
    close: () => undefined,
  };
};

export async function openArchive(path: string): Promise<FileCollection> {
  const worker = new WorkerTasks(() => new Worker(new URL('./archive-worker.ts', import.meta.url), { type: 'module' }));
  try {
    const entries = await worker.ask<ArchiveEntry[]>('open', await fetchFile(path));
    const files = entries.filter(({ names, size }) => !names.some(isLeftover) && size <= LARGEST_FILE);
    return {
      files,
      async read(wanted) {
        const indexes = (wanted as ArchiveEntry[]).map(({ index }) => index);
        const size = (wanted as ArchiveEntry[]).reduce((sum, file) => sum + file.size, 0);
        if (size > LARGEST_SHARE) throw new Error('The archive holds too much.');
        const contents = await worker.ask<{ index: number; content: Blob }[]>('extract', indexes);
        const byIndex = new Map(contents.map(({ index, content }) => [index, content]));
        return indexes.map(index => byIndex.get(index) ?? new Blob());
      },
      close: () => worker.end(),
    };
  } catch (error) {
    worker.end();
    throw error;
  }
}
