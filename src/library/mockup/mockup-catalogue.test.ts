// @vitest-environment happy-dom
import '@/project/testing/fake-host';
import { expect, it, vi } from 'vitest';
import { modelList, sceneResources } from './garments/garment-scenes';
import { fetchRemoteSceneImageDataURL, type CatalogueItem, type ModelRow } from './mockup-catalogue';
import { buildCatalogue } from './build-catalogue';

/**
 * A folder needs its closing slash: '01001' with 'Front/S/' gives
 * ./assets/scenes/01/001/Front/S/a.model.png and its scene.
 */
const picture = (modelId: string, folder = '') => {
  const path = `./assets/scenes/${modelId.slice(0, 2)}/${modelId.slice(2)}/${folder}`;
  return [`${path}a.model.png`, `${path}a.scene.png`];
};
/**
 * An empty isDefaultSize is a row that isn't the default.
 */
const row = (modelId: string, more: Partial<ModelRow> = {}): ModelRow => ({ modelId, isDefaultSize: '', ...more });

// 01009 has a row but no path, so the first category must end up with a single group.
it('groups the views of a model, and leaves out what has no pictures', async () => {
  const rows = [
    row('01001', { side: 'Front', size: 'S' }),
    row('01001', { side: 'Front', size: 'L', isDefaultSize: 'True', uuid: 'own' }),
    row('01009', { size: 'L' }),
    row('02005', {
      pxToMm: { px: '1000', cm: '50' },
      dimension: { length: { startX: '0', startY: '0', endX: '300', endY: '400' }, shoulder_width: { startX: '1' } },
    }),
    row('02006', { pxToMm: { px: '0', cm: '50' } }),
  ];
  // The thumbnail's doubled slash is deliberate here: the same text is expected back below.
  const paths = [
    ...['S/', 'L/'].flatMap(size => picture('01001', `Front/${size}`)),
    './assets/scenes//01/001/a.thumbnail.png',
    ...picture('02005'),
    ...picture('02006'),
  ];
  // The first two digits of the id part the categories: 01 comes first, 02 second.
  const [flat, shirts] = await buildCatalogue(rows, paths);
  expect(flat.items).toHaveLength(1);
  expect(flat.items[0]).toMatchObject({
    type: 'modelGroup',
    id: '01001',
    defaultSize: 'L',
    sideOptions: [{ name: 'Front', value: 'Front' }],
    sizeOptions: [{ value: 'S' }, { value: 'L' }],
    items: [{ id: '01001_Front_S', pxToMm: 1, thumbnailImg: './assets/scenes//01/001/a.thumbnail.png' }, { id: 'own' }],
  });
  // 50 cm over 1000 pixels make 0.5 mm each. The line is 300 by 400, so 500 pixels long, which
  // gives 250 mm. The shoulder has just one coordinate and must be left out.
  expect(shirts.items[0]).toMatchObject({
    id: '02005',
    pxToMm: 0.5,
    dimensionInfos: [{ name: 'length', value: 250 }],
  });
  // A distance of 0 pixels gives no scale, so the key has to be absent altogether.
  expect(shirts.items[1]).not.toHaveProperty('pxToMm');
});

it('loads large pictures only when a view is shown', async () => {
  const load = vi.fn(async () => 'data:image/png;base64,AA');
  // Functions in place of addresses show when a picture is really asked for.
  const files = Object.fromEntries(picture('02005').map(path => [path, load]));
  const [category] = await buildCatalogue([row('02005')], files);
  expect(load).not.toHaveBeenCalled();
  // There is no displacement picture among the files, so that one stays undefined.
  const item = await fetchRemoteSceneImageDataURL(category.items[0] as CatalogueItem);
  expect([item.modelImg, item.displacementImg]).toEqual(['data:image/png;base64,AA', undefined]);
});

it('ships forty products with all their pictures', () => {
  // Rows are views, so there are more of them than products.
  expect([modelList.length, new Set(modelList.map(({ modelId }) => modelId)).size]).toEqual([86, 40]);
  // The kind stands before the extension: a.model.png gives model.
  const kinds = Object.keys(sceneResources).map(path => path.split('.').at(-2)!);
  const count = (kind: string) => kinds.filter(other => other === kind).length;
  expect(['model', 'scene', 'displacement', 'thumbnail'].map(count)).toEqual([86, 86, 14, 40]);
  // The length is measured on the picture of the largest shirt as it is made.
  const { pxToMm, dimension } = modelList.find(({ size }) => size === 'XXL')!;
  // Pixels times centimetres times 10, divided by the reference pixels, gives millimetres.
  const { startY, endY } = dimension!.length!;
  expect(((Number(endY) - Number(startY)) * Number(pxToMm!.cm) * 10) / Number(pxToMm!.px)).toBeCloseTo(786);
});
