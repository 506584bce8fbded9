import { readdir } from 'node:fs/promises';
import { homedir } from 'node:os';
import { extname, join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { untilBack } from '@/protocol/silent-drives';

export const fontFolders = (platform: NodeJS.Platform): string[] => {
  const home = homedir();
  switch (platform) {
    case 'win32':
      return [
        join(process.env.windir ?? 'C:\\Windows', 'Fonts'),
        join(process.env.LOCALAPPDATA ?? join(home, 'AppData/Local'), 'Microsoft/Windows/Fonts'),
      ];
    case 'darwin':
      return [
        join(home, 'Library/Fonts'),
        '/Library/Fonts',
        '/Network/Library/Fonts',
        '/System/Library/Fonts',
        '/System Folder/Fonts',
        '/System/Library/AssetsV2/com_apple_MobileAsset_Font7',
      ];
    case 'linux':
      return ['/usr/share/fonts', '/usr/local/share/fonts', join(home, '.fonts'), join(home, '.local/share/fonts')];
    default:
      throw new Error(`Unsupported platform: ${platform}`);
  }
};

const FONTS = new Set(['.ttf', '.otf', '.ttc', '.woff', '.woff2']);
const MAX_DEPTH = 10;

/** A drive that is away may be back soon. */
const RETURN = 5000;

const findFonts = async (folder: string, depth: number): Promise<string[]> => {
  if (depth > MAX_DEPTH) return [];
  const entries = await untilBack(() => readdir(folder, { withFileTypes: true }), RETURN).catch(() => []);
  const found = await Promise.all(
    entries.map(entry => {
      const path = join(folder, entry.name);
      if (entry.isDirectory()) return findFonts(path, depth + 1);
      return FONTS.has(extname(entry.name).toLowerCase()) ? [path] : [];
    }),
  );
  return found.flat();
};

const PATIENCE = 15_000;

/** One of the folders may lie on a drive that sleeps: the fonts of the others come without it. */
export const fontPaths = async (folders = fontFolders(process.platform), patience = PATIENCE): Promise<string[]> => {
  const inTime = (folder: string) =>
    Promise.race([findFonts(folder, 0), delay<string[]>(patience, [], { ref: false })]);
  const found = await Promise.all(folders.map(inTime));
  return [...new Set(found.flat())];
};
