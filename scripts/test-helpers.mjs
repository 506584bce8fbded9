import { join } from 'node:path';
import { createServer } from 'vite';
import { root } from './folders.mjs';

/** Reads the helpers of the end-to-end tests, which are TypeScript, for scripts that drive the application, too. */
export async function openTestHelpers() {
  const vite = await createServer({
    root,
    configFile: false,
    logLevel: 'error',
    server: { middlewareMode: true, ws: false, watch: null },
    appType: 'custom',
    resolve: { alias: { '@': join(root, 'src') } },
    optimizeDeps: { noDiscovery: true },
  });
  return { load: path => vite.ssrLoadModule(path), close: () => vite.close() };
}
