import { expect, it } from 'vitest';
import type { Design } from '@/platform/services/community';
import { UserSubscriptionType } from '@/protocol/user';
import { toPictures, toPrice, visibleCount } from './designs';

const { Free, Pro, ProPlus } = UserSubscriptionType;
const design = (fields: Partial<Design>): Design => ({ id: 1, type: 'making', title: 'Lamp', ...fields });

it.each([
  [12, 4, 12],
  [11, 3, 9],
  [10, 4, 8],
  [7, 3, 7],
])('shows of %i designs in %i columns %i', (count, columns, shown) => {
  expect(visibleCount(count, columns)).toBe(shown);
});

const sold = { forSale: true, origPrice: 6, priceForSub: { proPrice: 0, proPlusPrice: 2 } };
it.each([
  ['a free one', { origPrice: 6 }, Free, undefined],
  ['one that members get free', sold, Free, { plain: '$6', member: { plan: 'Pro', price: 'Free' } }],
  ['a cheaper one', { ...sold, hasDiscount: true, discount: { disPrice: 4 } }, Free, { plain: '$4' }],
  ['one for a member', sold, ProPlus, { member: { plan: 'ProPlus', price: '$2' } }],
  ['material for a member', { ...sold, type: 'qitems' }, Pro, { plain: '$6' }],
])('prices %s', (_, fields, subscription, price) => {
  const found = toPrice(design(fields), subscription);
  if (price) expect(found).toMatchObject(price);
  else expect(found).toBeUndefined();
});

it('lets a moving picture stand still until the pointer is on it', () => {
  const { gifFormatUrl, ossImageUrl } = toPictures(design({ cover: 'https://a.example/x.GIF' }));
  expect(gifFormatUrl).toMatch(/resize,m_fill,w_400,h_300,limit_0\/interlace,1\/format,webp$/);
  expect(ossImageUrl).toMatch(/\?x-oss-process=image\/interlace,1\/format,webp$/);
  expect(toPictures(design({ cover: 'http://a.example/x.png' }))).toEqual({ ossImageUrl: 'http://a.example/x.png' });
});
