/*
 * Serves two small language files through a mocked `sendHttp`, chosen by the last part of the
 * address, and checks the fallbacks of `RemoteTexts`.
 */
import { expect, it, vi } from 'vitest';
import { sendHttp } from '@/platform/services/http';
import { RemoteTexts } from './remote-texts';

vi.mock('@/platform/services/http', () => ({ sendHttp: vi.fn() }));

it('speaks the mapped language, else English', async () => {
  const files = { 'lang.json': { 'en-US': { a: 'A', b: 'B' }, fr: { a: 'À' } }, 'lang_map.json': { 'fr-FR': 'fr' } };
  vi.mocked(sendHttp).mockImplementation(({ url }) =>
    Promise.resolve({ status: 200, headers: {}, data: files[url!.split('/').pop() as 'lang.json'] as never }),
  );
  const texts = new RemoteTexts('x');
  await texts.initLang('fr-FR');
  // 'b' is missing in French and comes from English; 'c' is in neither and gives an empty text.
  expect(['a', 'b', 'c'].map(texts.gl)).toEqual(['À', 'B', '']);
  texts.initCurrentLang('fr');
  expect(texts.gl('a')).toBe('À');
  texts.initCurrentLang('de');
  expect(texts.gl('a')).toBe('A');
});
