// Builds the application into `dist/`, only what has changed: `npm run build [-- --force]`.
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { uptime } from 'node:os';
import { join, sep } from 'node:path';
import { fileURLToPath } from 'node:url';
import { buildExtensions } from './build-extensions.mjs';
import { buildLanguages } from './build-languages.mjs';
import { firstScripts, nodePrograms } from './entries.mjs';
import { dist, root } from './folders.mjs';

export { dist, root };

const newestBelow = folder =>
  readdirSync(folder, { withFileTypes: true }).reduce((last, entry) => {
    const path = `${folder}/${entry.name}`;
    return Math.max(last, entry.isDirectory() ? newestBelow(path) : statSync(path).mtimeMs);
  }, 0);

/** Each start asks, so what several parts are made of is looked at once. */
const known = new Map();
const changeOf = path => {
  if (!known.has(path)) known.set(path, statSync(path).isDirectory() ? newestBelow(path) : statSync(path).mtimeMs);
  return known.get(path);
};
const newest = names => Math.max(...names.map(name => changeOf(join(root, name))));
const common = ['package.json', 'scripts/build.mjs', 'scripts/entries.mjs', 'scripts/folders.mjs'];
const folders = readdirSync(join(root, 'src')).map(name => `src/${name}`);
const parts = {
  node: {
    name: 'the host',
    of: [...common, 'src/host', 'src/compute', 'src/geometry', 'src/protocol', 'src/bridge', 'simulator'],
    build: buildNode,
  },
  pages: { name: 'the pages', of: ['package.json', 'vite.config.ts', ...folders], build: buildPages },
  extensions: {
    name: 'the packages for machines',
    of: [
      'package.json',
      'scripts/build-extensions.mjs',
      'extensions',
      'src/devices/extension',
      'src/protocol',
      'simulator/machine',
    ],
    build: () => buildExtensions({ root, dist }),
  },
  garments: {
    name: 'the pictures of garments',
    of: ['package.json', 'scripts/build-garments.mjs', 'src/library/mockup/garments'],
    build: async () => (await import('./build-garments.mjs')).buildGarments({ root, dist }),
  },
  languages: {
    name: 'the list of languages',
    of: ['package.json', 'scripts/build-languages.mjs', 'src/protocol'],
    build: () => buildLanguages({ root, dist }),
  },
  shapes: {
    name: 'the ready shapes',
    of: ['package.json', 'scripts/build-shapes.mjs', 'scripts/shapes', 'src/library/shapes/shape-catalogue.ts'],
    // Read only now: nothing of it may be needed before packages are installed.
    build: async () => (await import('./build-shapes.mjs')).buildShapes({ root, dist }),
  },
};

/** A build outside the source tree finds its packages all the same. */
const linkPackages = () => {
  const link = join(dist, 'node_modules');
  if (!dist.startsWith(root + sep) && !existsSync(link)) symlinkSync(join(root, 'node_modules'), link, 'junction');
};

async function buildNode() {
  linkPackages();
  const { build } = await import('esbuild');
  const shared = {
    absWorkingDir: root,
    bundle: true,
    target: 'es2022',
    logLevel: 'warning',
    sourcemap: true,
    alias: { '@': './src' },
  };
  await Promise.all([
    build({
      ...shared,
      entryPoints: nodePrograms,
      outdir: dist,
      platform: 'node',
      format: 'esm',
      target: 'node20',
      splitting: true,
      chunkNames: 'host/part-[hash]',
      // These bring native code or files of their own.
      external: ['sharp', 'clipper2-wasm', 'svgo', 'serialport', 'usb', 'zxing-wasm'],
      banner: {
        js: "import { createRequire as createRequireOfNode } from 'node:module'; const require = createRequireOfNode(import.meta.url);",
      },
    }),
    build({ ...shared, entryPoints: firstScripts, outdir: dist, format: 'iife', minify: true }),
  ]);
  copyFileSync(join(root, 'src/compute/package.json'), join(dist, 'resources/@qarro/kvx_cpp_module/package.json'));
}

async function buildPages({ keepGoing }) {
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
    await buildSome(names);
  } catch (error) {
    if (!keepGoing) throw error;
    const good = [];
    for (const name of names) {
      try {
        await buildSome([name], false);
        good.push(name);
      } catch (reason) {
        console.error(`The page "${name}" can't be built: ${String(reason.message).slice(0, 600)}`);
      }
    }
    await buildSome(good);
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

const isRunning = pid => {
  try {
    process.kill(pid, 0);
    return true;
  } catch (error) {
    return error.code === 'EPERM';
  }
};

const lock = join(dist, '.building');
/** Whoever takes the lock writes its name into it at once, if the disk has room. */
const NAMELESS = 1000;

/** Nothing without a lock. One that is older than the computer's last start is left of a power cut. */
const readLock = () => {
  const status = statSync(lock, { throwIfNoEntry: false });
  if (!status) return undefined;
  const since = status.mtimeMs;
  const isLost = since < Date.now() - uptime() * 1000;
  let owner = 0;
  try {
    owner = Number(readFileSync(lock, 'utf8'));
  } catch {
    // It has just gone, or belongs to somebody else.
  }
  const isHeld = owner ? owner !== process.pid && isRunning(owner) : Date.now() - since < NAMELESS;
  return { since, isLost, isHeld: isHeld && !isLost };
};

const othersEnd = async waits => {
  while (readLock()?.isHeld) {
    waits();
    await new Promise(done => setTimeout(done, 200));
  }
};

/** Nothing can be written into the folder of built files, and nothing there has been touched. */
export class NoPlaceToBuild extends Error {}

const takeLock = async waits => {
  for (;;) {
    await othersEnd(waits);
    try {
      mkdirSync(dist, { recursive: true });
      rmSync(lock, { force: true });
      writeFileSync(lock, String(process.pid), { flag: 'wx' });
      return;
    } catch (cause) {
      if (cause.code === 'EEXIST') continue;
      throw new NoPlaceToBuild(`Loomwork can’t be built: ${cause.message}`, { cause });
    }
  }
};

const stampOf = name => join(dist, `.built-${name}`);
export const isBuilt = () => Object.keys(parts).every(name => existsSync(stampOf(name)));

/** What must be built, with the time of its last change. After a power cut, what came last may be empty. */
const findOutdated = powerCut => {
  known.clear();
  return Object.entries(parts).flatMap(([name, part]) => {
    const changed = newest(part.of);
    const stamp = statSync(stampOf(name), { throwIfNoEntry: false });
    const isWhole = stamp && !(stamp.mtimeMs >= powerCut);
    return isWhole && Number(readFileSync(stampOf(name), 'utf8')) >= changed ? [] : { name, part, changed };
  });
};

/**
 * With `keepGoing` a page that can't be built is left out and named. `begins` hears of each part that is built, `waits` of
 * another build that has to end first. Where all is up to date, nothing is written.
 */
export const build = async ({ force = false, keepGoing = false, begins = () => {}, waits = () => {} } = {}) => {
  await othersEnd(waits);
  const left = readLock();
  const powerCut = force ? 0 : left?.isLost ? left.since : Infinity;
  if (!findOutdated(powerCut).length) return;
  await takeLock(waits);
  try {
    for (const { name, part, changed } of findOutdated(powerCut)) {
      begins(part.name);
      await part.build({ keepGoing });
      writeFileSync(stampOf(name), String(changed));
    }
  } finally {
    rmSync(lock, { force: true });
  }
};

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  await build({ force: process.argv.includes('--force'), keepGoing: process.argv.includes('--keep-going') });
}
