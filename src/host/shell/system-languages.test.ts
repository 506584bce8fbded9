import { expect, it } from 'vitest';
import { systemLanguages } from './system-languages';

it.each([
  [{ LANG: 'fr_FR.UTF-8' }, ['fr-FR', 'fr']],
  [{ LANG: 'sl_SI@euro' }, ['sl-SI', 'sl']],
  [{ LANG: 'de_DE.UTF-8', LANGUAGE: 'pt_BR:pt:en' }, ['pt-BR', 'pt', 'en', 'de-DE', 'de']],
  [{ LANG: 'de_DE.UTF-8', LC_ALL: 'zh_TW.UTF-8' }, ['zh-TW', 'zh']],
  [{ LANG: 'C.UTF-8', LANGUAGE: 'de' }, []],
  [{ LANG: 'en_US,--no-sandbox' }, []],
  [{}, []],
])('are taken from %j', (environment, languages) => {
  expect(systemLanguages('linux', environment)).toEqual(languages);
});
