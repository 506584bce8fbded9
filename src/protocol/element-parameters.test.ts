import { expect, it } from 'vitest';
import { valuesInForce, type TypeParameters } from './element-parameters';

const [own, recommended] = [{ power: 10 }, { power: 20 }];

it.each<[string, Partial<TypeParameters>, object]>([
  ['the user’s own', { materialType: 'customize', parameter: { customize: own, official: recommended } }, own],
  ['the material’s', { materialType: 'official', parameter: { customize: own, official: recommended } }, recommended],
  ['a saved scheme’s', { materialType: 7, parameter: { customize: own, official: recommended } }, own],
  ['the user’s own, until the material’s have come', { materialType: 'official', parameter: { customize: own } }, own],
  [
    'a picture’s greys, however a material writes them',
    { parameter: { customize: { ...own, bitmapMode: 'Grayscale' } } },
    { ...own, bitmapMode: 'grayscale' },
  ],
])('%s count', (_, record, values) => {
  const element = { isFill: false, type: 'RECT', processIgnore: false, processingType: 'CUT' };
  expect(valuesInForce({ ...element, data: { CUT: record as TypeParameters } })).toEqual(values);
});
