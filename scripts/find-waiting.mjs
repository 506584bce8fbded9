// Finds files of the host that may stand still for a disk: they take a function from node:fs that ends in "Sync". While
// one waits, no order reaches a machine. These do so before the first page is there or at the very end, or read and
// write a small file of our own, or a port that never waits.
import { readdirSync, readFileSync } from 'node:fs';
import { join, sep } from 'node:path';

const host = 'src/host';
const allowed = new Set([
  'compute/module-file.ts',
  'devices/model-list.ts',
  'devices/serial/esp-flasher.ts',
  'devices/serial/machine-port.ts',
  'files/data-json.ts',
  'files/mac-serial-driver.ts',
  'files/replace-file.ts',
  'instance-lock.ts',
  'json-store.ts',
  'logging/host-logger.ts',
  'logging/stored-filter.ts',
  'online/service-settings.ts',
  'open-browser.ts',
  'page-server.ts',
  'page-table.ts',
  'shell/find-browser.ts',
  'shell/last-place.ts',
  'shell/mend-databases.ts',
  'shell/prepare-profile.ts',
  'start-failure.ts',
  'updates/ext-updater.ts',
  'updates/lang-updater.ts',
]);
const imports = /import \{([^}]*)\} from 'node:fs'/;

/** True when there are none but the known ones. */
export const findWaiting = () => {
  const files = readdirSync(host, { recursive: true })
    .map(name => name.replaceAll(sep, '/'))
    .filter(name => /(?<!\.test)\.ts$/.test(name) && !name.includes('testing/'));
  const waiting = files.filter(name => /Sync\b/.test(imports.exec(readFileSync(join(host, name), 'utf8'))?.[1] ?? ''));
  const news = waiting.filter(name => !allowed.has(name));
  const old = [...allowed].filter(name => !waiting.includes(name));
  for (const name of news) console.error(`${host}/${name} makes the host wait for a disk: use node:fs/promises.`);
  for (const name of old) console.error(`${host}/${name} needs no exception in scripts/find-waiting.mjs any more.`);
  return news.length + old.length === 0;
};
