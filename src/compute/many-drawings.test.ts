import { writeFileSync } from 'node:fs';
import type * as Files from 'node:fs/promises';
import { join } from 'node:path';
import { expect, it, vi } from 'vitest';
import type { JobElement } from '@/protocol/job-manifest';
import { draw, folder, run, square } from './testing/run-plane-job';

const files = vi.hoisted(() => ({ open: 0, most: 0 }));
vi.mock('node:fs/promises', async load => {
  const actual = await load<typeof Files>();
  const readFile = async (...request: Parameters<typeof actual.readFile>) => {
    files.most = Math.max(files.most, ++files.open);
    return actual.readFile(...request).finally(() => files.open--);
  };
  return { ...actual, readFile };
});

it.each<[string, Partial<JobElement>]>([
  ['cuts', { kerf: 0 }],
  ['engraves', {}],
  ['fills', { type: 'Fill', dpi: [25.4] }],
])('%s more drawings than may be open at once', async (_, look) => {
  const elements = Array.from({ length: 200 }, (_, at) => {
    const filename = `${at}.svg`;
    writeFileSync(join(folder, filename), draw(square(3 * (at % 20), 3 * Math.floor(at / 20), 2)));
    return { filename, ...look };
  });
  expect((await run(elements)).result.code).toBe(0);
  expect(files.most).toBeLessThan(50);
});
