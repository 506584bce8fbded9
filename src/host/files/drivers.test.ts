/*
 * Checks the folder rule for installers without running one.
 */
import { expect, it } from 'vitest';
import { allowedInstaller } from './drivers';
import { file, useTestFolder } from './testing/test-folder';

useTestFolder();

it('runs only its own driver installers', () => {
  expect(allowedInstaller(file('driver/a.exe'), [file('driver')])).toBe(file('driver/a.exe'));
  // One path climbs out again, one lies in a folder whose name merely begins alike, and one lies
  // beside the folder.
  for (const path of ['driver/../a.exe', 'driver2/a.exe', 'a.exe']) {
    expect(() => allowedInstaller(file(path), [file('driver')])).toThrow('no driver installer');
  }
});
