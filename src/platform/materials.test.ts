import { expect, it } from 'vitest';
import { formateUpdatedMaterials } from './materials';

it('replaces known materials and appends new ones', () => {
  const list = [
    { id: 1, a: 1 },
    { id: 2, a: 1 },
  ];
  const answer = { addDetail: [{ id: 3, a: 2 }], updateDetail: [{ id: 1, a: 2 }] };
  expect(formateUpdatedMaterials(list, answer)).toEqual([
    { id: 1, a: 2 },
    { id: 2, a: 1 },
    { id: 3, a: 2 },
  ]);
});
