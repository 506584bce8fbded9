/*
 * Runs the migration on one record of each kind in a real temporary folder and compares the whole
 * file afterwards.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { setDataFolder } from '../files/data-paths';
import { migrateUsedDevices, readUsedDevices } from './used-devices';

it('brings records of older versions into today’s form, once and for all', () => {
  const folder = mkdtempSync(join(tmpdir(), 'loomwork-used-'));
  setDataFolder(folder);
  const wifi = { type: 'WIFI', connectIdentity: '10.0.0.5' };
  const ways = [
    { type: 'WIFI', id: '10.0.0.4' },
    { type: 'SERIAL', id: 'COM3' },
  ];
  // A has an outdated WIFI way, B has no list, C has a type but no address and must go, and the
  // last has no instance part in its id, so it stays untouched.
  const old = {
    'Marlo:A': { extId: 'Marlo', ...wifi, connectList: ways, shouldShowGuide: true },
    'Marlo:B': { extId: 'Marlo', ...wifi },
    'Marlo:C': { extId: 'Marlo', type: 'WIFI' },
    Marlo: { extId: 'Marlo' },
  };
  writeFileSync(join(folder, 'usedDevice.json'), JSON.stringify(old));
  migrateUsedDevices();
  // The second run must find nothing left to change.
  migrateUsedDevices();
  const way = { type: 'WIFI', id: '10.0.0.5' };
  expect(readUsedDevices()).toEqual({
    'Marlo:A': { ...old['Marlo:A'], connectList: [way, ways[1]] },
    'Marlo:B': { ...old['Marlo:B'], connectList: [way], shouldShowGuide: false },
    Marlo: old.Marlo,
  });
  // Reached only when the expectation holds; after a failure the folder stays.
  rmSync(folder, { recursive: true });
});
