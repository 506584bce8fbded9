import { existsSync, readdirSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import vue from '@vitejs/plugin-vue';
import { defineConfig } from 'vite';

const here = (path: string) => fileURLToPath(new URL(path, import.meta.url));
const pages = here('src/pages');

/** Every folder of src/pages that holds an index.html is a page of its own. */
const entries = Object.fromEntries(
  readdirSync(pages)
    .filter(name => existsSync(`${pages}/${name}/index.html`))
    .map(name => [name, `${pages}/${name}/index.html`]),
);

export default defineConfig({
  root: pages,
  base: '/',
  publicDir: here('src/pages/public'),
  plugins: [vue()],
  resolve: { alias: { '@': here('src') } },
  worker: { format: 'es' },
  build: {
    outDir: here('dist/pages'),
    emptyOutDir: true,
    target: 'es2022',
    chunkSizeWarningLimit: 5000,
    rollupOptions: { input: entries },
  },
});
