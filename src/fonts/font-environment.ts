import { untilBack } from '@/protocol/silent-drives';
import type { StoredFontRecords } from './font-records';

/** Keeps what has been read of the font files, so that a later start parses new and changed files only. */
export interface FontRecordStore {
  load(): Promise<StoredFontRecords | undefined>;
  save(records: StoredFontRecords): Promise<void>;
}

/** What the font service needs of the page around it. Without a bridge, only the built-in fonts exist. */
export interface FontEnvironment {
  appVersion: string;
  /** "win32", "darwin", "linux" or "". */
  platform: string;
  /** Where the built-in fonts are served. */
  origin: string;
  systemFontPaths?(): Promise<string[]>;
  readFile?(path: string): Promise<Uint8Array | string>;
  /** In milliseconds. */
  modificationTime?(path: string): Promise<number | undefined>;
  records?: FontRecordStore;
  /** The stored "FontOpenConfig", JSON text. */
  openConfig?(): string | null;
}

/** The members of the page's bridge that serve fonts. */
export interface FontBridge {
  version: string;
  getOsPlatform(): string;
  getFontPaths(): Promise<string[]>;
  getFetchFileHost?(): string;
  fileHelper: { read(path: string): Promise<Uint8Array | string> };
  fs: { stat(path: string): Promise<{ mtimeMs: number }> };
}

export function createFontEnvironment(bridge?: FontBridge, records?: FontRecordStore): FontEnvironment {
  return {
    appVersion: bridge?.version ?? '',
    platform: bridge?.getOsPlatform() ?? '',
    origin: bridge?.getFetchFileHost?.() || location.origin,
    systemFontPaths: bridge && (() => bridge.getFontPaths()),
    readFile: bridge && (path => bridge.fileHelper.read(path)),
    modificationTime: bridge && (async path => (await bridge.fs.stat(path)).mtimeMs),
    records,
    openConfig: () => localStorage.getItem('FontOpenConfig'),
  };
}

export function isUrl(path: string, { origin }: Pick<FontEnvironment, 'origin'>): boolean {
  return /^(?:https?|wss?|file):/i.test(path) || (origin !== '' && path.startsWith(origin));
}

/** The address of a file that the pages serve, at this page's origin whichever page's list it came from. */
export function assetUrl(path: string, { origin }: Pick<FontEnvironment, 'origin'>): string {
  if (path.startsWith('data:')) return path;
  const { pathname, search } = new URL(path, origin);
  return new URL(pathname + search, origin).href;
}

/** How long a font's drive may be away, in milliseconds. */
const PATIENCE = 10_000;

/** Waits for a drive that is away: another font in the place of the wanted one would be burnt without a word. */
export async function loadFontBuffer(path: string, environment: FontEnvironment): Promise<Uint8Array | undefined> {
  const { readFile } = environment;
  try {
    if (readFile && !isUrl(path, environment) && !path.startsWith('data:')) {
      const content = await untilBack(() => readFile(path), PATIENCE);
      return typeof content === 'string' ? Uint8Array.from(content, unit => unit.charCodeAt(0)) : content;
    }
    const response = await fetch(path);
    if (!response.ok) throw new Error(`${response.status} ${response.statusText}`);
    return new Uint8Array(await response.arrayBuffer());
  } catch (error) {
    console.warn('ignore loadFontBuffer fail', path, error);
    return undefined;
  }
}
