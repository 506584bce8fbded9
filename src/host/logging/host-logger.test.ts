import { mkdtempSync, readdirSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { clearLogs } from './host-logger';

it('keeps the seven newest logs, whatever their names', () => {
  const folder = mkdtempSync(join(tmpdir(), 'logs-'));
  for (let day = 1; day <= 9; day++) {
    const file = join(folder, `${10 - day}.log`);
    writeFileSync(file, '');
    utimesSync(file, day, day);
  }
  writeFileSync(join(folder, 'crash.dmp'), '');
  clearLogs(folder);
  expect(readdirSync(folder).sort()).toEqual([
    '1.log',
    '2.log',
    '3.log',
    '4.log',
    '5.log',
    '6.log',
    '7.log',
    'crash.dmp',
  ]);
  rmSync(folder, { recursive: true });
});
