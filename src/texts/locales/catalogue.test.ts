import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { DEFAULT_LANGUAGE, LANGUAGES } from '@/protocol/languages';
import { MAX_TAB_LENGTH } from '@/protocol/view-events';
import { findNamedTexts, listTexts, readSource } from '../testing/named-texts';
import { findText, mergeTexts, type TextTree } from '../text-tree';
import { meant, sameEverywhere } from './shown-in-english.json';

const PACKAGES = join(__dirname, '../../../extensions/core/lang');
/** Packages name these two after the language alone. */
const SHORT_NAMES: Record<string, string> = { 'en-US': 'en', 'zh-CN': 'zh' };

const readTree = (path: string) => (existsSync(path) ? (JSON.parse(readFileSync(path, 'utf8')) as TextTree) : {});
/** What pages and machine packages show in a language, before English fills its gaps. */
const readTexts = (language: string): TextTree => ({
  ...mergeTexts(...['own', 'base', 'main'].map(kind => readTree(join(__dirname, language, `${kind}.json`)))),
  ext: readTree(join(PACKAGES, `${SHORT_NAMES[language] ?? language}.json`)),
});
const english = readTexts(DEFAULT_LANGUAGE);
const named = findNamedTexts(english);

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

/** Languages that share letters share words, too; whole phrases they don't. */
const isEnglish = (text: string, language: string) =>
  (language in SCRIPTS ? /[a-z]{2}/i : /[a-z]{2,}[^a-z\d(-]+[a-z]{2,}/i).test(text.replace(/\{[\w-]+\}/g, '')) &&
  !sameEverywhere.includes(text);

it.each(present)('%s says whatever a page shows', language => {
  expect(LANGUAGES).toHaveProperty(language);
  if (language === DEFAULT_LANGUAGE) return;
  const texts = new Map(listTexts(readTexts(language)));
  const shownInEnglish = listTexts(english).filter(
    ([key, text]) =>
      (named.has(key) || key.startsWith('ext.')) &&
      (!texts.has(key) || (texts.get(key) === text && isEnglish(text, language))),
  );
  const allowed = (meant as Record<string, string[]>)[language] ?? [];
  const keys = new Set(shownInEnglish.map(([key]) => key));
  expect(
    shownInEnglish
      .filter(([key]) => !allowed.includes(key))
      .map(([key, text]) => `${key} ${JSON.stringify(text)} in ${named.get(key) ?? 'a machine package'}`),
    `Write these texts in ${language}. What is to stay English is listed in shown-in-english.json.`,
  ).toEqual([]);
  expect(
    allowed.filter(key => !keys.has(key)),
    'These are written, or nobody shows them: take them out of shown-in-english.json.',
  ).toEqual([]);
});

it.each(present)('%s is written soundly', language => {
  const original = new Map(listTexts(english));
  const texts = listTexts(readTexts(language));
  const wrong = texts.flatMap(([key, text]) => [
    ...(key.startsWith('ext.') && !original.has(key) ? [`${key}: unknown`] : []),
    ...(text.trim() ? [] : [`${key}: empty`]),
    ...(/[{}]/.test(text.replace(/\{[\w-]+\}/g, '')) ? [`${key}: braces`] : []),
    ...(placeholders(original.get(key) ?? text) === placeholders(text) || OTHER_VALUES.has(`${language} ${key}`)
      ? []
      : [`${key}: other placeholders than English`]),
  ]);
  expect(wrong).toEqual([]);
  const script = SCRIPTS[language] ?? /\p{Script=Latin}/u;
  expect(texts.filter(([, text]) => script.test(text)).length / texts.length).toBeGreaterThan(0.85);
});

it.each(present)('%s names the limits that hold', language => {
  expect(findText(readTexts(language), 'common.dialog.create_prompt_content')).toMatch(
    new RegExp(`(?<!\\d)${MAX_TAB_LENGTH}(?!\\d)`),
  );
});

it('has a group for every key that the source puts together', () => {
  const { ext, ...texts } = english;
  const sections = Object.keys(texts).join('|');
  // A machine's state has names of the same form.
  const whole = new RegExp(`(?<!updateReactiveData\\()'((?:${sections})\\.[\\w.-]+)'`, 'g');
  const attribute = new RegExp(`\\s(?!v-)[a-z][\\w-]*="((?:${sections})\\.[\\w.-]+)"`, 'g');
  const built = new RegExp(`\`((?:${sections})(?:\\.[\\w-]+)*)\\.\\$\\{`, 'g');
  const unknown = readSource('src')
    // The canvas shows no texts; its names of functions look like keys.
    .filter(({ file }) => !file.startsWith('src/canvas/'))
    .flatMap(({ file, code }) => {
      const lacks = (kind: string) => (match: RegExpMatchArray) => typeof findText(texts, match[1]) !== kind;
      return [
        ...[...code.matchAll(whole)].filter(lacks('string')),
        ...[...code.matchAll(attribute)].filter(lacks('string')),
        ...[...code.matchAll(built)].filter(lacks('object')),
      ].map(([, key]) => `${file}: ${key}`);
    });
  expect(unknown).toEqual([]);
});
