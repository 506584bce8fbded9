import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { DEFAULT_LANGUAGE, LANGUAGES } from '@/protocol/languages';
import { MAX_TAB_LENGTH } from '@/protocol/view-events';
import { findText, mergeTexts, type TextTree } from '../text-tree';
import gaps from './gaps.json';

const listTexts = (tree: TextTree, prefix = ''): [key: string, text: string][] =>
  Object.entries(tree).flatMap(([name, item]) =>
    typeof item === 'string' ? [[prefix + name, item] as [string, string]] : listTexts(item, `${prefix}${name}.`),
  );
const PACKAGES = join(__dirname, '../../../extensions/core/lang');
/** Packages name these two after the language alone. */
const SHORT_NAMES: Record<string, string> = { 'en-US': 'en', 'zh-CN': 'zh' };

const readFile = (path: string, prefix?: string) =>
  new Map(listTexts(JSON.parse(readFileSync(path, 'utf8')) as TextTree, prefix));
/** What pages and machine packages say, by file. */
const read = (language: string): Record<string, Map<string, string>> => ({
  ...Object.fromEntries(
    readdirSync(join(__dirname, language))
      .filter(file => file.endsWith('.json'))
      .map(file => [file.slice(0, -5), readFile(join(__dirname, language, file))]),
  ),
  packages: readFile(join(PACKAGES, `${SHORT_NAMES[language] ?? language}.json`), 'ext.'),
});
const english = read(DEFAULT_LANGUAGE);

const placeholders = (text: string) => (text.match(/\{[\w-]+\}/g) ?? []).sort().join(' ');
/** Texts that say the same with other values: whoever shows them passes both. */
const OTHER_VALUES = new Set(['zh-CN mobile.device.calder_preview_check_tip', 'zh-hant ipad.connect.idle_notice']);

/** A language without letters of its script is a language that was forgotten. */
const SCRIPTS: Record<string, RegExp> = {
  'zh-CN': /\p{Script=Han}/u,
  'zh-hant': /\p{Script=Han}/u,
  ja: /[\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Han}]/u,
  ko: /\p{Script=Hangul}/u,
  ru: /\p{Script=Cyrillic}/u,
  uk: /\p{Script=Cyrillic}/u,
};

const present = readdirSync(__dirname, { withFileTypes: true }).flatMap(entry =>
  entry.isDirectory() ? entry.name : [],
);

it.each(present)('%s says all that English says', language => {
  expect(LANGUAGES).toHaveProperty(language);
  const kinds = read(language);
  const left = new Set((gaps as Record<string, string[]>)[language]);
  const help = `Write these texts in ${language}, or list their keys in gaps.json beside this test: then English shows.`;
  const wrong: string[] = [];
  for (const [kind, texts] of Object.entries(kinds)) {
    for (const key of english[kind].keys())
      if (!texts.has(key) && !left.has(key)) wrong.push(`${language} ${key}: missing`);
    for (const [key, text] of texts) {
      const original = english[kind].get(key);
      if (original === undefined && kind === 'packages') wrong.push(`${language} ${key}: unknown`);
      if (!text.trim()) wrong.push(`${language} ${key}: empty`);
      if (/[{}]/.test(text.replace(/\{[\w-]+\}/g, ''))) wrong.push(`${language} ${key}: braces`);
      if (original && placeholders(original) !== placeholders(text) && !OTHER_VALUES.has(`${language} ${key}`))
        wrong.push(`${language} ${key}: other placeholders than English`);
    }
  }
  expect(wrong, help).toEqual([]);
  const all = Object.values(kinds).flatMap(texts => [...texts.values()]);
  const script = SCRIPTS[language] ?? /\p{Script=Latin}/u;
  expect(all.filter(text => script.test(text)).length / all.length).toBeGreaterThan(0.85);
});

it.each(present)('%s names the limits that hold', language => {
  expect(read(language).main.get('common.dialog.create_prompt_content')).toMatch(
    new RegExp(`(?<!\\d)${MAX_TAB_LENGTH}(?!\\d)`),
  );
});

it('has a group for every key that the source puts together', () => {
  const texts = mergeTexts(
    ...['own', 'base', 'main'].map(
      kind => JSON.parse(readFileSync(join(__dirname, DEFAULT_LANGUAGE, `${kind}.json`), 'utf8')) as TextTree,
    ),
  );
  const sections = Object.keys(texts).join('|');
  const source = join(__dirname, '../..');
  // A machine's state has names of the same form.
  const whole = new RegExp(`(?<!updateReactiveData\\()'((?:${sections})\\.[\\w.-]+)'`, 'g');
  const attribute = new RegExp(`\\s(?!v-)[a-z][\\w-]*="((?:${sections})\\.[\\w.-]+)"`, 'g');
  const built = new RegExp(`\`((?:${sections})(?:\\.[\\w-]+)*)\\.\\$\\{`, 'g');
  const missing = readdirSync(source, { recursive: true, encoding: 'utf8' })
    // The canvas shows no texts; its names of functions look like keys.
    .filter(file => /(?<!\.test)\.(ts|vue)$/.test(file) && !file.startsWith('canvas') && !file.includes('testing/'))
    .flatMap(file => {
      const code = readFileSync(join(source, file), 'utf8');
      const lacks = (kind: string) => (match: RegExpMatchArray) => typeof findText(texts, match[1]) !== kind;
      return [
        ...[...code.matchAll(whole)].filter(lacks('string')),
        ...[...code.matchAll(attribute)].filter(lacks('string')),
        ...[...code.matchAll(built)].filter(lacks('object')),
      ].map(([, key]) => `${file}: ${key}`);
    });
  expect(missing).toEqual([]);
});
