import { existsSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { packageLogs } from './log-package';
import { file, text, useTestFolder } from './testing/test-folder';

useTestFolder();

it('replaces an earlier package but nobody else’s folder', async () => {
  file('logs/main.log', 'line');
  const target = file('package');
  for (const data of ['one', 'two']) await packageLogs(target, file('logs'), 'kvx_device_log.txt', data);
  expect(readdirSync(target).sort()).toEqual(['kvx_device_log.txt', 'main.log']);
  expect(text(join(target, 'kvx_device_log.txt'))).toBe('two');

  file('photos/a.jpg', 'a');
  await expect(packageLogs(file('photos'), file('logs'), 'x', '')).rejects.toThrow('other files');
  expect(existsSync(file('photos/a.jpg'))).toBe(true);
});
