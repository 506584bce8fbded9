import '../testing/fake-host';
import { expect, it, vi } from 'vitest';
import { neighbours } from '../neighbours';
import { loadMachine } from './load-machine';

it.each([
  [10, 'A'],
  [20, 'B'],
  [40, 'B'],
  [undefined, 'B'],
])('opens a project for %s W with a machine of that power, or else with the last one', async (power, snCode) => {
  const loadExt = vi.fn(async () => undefined);
  const usedDevices = {
    'Marlo:A': { snCode: 'A', power: 10, updateTime: 1 },
    'Marlo:B': { snCode: 'B', power: 20, updateTime: 2 },
    'KM610:C': { snCode: 'C', power: 10, updateTime: 3 },
  };
  Object.assign(neighbours, { device: { usedDevices, loadExt }, materials: {} });
  const device = { id: 'Marlo', power: power ?? 0, materialList: [], materialTypeList: [] };
  await loadMachine({ extId: 'Marlo', power, device, canvas: [], type: 'local' });
  expect(loadExt).toHaveBeenCalledWith('Marlo', expect.objectContaining({ snCode, power: power ?? 20 }));
});
