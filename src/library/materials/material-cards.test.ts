import { describe, expect, it } from 'vitest';
import de from '@/texts/locales/de/own.json';
import { findText } from '@/texts/text-tree';
import { builtInMaterials } from './built-in-materials';
import { searchCards, toCards } from './material-cards';

const translate = (text: string) => (text === 'v2_4.unknown_material' ? 'Unknown material' : text);
const material = (id: number, more: object = {}) => ({ id, name: { en: `Wood ${id}`, zh: `木 ${id}` }, ...more });
const view = { language: 'en-US', translate };

it('puts two materials of one model first, in the order that they had', () => {
  const ids = (list: number[], identifier: string) =>
    toCards(
      list.map(id => material(id)),
      { ...view, identifier },
    ).map(({ value }) => value);
  expect(ids([0, 5, 1650, 7], 'KM710')).toEqual([0, 1650, 5, 7]);
  expect(ids([8, 1650, 9], 'KM710')).toEqual([1650, 8, 9]);
  expect(ids([8, 1650, 9], 'Marlo')).toEqual([8, 1650, 9]);
});

it('names the first knife of a material, where knives are used', () => {
  const processingData = { ACTIVE_KNIFE_CUT: [{}], KNIFE_CUTTING: [{}] };
  const knifeIn = (mode: string) => toCards([material(5, { processingData })], { ...view, mode })[0].knifeProcessType;
  expect([knifeIn('KNIFE_COMBINE'), knifeIn('LASER_PLANE')]).toEqual(['KNIFE_CUTTING', '']);
});

it('names built-in materials in the language of the page, and finds them by that', () => {
  const german = { language: 'de', translate: (text: string) => String(findText(de, text) ?? text) };
  const cards = toCards([...builtInMaterials, material(9, { name: { en: 'Denim' } })], german);
  expect(cards.filter(({ label, name }) => label === (name as { en: string }).en).map(({ label }) => label)).toEqual([
    'Denim',
  ]);
  expect(searchCards(cards, 'sperrholz', german.translate).length).toBe(2);
});

describe('search', () => {
  const none = { id: 0, name: { en: 'v2_4.unknown_material', zh: 'v2_4.unknown_material' } };
  const cards = [none, material(1, { xcode: 'ABC' }), material(2, { xcode: 'ABCD' })];
  it.each([
    ['', [0, 1, 2]],
    ['abc', [1]],
    ['WOOD', [1, 2]],
    ['木 2', [2]],
    ['unknown', [0]],
    ['marble', []],
  ])('“%s”', (text, ids) => expect(searchCards(cards, text, translate).map(({ id }) => id)).toEqual(ids));
});
