// Writes the type of all text keys, so that a misspelt key doesn't compile.
import { readFile, writeFile } from 'node:fs/promises';

/**
 * Walks the groups down to their texts and joins the names with dots: { a: { b: 'x' } } gives
 * 'a.b'.
 */
const list = (tree, prefix = '') =>
  Object.entries(tree).flatMap(([name, item]) =>
    typeof item === 'string' ? [prefix + name] : list(item, `${prefix}${name}.`),
  );
const read = async name => JSON.parse(await readFile(new URL(`locales/en-US/${name}.json`, import.meta.url), 'utf8'));

/**
 * A key in both catalogues would stand twice in the union; sorting keeps the output the same when
 * only the order in the catalogues changes.
 */
const keys = [...new Set([...list(await read('base')), ...list(await read('main'))])].sort();
const note = '// Made from the English catalogue by generate-text-keys.mjs: change the catalogue, then run it.';
const union = keys.map(key => `  | '${key}'`).join('\n');
await writeFile(new URL('text-keys.ts', import.meta.url), `${note}\n\nexport type TextKey =\n${union};\n`);
console.log(`${keys.length} text keys`);
