import { fileURLToPath } from 'node:url';
import vue from '@vitejs/plugin-vue';
import type { Plugin } from 'vite';
import { defineConfig } from 'vitest/config';

const alias = { '@': fileURLToPath(new URL('src', import.meta.url)) };

/** Some tests of pages start a server of their own. What they import for it is never meant for a browser. */
const nodeModules: Plugin = {
  name: 'node-modules',
  enforce: 'pre',
  resolveId: id => (id.startsWith('node:') ? { id, external: true } : undefined),
};

/** Pages reach the services that a test starts. Their own address has no server: what they fetch there isn't there. */
const pageFetch = {
  disableSameOriginPolicy: true,
  virtualServers: [{ url: 'http://localhost:3000/', directory: 'none' }],
};

export default defineConfig({
  test: {
    silent: 'passed-only',
    projects: [
      {
        plugins: [nodeModules, vue()],
        resolve: { alias },
        test: {
          name: 'unit',
          include: ['src/**/*.test.ts', 'simulator/**/*.test.ts', 'extensions/**/*.test.ts'],
          globalSetup: ['tests/helpers/own-temp.ts'],
          setupFiles: ['tests/helpers/patience.ts'],
          environmentOptions: { happyDOM: { settings: { fetch: pageFetch } } },
          // Ends what hangs: a busy machine takes long for the same work.
          testTimeout: 180_000,
          hookTimeout: 180_000,
        },
      },
      {
        resolve: { alias },
        test: {
          name: 'end-to-end',
          include: ['tests/**/*.test.ts'],
          setupFiles: ['tests/helpers/look-at-failures.ts'],
          testTimeout: 120_000,
          hookTimeout: 120_000,
          // A busy machine shows later what has been asked for.
          expect: { poll: { timeout: 20_000 } },
          // Each starts an application of its own, which has several processes.
          maxWorkers: '75%',
        },
      },
    ],
  },
});
