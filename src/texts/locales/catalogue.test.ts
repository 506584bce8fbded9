/*
 * Checks the catalogues of the language folders, together with the texts of the machine packages,
 * against English and against the source code. English is read once, and so is the list of keys
 * that somebody may see; each language folder then gets its own run of tests. One group looks for
 * texts still shown in English, the next for flaws within a language, and the last test for keys
 * in the source that no text answers.
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { describe, expect, it } from 'vitest';
import { DEFAULT_LANGUAGE, LANGUAGES } from '@/protocol/languages';
import { MAX_TAB_LENGTH } from '@/protocol/view-events';
import { findNamedTexts, listTexts, readSource } from '../testing/named-texts';
import { findText, mergeTexts, type TextTree } from '../text-tree';
import { meant, sameEverywhere } from './shown-in-english.json';

const PACKAGES = join(__dirname, '../../../extensions/core/lang');
/** Packages name these two after the language alone. */
const SHORT_NAMES: Record<string, string> = { 'en-US': 'en', 'zh-CN': 'zh' };

/**
 * A missing file counts as an empty tree, so a language may do without one of the catalogues.
 */
const readTree = (path: string) => (existsSync(path) ? (JSON.parse(readFileSync(path, 'utf8')) as TextTree) : {});
/** What pages and machine packages show in a language, before English fills its gaps. */
const readTexts = (language: string): TextTree => ({
  ...mergeTexts(...['own', 'base', 'main'].map(kind => readTree(join(__dirname, language, `${kind}.json`)))),
  ext: readTree(join(PACKAGES, `${SHORT_NAMES[language] ?? language}.json`)),
});
const english = readTexts(DEFAULT_LANGUAGE);
const named = findNamedTexts(english);

/** A language without letters of its script is a language that was forgotten. */
const SCRIPTS: Record<string, RegExp> = {
  'zh-CN': /\p{Script=Han}/u,
  'zh-hant': /\p{Script=Han}/u,
  ja: /[\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Han}]/u,
  ko: /\p{Script=Hangul}/u,
  ru: /\p{Script=Cyrillic}/u,
  uk: /\p{Script=Cyrillic}/u,
};

/**
 * The folders are the list: a new language folder is tested without a change here.
 */
const languages = readdirSync(__dirname, { withFileTypes: true })
  .filter(entry => entry.isDirectory())
  .map(({ name }) => name);

const withoutValues = (text: string) => text.replace(/\{[\w-]+\}/g, '');

/** Languages that share letters share words, too; whole phrases they don't. */
function looksEnglish(text: string, language: string): boolean {
  // In another script two Latin letters in a row are enough, as in "Plywood". A language with
  // Latin letters needs two words in a row: "Batch design" counts, "Plywood" and "Wi-Fi" don't.
  // Placeholders go first, as their names are Latin letters, too.
  const english = language in SCRIPTS ? /[a-z]{2}/i : /[a-z]{2,}[^a-z\d(-]+[a-z]{2,}/i;
  return english.test(withoutValues(text)) && !sameEverywhere.includes(text);
}

// English is left out: compared with itself, its phrases would count as untranslated.
describe.each(languages.filter(language => language !== DEFAULT_LANGUAGE))('%s', language => {
  const texts = new Map(listTexts(readTexts(language)));
  const allowed = (meant as Record<string, string[]>)[language] ?? [];
  // Texts of machine packages count as seen even when no source file names them.
  const isSeen = (key: string) => named.has(key) || key.startsWith('ext.');
  // The same text as in English is no proof by itself: it counts only when it looks English as
  // well.
  const isMissing = (key: string, text: string) =>
    !texts.has(key) || (texts.get(key) === text && looksEnglish(text, language));
  const shownInEnglish = listTexts(english).filter(([key, text]) => isSeen(key) && isMissing(key, text));

  it('says whatever a page shows', () => {
    const forgotten = shownInEnglish.filter(([key]) => !allowed.includes(key));
    const lines = forgotten.map(
      ([key, text]) => `${key} ${JSON.stringify(text)} in ${named.get(key) ?? 'a machine package'}`,
    );
    expect(
      lines,
      `Write these texts in ${language}. What is to stay English is listed in shown-in-english.json.`,
    ).toEqual([]);
  });

  // The other direction: an entry whose text has since been translated, or is no longer named,
  // fails here, so the list of exceptions can't go stale.
  it('lists as English only what is', () => {
    const keys = new Set(shownInEnglish.map(([key]) => key));
    expect(
      allowed.filter(key => !keys.has(key)),
      'These are written, or nobody shows them: take them out of shown-in-english.json.',
    ).toEqual([]);
  });
});

/**
 * Sorted, because word order differs between languages: '{b} of {a}' equals '{a} of {b}'. A
 * placeholder used twice counts twice.
 */
const placeholders = (text: string) => (text.match(/\{[\w-]+\}/g) ?? []).sort().join(' ');
/** Texts that say the same with other values: whoever shows them passes both. */
const OTHER_VALUES = new Set(['zh-CN mobile.device.calder_preview_check_tip', 'zh-hant ipad.connect.idle_notice']);

describe.each(languages)('%s', language => {
  const original = new Map(listTexts(english));
  const texts = listTexts(readTexts(language));

  // Each name completes the title of a test, and its function says whether a text has that flaw. A
  // key that English lacks is compared with itself for placeholders, and so passes there.
  const flaws: Record<string, (key: string, text: string) => boolean> = {
    'unknown in English': key => key.startsWith('ext.') && !original.has(key),
    empty: (_, text) => text.trim() === '',
    'left with braces': (_, text) => /[{}]/.test(withoutValues(text)),
    'without the placeholders of English': (key, text) =>
      placeholders(original.get(key) ?? text) !== placeholders(text) && !OTHER_VALUES.has(`${language} ${key}`),
  };
  it.each(Object.keys(flaws))('has no text that is %s', flaw => {
    expect(texts.filter(([key, text]) => flaws[flaw](key, text)).map(([key]) => key)).toEqual([]);
  });

  it('is known, and written in its own letters', () => {
    expect(LANGUAGES).toHaveProperty(language);
    // Some texts hold only numbers or names, hence a share and not all: of 200 texts at least 171
    // need a letter of the script.
    const script = SCRIPTS[language] ?? /\p{Script=Latin}/u;
    expect(texts.filter(([, text]) => script.test(text)).length / texts.length).toBeGreaterThan(0.85);
  });

  it('names the limits that hold', () => {
    // The number must stand alone: were the limit 10, a text with 100 would not do.
    const text = findText(readTexts(language), 'common.dialog.create_prompt_content');
    expect(text).toMatch(new RegExp(`(?<!\\d)${MAX_TAB_LENGTH}(?!\\d)`));
  });
});

it('has a text or a group for every key that the source names', () => {
  // Only strings that begin with a top-level group of the catalogue, followed by a dot, are taken
  // for keys.
  const { ext, ...texts } = english;
  const section = `(?:${Object.keys(texts).join('|')})`;
  /** How source code names a text, and what has to stand there. */
  const ways = [
    // A machine's state has names of the same form.
    { pattern: `(?<!updateReactiveData\\()'(${section}\\.[\\w.-]+)'`, kind: 'string' },
    { pattern: `\\s(?!v-)[a-z][\\w-]*="(${section}\\.[\\w.-]+)"`, kind: 'string' },
    { pattern: `\`(${section}(?:\\.[\\w-]+)*)\\.\\$\\{`, kind: 'object' },
  ];
  const unknown: string[] = [];
  for (const { file, code } of readSource('src')) {
    // The canvas shows no texts; its names of functions look like keys.
    if (file.startsWith('src/canvas/')) continue;
    // A whole key has to lead to a text. A template that puts in the last name while the page runs
    // can be checked only as far as its group, which has to be an object.
    for (const { pattern, kind } of ways)
      for (const [, key] of code.matchAll(new RegExp(pattern, 'g')))
        if (typeof findText(texts, key) !== kind) unknown.push(`${file}: ${key}`);
  }
  expect(unknown).toEqual([]);
});
