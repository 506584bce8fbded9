// @vitest-environment happy-dom
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { TextKey } from './text-keys';
import { fillText, toTextTree } from './text-tree';

/** Files of an installed language pack, by path below the languages folder. */
let pack: Record<string, unknown> = {};

/**
 * Starts the page's texts afresh with this system language and whatever the pack holds at that
 * moment, so a test fills the pack and the storage first.
 */
const open = async (language: string) => {
  // The instance is made when its module loads; without this, a second call would get the first
  // one with its languages and texts.
  vi.resetModules();
  Object.defineProperty(navigator, 'language', { configurable: true, value: language });
  Object.assign(window, {
    HxApi: {
      appDataPath: '/data',
      localFileUrl: (path: string) => `/file${path}`,
      logger: { takes: () => false, emit: () => {} },
    },
  });
  // Serves the pack by path: '/file/data/l10n/langs/de.json' gives the entry 'langs/de.json'.
  // Strings go out as they are, so that a test can send broken JSON; what has no entry is a 404.
  vi.stubGlobal('fetch', (url: string) => {
    const content = pack[url.replace('/file/data/l10n/', '')];
    return Promise.resolve(
      new Response(typeof content === 'string' ? content : JSON.stringify(content ?? null), {
        status: content ? 200 : 404,
      }),
    );
  });
  const l10n = await import('./');
  await l10n.localization.setup();
  return l10n;
};

beforeEach(() => {
  pack = {};
  localStorage.clear();
});
afterEach(() => vi.unstubAllGlobals());

describe('Localization', () => {
  // A code that nothing serves stays as it is, like 'nl'. The last row makes sure that a name
  // every object inherits isn't taken for a known language.
  it.each([
    ['zh-TW', 'zh-hant'],
    ['ja-JP', 'ja'],
    ['en-GB', 'en-US'],
    ['nl', 'nl'],
    ['__proto__', '__proto__'],
  ])('serves the system language %s with %s', async (system, language) => {
    const { localization } = await open(system);
    expect(localization.local).toBe(language);
  });

  it('falls back to English, fills in values and gives unknown keys back', async () => {
    const { t, translate } = await open('nl');
    expect(t('v2_1.batch_design')).toBe('Batch design');
    // The bar and the at sign have a meaning in vue-i18n's own message syntax; here they must come
    // through unchanged.
    expect(t('v2_1.xxx_please_change', { XXX: 'A|B @c' })).toBe('Duplicate variable name: A|B @c. Please change it.');
    expect(translate('Plywood. 3 mm')).toBe('Plywood. 3 mm');
  });

  it('leaves the user’s language alone unless the installed pack does not offer it', async () => {
    localStorage.setItem('LANG_KEY', 'fr');
    // Without a pack the list of offered languages is empty, and an empty list leaves the stored
    // choice alone.
    await open('en-US');
    expect(localStorage.getItem('LANG_KEY')).toBe('fr');
    // Now only German is offered, so the stored 'fr' is replaced by the default language.
    pack = { 'package.json': { supportLangs: [{ lang: 'de', label: 'Deutsch', platForm: ['pc'] }] } };
    await open('en-US');
    expect(localStorage.getItem('LANG_KEY')).toBe('en-US');
  });

  it('takes the texts of a readable pack and keeps English beneath', async () => {
    const supportLangs = [
      { lang: 'en-US', label: 'English', fileName: 'en.json', platForm: ['pc'] },
      { lang: 'de', label: 'Deutsch', fileName: 'de.json', platForm: ['pc'] },
      { lang: 'fr', label: 'Français', fileName: '../../secret.json', platForm: ['pc'] },
    ];
    // The English file can't be parsed, so the built-in texts have to stand in. The French name
    // leads out of the folder: the file is there to be found, but a name that isn't plain must not
    // be fetched.
    pack = {
      'package.json': { supportLangs, version: '1.2.0' },
      'langs/en.json': '{ broken',
      'langs/de.json': { announcement: { server_error: 'Fehler' }, __proto__: { polluted: 'x' }, list: [1] },
      'langs/../../secret.json': { announcement: { server_error: 'secret' } },
    };
    localStorage.setItem('LANG_KEY', 'de');
    const { localization, t } = await open('en-US');
    expect(localization.version).toBe('1.2.0');
    expect(t('announcement.server_error')).toBe('Fehler');
    // The German pack lacks this key, and a usable pack takes the place of the built-in main
    // catalogue, so the English text shows.
    expect(t('announcement.network_error')).toMatch(/^Network connection failed/);
    await localization.updateLocal('fr');
    expect(t('announcement.server_error')).not.toBe('secret');
  });

  it('ends in the language that was chosen last', async () => {
    const supportLangs = ['en-US', 'de'].map(lang => ({
      lang,
      label: lang,
      fileName: `${lang}.json`,
      platForm: ['pc'],
    }));
    pack = { 'package.json': { supportLangs }, 'langs/de.json': { a: 'A' }, 'langs/en-US.json': { a: 'a' } };
    const { localization } = await open('en-US');
    // Kept before it is replaced: the new function would otherwise call itself.
    const { fetch } = globalThis;
    vi.stubGlobal('fetch', async (url: string) => {
      if (url.includes('/de.')) await new Promise(done => setTimeout(done, 50));
      return fetch(url);
    });
    // Both calls note their language before they wait for a file, so English is the last one
    // wanted. German arrives 50 ms later and must not switch the page back.
    await Promise.all([localization.updateLocal('de'), localization.updateLocal('en-US')]);
    expect([document.documentElement.lang, localization.i18n!.global.locale.value]).toEqual(['en-US', 'en-US']);
  });

  it('lays the texts of device extensions over all others, also after a change of language', async () => {
    const { localization, t, translate } = await open('en-US');
    localization.updateExtLocalFile({ en: { km1: { a: 'First' } } });
    // The first extension's texts have to survive the second call, which also replaces a text of
    // the page itself.
    localization.updateExtLocalFile({ en: { km2: { b: 'Second {n}' }, v2_1: { batch_design: 'Batches' } } });
    expect([translate('km1.a'), translate('km2.b', { n: 2 }), t('v2_1.batch_design')]).toEqual([
      'First',
      'Second 2',
      'Batches',
    ]);
    // A change of language puts the messages together anew, so the extension's texts have to be
    // laid on top again.
    await localization.updateLocal('en-US');
    expect(translate('km2.b')).toBe('Second {n}');
    expect(document.documentElement.lang).toBe('en-US');
  });
});

it('fills only what is passed', () => {
  // Zero is a value and is shown; a name that the values only inherit, such as toString, stays in
  // its braces.
  expect(fillText('{a} {b} {toString}', { a: 0 })).toBe('0 {b} {toString}');
});

it('keeps texts and groups only', () => {
  // The number is dropped, and so is the whole group under an inherited name, although it holds a
  // text.
  expect(toTextTree({ a: 'x', b: { c: 'y', d: 1 }, constructor: { e: 'z' } })).toEqual({ a: 'x', b: { c: 'y' } });
});

// The real check is made by the type checker: if the misspelt key were accepted, the unused
// directive would itself be an error.
it('knows its keys', () => {
  const key: TextKey = 'common.menu.file';
  // @ts-expect-error A misspelt key doesn't compile.
  const misspelt: TextKey = 'common.menu.fiel';
  expect(key).not.toBe(misspelt);
});
