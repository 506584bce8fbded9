// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from 'vitest';
import { CacheProjectManager } from '@/recovery/copy-folders';
import { restoreProjects } from './recovery';
import { useModalStore } from './stores/modal-store';
import { beginPage } from './testing/begin-page';

// Each folder counts as unsaved, so restoreProjects throws none away while it searches; what lands
// in discarded comes from the answer to the question.
vi.mock('@/recovery/unsaved-mark', () => ({ readCopyState: () => Promise.resolve('unsaved') }));
vi.mock('@/recovery/project-storage', () => ({
  useProjectStorage: () => ({ handleDeleteProjectAllData: () => Promise.resolve() }),
}));

/** What the host has a view for. The strip has begun anew and knows nothing. */
let open: string[];
const discarded: string[] = [];
beforeEach(() => {
  beginPage();
  open = [];
  discarded.length = 0;
  // Reads open at the time of the call, so a test can change the host's answer while the question
  // is showing.
  const postMessageToMain = (name: string) => Promise.resolve(name.endsWith('GetOpenProjects') ? open : undefined);
  Object.assign(HxApi, { postMessageToMain });
  vi.spyOn(CacheProjectManager, 'fetchProjectCachePaths').mockResolvedValue(['/copies/a', '/copies/b']);
  vi.spyOn(CacheProjectManager, 'clearCacheDir').mockImplementation(async id => void discarded.push(id));
});

/**
 * The question comes only after several awaits inside restoreProjects, hence the polling.
 */
const asks = () => expect.poll(() => useModalStore().confirmModal.visible).toBe(true);

it('offers no project that is open', async () => {
  open = ['a', 'b'];
  expect(await restoreProjects()).toBe(false);
  expect(useModalStore().confirmModal.visible).toBe(false);
  expect(discarded).toEqual([]);
});

// The question is about a and b, then a is opened. On "no", the host is asked again, so only b
// goes.
it('throws away only what nobody has opened since the question came', async () => {
  const restoring = restoreProjects();
  await asks();
  open = ['a'];
  useModalStore().answerConfirm('negative');
  expect(await restoring).toBe(false);
  expect(discarded).toEqual(['b']);
});
