// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia';
import { expect, it, vi } from 'vitest';
import '@/project/testing/fake-host';
import { neighbours } from '@/project/neighbours';
import { useProjectStore } from '@/project/stores/project-store';
import { materials } from './feature';
import { useMaterialStore } from './material-store';

vi.mock('@/platform/services/materials-service', async original => ({
  ...(await original<object>()),
  // Echoes the requested id as a number, so the expected 7 shows that the id of the command made
  // it through the request and into the list.
  getUpdateKvxMaterialPara: async (id: string) => ({ id: Number(id) }),
}));

it('takes the material of a command that the tab bar hands on', async () => {
  setActivePinia(createPinia());
  // The machine has to be the one that the command names, otherwise the material would be refused.
  neighbours.device = { ext: { config: { productID: 'Marlo' } } as never };
  const { webCommandSelectMaterialOutSide: handle } = materials.messages as Record<string, (data: object) => unknown>;
  const command = { type: 'webCommandSelectMaterial', payload: { deviceProductId: 'Marlo', materialId: 7 } };
  // The command travels in an envelope that carries the id of the open project.
  await handle({ projectId: useProjectStore().projectID, payload: command });
  expect(useMaterialStore().localMaterial.map(({ id }) => id)).toEqual([7]);
});
