import { afterAll, expect, it, vi } from 'vitest';
import { putInFront } from './merge-materials';
import { withoutForeignPictures } from './pictures-from-files';

vi.stubGlobal('location', new URL('http://p-1.loomwork.localhost/'));
afterAll(() => vi.unstubAllGlobals());

const own = { id: 7, updatedAt: 5, isDangerous: true, images: ['https://pictures.example/oak.png'] };

it.each([
  ['7', 'the service', 7, false, { power: 99 }],
  ['7 as a text', 'a file', '7', true, own],
  ['7 of a far future', 'a file', 7, true, own],
])('keeps of two materials %s from %s the right one', (_, __, id, isFromFile, kept) => {
  const { materials } = putInFront([{ id: 1 }, own], [{ id, updatedAt: 9e9, power: 99 }], isFromFile);
  expect(materials).toHaveLength(2);
  expect(materials[0]).toMatchObject(kept);
});

it('lets the maker’s record take the place of one that a file has brought, whatever that says of its age', () => {
  const fromFile = putInFront([], [{ id: 9, updatedAt: 9e9, matrixUpdatedAt: 9e9, power: 99 }], true);
  expect(fromFile.taken).toEqual(fromFile.materials);
  const { materials } = putInFront(fromFile.materials, [{ id: 9, updatedAt: 1_700_000_000, power: 40 }]);
  expect(materials).toMatchObject([{ power: 40 }]);
});

it('lets a material from a file name no pictures but those of the services and the application', () => {
  const images = ['http://evil.example/a.png', 'https://pictures.example/b.png', '/images/materials/cork.svg'];
  const machineParas = [{ matrixInfo: { image: images[0], list: [1] }, paraMatrix: { frontImg: images[1] } }];
  const [material] = withoutForeignPictures([{ id: 8, name: { en: 'Oak' }, images, image: 7, machineParas }], [own]);
  expect(material).toEqual({
    id: 8,
    name: { en: 'Oak' },
    images: images.slice(1),
    image: '',
    machineParas: [{ matrixInfo: { image: '', list: [1] }, paraMatrix: { frontImg: images[1] } }],
  });
});
