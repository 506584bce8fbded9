// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia';
import { beforeEach, expect, it, vi } from 'vitest';
import '@/project/testing/fake-host';
import { materialUtil } from '@/library/materials/material-file';
import { fileHelper } from '@/platform/bridge';
import { setLocalUToken } from '@/platform/services/environment';
import type { Material } from '@/protocol/materials';
import { useMaterialStore } from './material-store';

let file: Material[] = [];
let own: Material[] | undefined;
let told: string[] = [];
vi.mock('@/platform/services/service-settings', async original => ({
  ...(await original<object>()),
  hasOnlineServices: () => true,
}));
vi.mock('@/platform/services/materials-service', async original => ({
  ...(await original<object>()),
  updateKvxMaterials: async () => ({ updateDetail: [{ id: 1001, updatedAt: 9_999_999_999, name: { en: 'Newer' } }] }),
  getUserCustomMaterials: async ({ current = 1, pageSize = 50 }) =>
    own && { list: own.slice((current - 1) * pageSize, current * pageSize) },
}));
vi.mock('@/platform/view-messages', async original => ({
  ...(await original<object>()),
  postMessageToAllView: async ({ action }: { action: string }) => void told.push(action),
}));

const forPrinter = [{ deviceMode: { code: 'KM410' } }];
const record = (id: number, updatedAt = 1, more: object = {}): Material => ({ id, updatedAt, ...more });
const ids = (list: Material[]) => list.map(({ id }) => id);

beforeEach(() => {
  setActivePinia(createPinia());
  file = [record(7), record(8), record(1002, 9_999_999_999, { name: { en: 'My plywood' } })];
  own = undefined;
  told = [];
  vi.spyOn(materialUtil, 'readMaterialData').mockImplementation(async () => structuredClone(file));
  vi.spyOn(materialUtil, 'writeMaterialData').mockImplementation(async list => Boolean((file = structuredClone(list))));
  vi.spyOn(materialUtil, 'getLocalHiddenMaterials').mockReturnValue([8]);
  vi.spyOn(materialUtil, 'setLocalHiddenMaterials').mockReturnValue(undefined);
});

it('puts the stored list, what came with the application and the service’s changes together', async () => {
  const materials = useMaterialStore();
  await materials.updateCommonLocalMaterial();
  expect(ids(file).slice(0, 4)).toEqual([7, 8, 1002, 1001]);
  expect(file[2]).toMatchObject({ name: { en: 'My plywood' } });
  expect(file[3]).toMatchObject({ name: { en: 'Newer' } });
  const films = JSON.parse(await materials.getMaterialListStringByDeviceId('KM410')) as Material[];
  expect(ids(films)).toEqual([3666, 3667]);
  expect(told).toEqual(['UpdateLocalMaterial']);
});

it('keeps the stored materials when something is added before they were read', async () => {
  const materials = useMaterialStore();
  await materials.addMaterialList(
    JSON.stringify([record(20), record(8, 5, { machineParas: forPrinter }), record(7, 0)]),
  );
  expect(ids(file).slice(0, 4)).toEqual([20, 8, 7, 1002]);
  expect(file[2]).toEqual(record(7));
  // What is added isn't hidden any longer.
  expect(materials.hiddenMaterialIds).toEqual([]);
  await materials.addMaterialList('no list');
  expect(file).toHaveLength(materials.localMaterial.length);
});

it('follows the user’s own materials, page by page, and keeps a deleted one that a tab uses', async () => {
  const channel = '/user/';
  file = [record(2, 1, { channel }), record(3, 1, { channel }), record(7)];
  own = Array.from({ length: 60 }, (_, index) => record(100 + index, 1, { channel }));
  const materials = useMaterialStore();
  materials.updateUsingMaterialIds({ tab: { canvas: 3 } });
  await materials.updateUserCustomMaterial();
  expect(file.filter(material => material.channel === channel)).toHaveLength(61);
  expect(ids(file)).toContain(3);
  expect(ids(file)).not.toContain(2);
  expect(told).toHaveLength(1);
  await materials.updateUserCustomMaterial();
  expect(told).toHaveLength(1);
  materials.removeUsingMaterialIds('tab');
  expect([materials.getUsingMaterialIds(), told.at(-1)]).toEqual([[], 'UpdateUsingMaterial']);
});

it('gives nobody the materials of who was signed in before', async () => {
  own = [record(100)];
  const late = useMaterialStore().updateUserCustomMaterial();
  setLocalUToken('other');
  await late;
  expect(ids(file)).not.toContain(100);
});

it('writes later what the disk hasn’t taken', async () => {
  vi.useFakeTimers();
  const materials = useMaterialStore();
  await materials.updateCommonLocalMaterial();
  vi.mocked(materialUtil.writeMaterialData).mockResolvedValueOnce(false);
  await materials.addMaterialList(JSON.stringify([record(20)]));
  expect(ids(file)).not.toContain(20);
  await vi.runAllTimersAsync();
  expect(ids(file)).toContain(20);
  vi.useRealTimers();
});

it('keeps the stored materials when their file can’t be read for a moment', async () => {
  vi.mocked(materialUtil.readMaterialData).mockRestore();
  const stored = structuredClone(file);
  vi.spyOn(fileHelper, 'readProcessParam')
    .mockRejectedValueOnce(new Error('EBUSY: resource busy or locked'))
    .mockImplementation(async () => structuredClone(stored) as never);
  const materials = useMaterialStore();
  await materials.updateCommonLocalMaterial();
  await materials.addMaterialList(JSON.stringify([record(20)]));
  expect(ids(file).slice(0, 4)).toEqual([20, 7, 8, 1002]);
});
