import { expect, it } from 'vitest';
import { isIP } from './device-address';
import { deviceModels, findDiscoveredModel, parseProductByVersion } from './device-models';

it.each([
  ['V1.2.3 B4', 'Tarsk', 'Tarsk'],
  ['V40.31.006', 'TarskVelt', 'TarskVelt'],
  ['40.100.001', 'KM410', 'KM410'],
  ['4.31.006', 'TarskVelt', undefined],
  ['V40', undefined, undefined],
  ['V40.99.006', undefined, undefined],
  [51, undefined, undefined],
])('finds the model that %s belongs to', (version, connected, discovered) => {
  expect(parseProductByVersion(version, deviceModels)).toBe(connected);
  expect(findDiscoveredModel(version, deviceModels)?.extId).toBe(discovered);
});

it('tells addresses from ports', () => {
  const names = ['192.168.1.25', '0.0.0.0', '192.168.1.256', '1.2.3', '1.2.3.4.5', 'COM3', '/dev/ttyUSB0', ' 1.2.3.4'];
  expect(names.filter(isIP)).toEqual(['192.168.1.25', '0.0.0.0']);
});
