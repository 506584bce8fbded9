// Builds the application into `dist/`, only what has changed: `npm run build [-- --force]`.
import { existsSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { buildExtensions } from './build-extensions.mjs';
import { buildLanguages } from './build-languages.mjs';
import { findPowerCut, giveLockBack, othersEnd, takeLock } from './build-lock.mjs';
import { buildNode } from './build-node.mjs';
import { buildPages } from './build-pages.mjs';
import { dist, root } from './folders.mjs';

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
const folders = readdirSync(join(root, 'src')).map(name => `src/${name}`);

/** What is built by itself, of which files and folders. */
const parts = {
  node: {
    name: 'the host',
    of: [
      'package.json',
      'scripts/build-node.mjs',
      'scripts/entries.mjs',
      'scripts/folders.mjs',
      'src/host',
      'src/compute',
      'src/geometry',
      'src/protocol',
      'src/bridge',
      'simulator',
    ],
    build: buildNode,
  },
  pages: {
    name: 'the pages',
    of: ['package.json', 'scripts/build-pages.mjs', 'vite.config.ts', ...folders],
    build: buildPages,
  },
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

const stampOf = name => join(dist, `.built-${name}`);
export const isBuilt = () => Object.keys(parts).every(name => existsSync(stampOf(name)));

/** What must be built, with the time of its last change. What was built since a power cut may be empty. */
const findOutdated = (powerCut = Infinity) => {
  known.clear();
  return Object.entries(parts).flatMap(([name, part]) => {
    const changed = newest(part.of);
    const isWhole = statSync(stampOf(name), { throwIfNoEntry: false })?.mtimeMs < powerCut;
    return isWhole && Number(readFileSync(stampOf(name), 'utf8')) >= changed ? [] : { name, part, changed };
  });
};

/**
 * With `keepGoing` a page that can't be built is left out and named. `begins` hears of each part that is built, `waits` of
 * another build that has to end first. Where all is up to date, nothing is written.
 */
export const build = async ({ force = false, keepGoing = false, begins = () => {}, waits = () => {} } = {}) => {
  await othersEnd(waits);
  // With `force` nothing counts as whole.
  const since = force ? 0 : findPowerCut();
  if (!findOutdated(since).length) return;
  await takeLock(waits);
  try {
    for (const { name, part, changed } of findOutdated(since)) {
      begins(part.name);
      await part.build({ keepGoing });
      writeFileSync(stampOf(name), String(changed));
    }
  } finally {
    giveLockBack();
  }
};

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  await build({ force: process.argv.includes('--force'), keepGoing: process.argv.includes('--keep-going') });
}
