import { chownSync, mkdtempSync, renameSync, rmSync } from 'node:fs';
import { createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterAll, expect, it, vi } from 'vitest';

const folder = mkdtempSync(join(tmpdir(), 'loomwork-lock-'));
vi.stubEnv('XDG_RUNTIME_DIR', folder);
vi.stubEnv('LOOMWORK_USER_DATA', folder);
const { instanceAddress, requestInstanceLock } = await import('./instance-lock');
afterAll(() => rmSync(folder, { recursive: true, force: true }));

/** What an instance leaves that was killed. */
const leaveDeadSocket = () =>
  new Promise<void>(done => {
    const server = createServer().listen(join(folder, 'first'), () => {
      renameSync(join(folder, 'first'), instanceAddress());
      server.close(() => setTimeout(done, 20));
    });
  });

it('lets one of many starts at once take over from a killed instance', async () => {
  const handed: string[] = [];
  await leaveDeadSocket();
  const starts = Array.from({ length: 8 }, (_, index) =>
    requestInstanceLock({ argv: [`${index}`], workingFolder: '/' }, ({ argv }) => handed.push(...argv) > 0),
  );
  const got = await Promise.all(starts);
  expect(got.filter(Boolean)).toHaveLength(1);
  expect(handed).toHaveLength(7);
});

it.runIf(process.getuid?.() === 0)('starts where another user has taken its place in the common folder', () => {
  vi.stubEnv('XDG_RUNTIME_DIR', undefined);
  vi.stubEnv('TMPDIR', folder);
  const place = dirname(instanceAddress());
  expect(place).toBe(join(folder, 'loomwork-0'));
  chownSync(place, 65_534, 65_534);
  expect(instanceAddress()).toBe(join(folder, 'qarro-loomwork/instance.sock'));
});
