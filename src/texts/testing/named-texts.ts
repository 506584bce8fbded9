import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { findText, type TextTree } from '../text-tree';

const ROOT = join(__dirname, '../../..');

export const listTexts = (tree: TextTree, prefix = ''): [key: string, text: string][] =>
  Object.entries(tree).flatMap(([name, item]) =>
    typeof item === 'string' ? [[prefix + name, item] as [string, string]] : listTexts(item, `${prefix}${name}.`),
  );

/** What runs: no tests and none of their helpers. */
export const readSource = (...folders: string[]): { file: string; code: string }[] =>
  folders
    .flatMap(folder =>
      readdirSync(join(ROOT, folder), { recursive: true, encoding: 'utf8' }).map(file => `${folder}/${file}`),
    )
    .filter(file => /(?<!\.test)\.(ts|vue)$/.test(file) && !/(^|\/)(testing|node_modules)\//.test(file))
    .map(file => ({ file, code: readFileSync(join(ROOT, file), 'utf8') }));

const WHOLE_KEY = /(['"`])([\w-]+(?:\.[\w-]+)+)\1/g;
const GROUP_BEFORE_NAME = /`([\w-]+(?:\.[\w-]+)*)\.\$\{/g;

/**
 * The texts that somebody may see, each with the first file that names it: by its key, by the group that an error
 * takes its title and content from, or by a group whose last name is put in while the page runs.
 */
export function findNamedTexts(texts: TextTree): Map<string, string> {
  const named = new Map<string, string>();
  for (const { file, code } of readSource('src', 'extensions')) {
    const add = (key: string) => named.has(key) || named.set(key, file);
    for (const [, , key] of code.matchAll(WHOLE_KEY)) {
      const found = findText(texts, key);
      if (typeof found === 'string') add(key);
      else if (found) for (const [name] of listTexts(found, `${key}.`)) add(name);
    }
    for (const [, group] of code.matchAll(GROUP_BEFORE_NAME)) {
      const found = findText(texts, group) ?? {};
      for (const [name, text] of Object.entries(found)) if (typeof text === 'string') add(`${group}.${name}`);
    }
  }
  return named;
}
