// The languages that the application brings. Their texts are part of the pages; packs from the service add to them.
import { createHash } from 'node:crypto';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { readSource } from './read-source.mjs';

export const buildLanguages = async ({ root, dist }) => {
  const { version } = JSON.parse(readFileSync(join(root, 'package.json'), 'utf8'));
  const { LANGUAGES } = await readSource(join(root, 'src/protocol/languages.ts'));
  const supportLangs = Object.entries(LANGUAGES).map(([lang, label]) => ({ lang, label, platForm: ['pc'] }));
  // Another set replaces the user's copy of this one, also while the application's version stays.
  const build = createHash('sha1').update(JSON.stringify(supportLangs)).digest('hex').slice(0, 8);
  const target = join(dist, 'resources/@tenvik/kvx-l10n');
  mkdirSync(target, { recursive: true });
  writeFileSync(join(target, 'package.json'), JSON.stringify({ version, build, supportLangs }));
};
