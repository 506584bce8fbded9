import type { StoredFontRecords } from '@/fonts';
import { readFontList } from '@/fonts/font-list-reader';
import { HOST_PATHS } from '@/protocol/shell';
import { serveWorker } from '@/workers/worker-shell';

export interface FontListRequest {
  appVersion: string;
  platform: string;
  origin: string;
  /** The computer's font files, each with the time of its last change. */
  files: [path: string, modified: number | undefined][];
  stored?: StoredFontRecords;
  openConfig: string | null;
}

/** Of a font, all but its outlines: most of the time went into their way here. */
const readFile = async (path: string) => {
  const address = path.replaceAll('\\', '/').split('/').map(encodeURIComponent).join('/');
  const response = await fetch(HOST_PATHS.fontFacts + address);
  if (!response.ok) throw new Error(`${response.status} ${path}`);
  return new Uint8Array(await response.arrayBuffer());
};

serveWorker({
  async read({ files, stored, openConfig, ...page }: FontListRequest) {
    const modified = new Map(files);
    const records = {
      load: () => Promise.resolve(stored),
      save: (changed: StoredFontRecords) => {
        stored = changed;
        return Promise.resolve();
      },
    };
    const list = await readFontList(
      {
        ...page,
        readFile,
        records,
        systemFontPaths: () => Promise.resolve([...modified.keys()]),
        modificationTime: path => Promise.resolve(modified.get(path)),
        openConfig: () => openConfig,
      },
      () => {},
    );
    return { list, stored };
  },
});
