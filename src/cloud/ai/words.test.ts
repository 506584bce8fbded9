/*
 * Covers three helpers of the AI panels: the search for whole words, the choice of language for
 * remote texts, and the score of sharpness. `sendHttp` is mocked, so no test reaches the network.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { sendHttp } from '@/platform/services/http';
import { containsWord } from './prompts';
import { RemoteTexts } from './remote-texts';
import { calculateImageSharpness } from './pictures/calculate-image-sharpness';

vi.mock('@/platform/services/http', () => ({ sendHttp: vi.fn() }));
// Drops the prepared answers, so that no test lives on those of another.
afterEach(() => vi.mocked(sendHttp).mockReset());

it('finds a word only as a whole one', () => {
  const found = (text: string) => containsWord(text, ['bad', '坏人']);
  // In 'x0bad0' the zeros separate like punctuation, which leaves 'x' and 'bad'.
  expect(['a bad, fox', 'bad', 'x0bad0', '坏人!'].map(found)).toEqual([true, true, true, true]);
  expect(['badly', 'bad1', '', '大坏人'].map(found)).toEqual([false, false, false, false]);
});

it('speaks the mapped language, else English', async () => {
  const files = { 'lang.json': { 'en-US': { a: 'A', b: 'B' }, fr: { a: 'À' } }, 'lang_map.json': { 'fr-FR': 'fr' } };
  vi.mocked(sendHttp).mockImplementation(({ url }) =>
    Promise.resolve({ status: 200, headers: {}, data: files[url!.split('/').pop() as 'lang.json'] as never }),
  );
  const texts = new RemoteTexts('x');
  await texts.initLang('fr-FR');
  expect(['a', 'b', 'c'].map(texts.gl)).toEqual(['À', 'B', '']);
  texts.initCurrentLang('fr');
  expect(texts.gl('a')).toBe('À');
  texts.initCurrentLang('de');
  expect(texts.gl('a')).toBe('A');
});

it('tells blurred pictures from sharp ones', () => {
  const picture = (width: number, height: number, paint: (x: number, y: number) => number) => {
    const data = new Uint8ClampedArray(4 * width * height);
    // Writes the same value to all four bytes of a pixel. At width 600, i = 601 is x = 1, y = 1
    // and fills bytes 2404 to 2407.
    for (let i = 0; i < width * height; i++) data.fill(paint(i % width, Math.floor(i / width)), 4 * i, 4 * i + 4);
    return { width, height, data };
  };
  // The sum of x and y alternates between even and odd, which gives a chessboard of 0 and 255.
  expect(calculateImageSharpness(picture(499, 499, (x, y) => ((x + y) % 2) * 255))).toBe(10);
  expect(calculateImageSharpness(picture(600, 600, () => 90))).toBe(0);
  expect(calculateImageSharpness(picture(600, 20, (x, y) => ((x + y) % 2) * 255))).toBeGreaterThan(150);
});
