import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { describe, expect, it } from 'vitest';
import { findText, mergeTexts, type TextTree } from '../text-tree';
import base from './en-US/base.json';
import main from './en-US/main.json';

const catalogues = { base, main } as Record<string, TextTree>;
const texts = mergeTexts(base, main);
const sourceFolder = join(__dirname, '../..');

/** Every key that pages and device extensions may ask for, and the form its text has where that isn't one plain line. */
const readKeys = (kind: string) =>
  readFileSync(join(__dirname, `${kind}-keys.txt`), 'utf8')
    .trim()
    .split('\n')
    .map(line => line.split('\t') as [key: string, form?: string]);

const listTexts = (tree: TextTree, prefix = ''): [string, string][] =>
  Object.entries(tree).flatMap(([name, item]) =>
    typeof item === 'string' ? [[prefix + name, item] as [string, string]] : listTexts(item, `${prefix}${name}.`),
  );

/** The placeholders in any order, then the number of lines if there are several. */
const describeForm = (text: string) => {
  const lines = text.split('\n').length;
  return [...(text.match(/\{[\w-]+\}/g) ?? []).sort(), ...(lines > 1 ? [`${lines} lines`] : [])].join(' ');
};
const sortForm = (form = '') => {
  const lines = form.match(/\d+ lines$/)?.[0];
  return [...(form.match(/\{[\w-]+\}/g) ?? []).sort(), ...(lines ? [lines] : [])].join(' ');
};

describe.each(['base', 'main'])('English %s catalogue', kind => {
  it('holds every key, with its placeholders and lines', () => {
    const wrong = readKeys(kind).filter(([key, form]) => {
      const text = findText(catalogues[kind], key);
      return typeof text !== 'string' || describeForm(text) !== sortForm(form);
    });
    expect(wrong).toEqual([]);
  });

  it('holds no empty text and no braces but placeholders', () => {
    const wrong = listTexts(catalogues[kind]!).filter(
      ([, text]) => !text.trim() || /[{}]/.test(text.replace(/\{[\w-]+\}/g, '')),
    );
    expect(wrong).toEqual([]);
  });
});

it('has a text for every key that the source names', () => {
  const sections = Object.keys(texts).join('|');
  const whole = new RegExp(`'((?:${sections})\\.[\\w.-]+)'`, 'g');
  const attribute = new RegExp(`\\s(?!v-)[a-z][\\w-]*="((?:${sections})\\.[\\w.-]+)"`, 'g');
  const built = new RegExp(`\`((?:${sections})(?:\\.[\\w-]+)*)\\.\\$\\{`, 'g');
  const missing = readdirSync(sourceFolder, { recursive: true, encoding: 'utf8' })
    // The canvas shows no texts; its names of functions look like keys.
    .filter(file => /(?<!\.test)\.(ts|vue)$/.test(file) && !file.startsWith('canvas'))
    .flatMap(file => {
      const source = readFileSync(join(sourceFolder, file), 'utf8');
      const lacks = (kind: string) => (match: RegExpMatchArray) => typeof findText(texts, match[1]!) !== kind;
      return [
        ...[...source.matchAll(whole)].filter(lacks('string')),
        ...[...source.matchAll(attribute)].filter(lacks('string')),
        ...[...source.matchAll(built)].filter(lacks('object')),
      ].map(([, key]) => `${file}: ${key}`);
    });
  expect(missing).toEqual([]);
});
