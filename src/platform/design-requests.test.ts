/*
 * Checks which files become tab requests, with the community service mocked, so that its answer or
 * failure is set in each test that names a design.
 */
import { expect, it, vi } from 'vitest';
import { getDesignRequests } from './design-requests';
import { getMakingFiles } from './services/community';

vi.mock('./services/community');

const namesOf = async (...args: Parameters<typeof getDesignRequests>) =>
  (await getDesignRequests(...args)).map(({ serializedUrl }) => JSON.parse(serializedUrl).name);

it('asks for one tab more than there is room for', async () => {
  const files = Array.from({ length: 10 }, (_, i) => ({ url: `https://a.example/${i}.kvx`, name: String(i) }));
  vi.mocked(getMakingFiles).mockResolvedValue(files);
  // Two tabs are open and the limit is six, so 6 - 2 + 1 = 5 names remain.
  expect(await namesOf({ makingId: 7 }, 2)).toEqual(['0', '1', '2', '3', '4']);
});

it('takes the named file when the design has none', async () => {
  vi.mocked(getMakingFiles).mockRejectedValue(new Error('offline'));
  expect(await namesOf({ makingId: 7, url: 'https://a.example/b.kvx', name: 'b' }, 0)).toEqual(['b']);
});

// The third address lies under the shell's own host; parsing lowers its capital letter before the
// comparison.
it.each(['file:///etc/passwd', '/etc/passwd', 'http://P-1.loomwork.localhost/~/file/home/a.kvx', undefined])(
  'refuses %s',
  async url => {
    await expect(getDesignRequests({ url }, 0)).rejects.toThrow();
  },
);
