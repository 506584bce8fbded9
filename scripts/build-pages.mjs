// Bundles the pages, and puts them into the place of the former ones at once.
import { existsSync, readdirSync, renameSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { dist, root } from './folders.mjs';

/** The pages that can be built, each by itself; names the others. */
async function findGood(names, tryToBuild) {
  const good = [];
  for (const name of names) {
    try {
      await tryToBuild(name);
      good.push(name);
    } catch (reason) {
      console.error(`The page "${name}" can't be built: ${String(reason.message).slice(0, 600)}`);
    }
  }
  return good;
}

/** With `keepGoing` a page that can't be built is left out and named. */
export async function buildPages({ keepGoing }) {
  const { build } = await import('vite');
  const { NODE_ENV } = process.env;
  const pages = join(root, 'src/pages');
  const names = readdirSync(pages).filter(name => existsSync(join(pages, name, 'index.html')));
  const outDir = join(dist, `pages.${process.pid}`);
  const buildSome = (some, write = true) =>
    build({
      root: pages,
      configFile: join(root, 'vite.config.ts'),
      logLevel: 'error',
      build: {
        outDir,
        write,
        reportCompressedSize: false,
        rollupOptions: { input: Object.fromEntries(some.map(name => [name, join(pages, name, 'index.html')])) },
      },
    });
  try {
    await buildSome(names).catch(async error => {
      if (!keepGoing) throw error;
      await buildSome(await findGood(names, name => buildSome([name], false)));
    });
  } finally {
    // The bundler sets it for good; the tests or the host that follow have nothing to do with it.
    if (NODE_ENV === undefined) delete process.env.NODE_ENV;
    else process.env.NODE_ENV = NODE_ENV;
  }
  const target = join(dist, 'pages');
  const old = `${outDir}.old`;
  if (existsSync(target)) renameSync(target, old);
  renameSync(outDir, target);
  rmSync(old, { recursive: true, force: true });
}
