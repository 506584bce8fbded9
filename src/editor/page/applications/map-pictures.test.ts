import { expect, it } from 'vitest';
import { mapPictures } from './map-pictures';

it('takes what the drawing can read, drawings last, also from signed addresses', () => {
  const address = (name: string) => ({ url: `https://maps.example/${name}` });
  const taken = mapPictures([
    address('plan.pdf'),
    address('river.SVG?key=a.png'),
    address('sea%20side.png?sign=x.pdf'),
    address('50%.png'),
    { url: 'no address' },
  ]);
  expect(taken.map(({ traceInfo }) => [traceInfo.name, traceInfo.image_type])).toEqual([
    ['sea side.png', 'png'],
    ['50%.png', 'png'],
    ['river.SVG', 'svg'],
  ]);
});
