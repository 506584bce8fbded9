import { readFile } from 'node:fs/promises';
import { vi } from 'vitest';
import type { FontEnvironment } from '../../src/fonts/font-environment';
import { FontManager } from '../../src/fonts/font-manager';

/** The fonts that come with the application, read from their packages. */
export function fontsOfPackages(): FontManager {
  vi.stubGlobal('fetch', async (address: string) => {
    const path = decodeURIComponent(new URL(address).pathname).replace(/^.*?\/node_modules\//, 'node_modules/');
    return new Response(await readFile(path));
  });
  return new FontManager({
    appVersion: '1.0.0',
    platform: 'linux',
    origin: 'http://common.loomwork.localhost',
    systemFontPaths: async () => [],
    readFile,
    modificationTime: async () => 1,
    records: { load: async () => undefined, save: async () => {} },
  } as unknown as FontEnvironment);
}
