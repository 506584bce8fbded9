import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import vue from '@vitejs/plugin-vue';
import { defineConfig, type Plugin } from 'vite';
import { agreementMarkup } from './src/pages/agreement/markup';

const here = (path: string) => fileURLToPath(new URL(path, import.meta.url));
const pages = here('src/pages');

/** Every folder of src/pages that holds an index.html is a page of its own. */
const entries = Object.fromEntries(
  readdirSync(pages)
    .filter(name => existsSync(`${pages}/${name}/index.html`))
    .map(name => [name, `${pages}/${name}/index.html`]),
);

const vueFolder = here('node_modules/vue');
const { version } = JSON.parse(readFileSync(`${vueFolder}/package.json`, 'utf8')) as { version: string };
const vueFile = `assets/vue-${version}.js`;

/**
 * Packages of machine models load while a page runs, and share its reactivity and its components. So Vue is no part of
 * the pages' own code: it lies at an address where both find it.
 */
const sharedVue: Plugin = {
  name: 'shared-vue',
  apply: 'build',
  config: () => ({ build: { rollupOptions: { external: ['vue'] } } }),
  transformIndexHtml: (_html, { path }) =>
    // The window's own page and the launch screen do without.
    /^\/(shell|launch)\//.test(path)
      ? []
      : [
          {
            tag: 'script',
            attrs: { type: 'importmap' },
            injectTo: 'head-prepend',
            children: JSON.stringify({ imports: { vue: `/${vueFile}` } }),
          },
          { tag: 'link', attrs: { rel: 'modulepreload', href: `/${vueFile}` }, injectTo: 'head' },
        ],
  generateBundle() {
    const source = readFileSync(`${vueFolder}/dist/vue.runtime.esm-browser.prod.js`, 'utf8');
    this.emitFile({ type: 'asset', fileName: vueFile, source });
  },
};

const agreement: Plugin = {
  name: 'agreement',
  transformIndexHtml: (html, { path }) =>
    path.startsWith('/agreement/') ? html.replace('<!-- agreement -->', agreementMarkup()) : html,
};

/** Without this, pages come up in another font and change it before the reader's eyes. */
const preloadedFont: Plugin = {
  name: 'preloaded-font',
  apply: 'build',
  transformIndexHtml: {
    order: 'post',
    handler(_html, { bundle = {} }) {
      const font = Object.keys(bundle).find(name => /inter-latin-wght-normal.*\.woff2$/.test(name));
      const attrs = { rel: 'preload', as: 'font', type: 'font/woff2', crossorigin: true, href: `/${font}` };
      return font ? [{ tag: 'link', attrs, injectTo: 'head' }] : [];
    },
  },
};

/** What a start shows, and the editor, which comes next. */
const firstPages = ['shell', 'launch', 'message', 'home', 'tabbar', 'project'];

interface Modules {
  getModuleInfo(id: string): { importedIds: string[]; dynamicallyImportedIds: string[] } | null;
}

/** All that a page imports; with `later`, also what it fetches only when it is wanted. */
function neededBy(page: string, modules: Modules, { later = false } = {}): Set<string> {
  const needed = new Set([`${pages}/${page}/main.ts`]);
  for (const id of needed) {
    const { importedIds = [], dynamicallyImportedIds = [] } = modules.getModuleInfo(id) ?? {};
    for (const next of later ? [...importedIds, ...dynamicallyImportedIds] : importedIds) needed.add(next);
  }
  return needed;
}

/** Tells which of these pages need a module. */
const users = (names: readonly string[], options?: { later: boolean }) => {
  let needed: Map<string, Set<string>> | undefined;
  return (id: string, modules: Modules) => {
    needed ??= new Map(names.map(page => [page, neededBy(page, modules, options)]));
    return names.filter(page => needed!.get(page)!.has(id));
  };
};

/**
 * Left to itself, the bundler makes a file for every set of pages and dialogs that need the same modules: a hundred for
 * the tab bar alone, and each costs the start a request. Here what the same first pages need comes in one file, so that
 * they load few files and nothing that they don't need. What only one of them begins with is told apart by the other
 * pages that may want it some time.
 */
const filesOfFirstPages = () => {
  const beginners = users(firstPages);
  const all = users(Object.keys(entries), { later: true });
  const ofSeveral = (count: number) => ({
    name(id: string, modules: Modules) {
      const names = beginners(id, modules);
      return names.length === count ? names.join('-') : null;
    },
    // A group takes in what its modules import. That has at least as many users, so theirs come first.
    priority: Object.keys(entries).length + count,
  });
  const ofOne = (count: number) => ({
    name(id: string, modules: Modules) {
      if (beginners(id, modules).length !== 1) return null;
      const names = all(id, modules);
      return names.length === count ? `one-of-${names.join('-')}` : null;
    },
    priority: count,
  });
  return [
    ...Object.keys(entries).map((_, index) => ofOne(index + 1)),
    ...firstPages.slice(1).map((_, index) => ofSeveral(index + 2)),
  ];
};

export default defineConfig({
  root: pages,
  base: '/',
  publicDir: here('src/pages/public'),
  // A comment beside a component's root would make it two, and what holds on to the root finds none.
  plugins: [vue({ template: { compilerOptions: { comments: false } } }), sharedVue, agreement, preloadedFont],
  resolve: { alias: { '@': here('src') } },
  worker: { format: 'es' },
  build: {
    outDir: here('dist/pages'),
    emptyOutDir: true,
    target: 'es2022',
    chunkSizeWarningLimit: 5000,
    modulePreload: { polyfill: false },
    rollupOptions: { input: entries, output: { codeSplitting: { groups: filesOfFirstPages() } } },
  },
});
