import { host } from '@/project/testing/fake-host';
import { expect, it, vi } from 'vitest';
import { ref } from 'vue';
import { localMaterials } from './local-materials';

vi.stubGlobal('location', new URL('http://p-1.loomwork.localhost/'));

it('keeps what joins the list while the tab bar is asked for it', async () => {
  const kept = [{ id: 1 }];
  host.answer = (event, { materialListJsonStr }) => {
    if (event === 'AddMaterialList') kept.unshift(...JSON.parse(materialListJsonStr));
    return event === 'GetMaterialListByDeviceId' && JSON.stringify(kept);
  };
  const { list } = localMaterials(ref('Marlo'));
  const update = list.updateLocalMaterial();
  list.importProjectMaterial([{ id: 7 }]);
  await update;
  expect(list.localMaterial.value.map(({ id }) => id)).toEqual([7, 1]);
});
