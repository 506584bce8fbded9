// @vitest-environment happy-dom
import './testing/fake-host';
import './testing/database';
import { beforeEach, expect, it, vi } from 'vitest';
import { readCopyState } from '@/recovery/unsaved-mark';
import { keepWork } from './keep-work';
import { neighbours } from './neighbours';
import { useProjectStore } from './stores/project-store';
import { openEditor, rectangle } from './testing/open-editor';
import { beginAfresh, draw, open, openRecorded, placesOf } from './testing/project-file';

beforeEach(beginAfresh);

// `closeUnchanged` calls the tasks off itself, while `closeWinSaveConfirmNo` gets there through
// `closeWinSaveConfirmClose(true)`.
it.each(['closeUnchanged', 'closeWinSaveConfirmNo'] as const)(
  'calls off what a closing tab would lose: %s',
  async end => {
    await openEditor('closing');
    const callOffTasks = vi.fn(async () => undefined);
    neighbours.aiImages = { callOffTasks };
    // Without `true` this only hides the question and returns before anything is called off, so
    // the tab and its tasks live on.
    await useProjectStore().closeWinSaveConfirmClose();
    expect(callOffTasks).not.toHaveBeenCalled();
    await useProjectStore()[end]();
    expect(callOffTasks).toHaveBeenCalledOnce();
    // `neighbours` is shared by the whole module, so the mock must not stay for the next test.
    neighbours.aiImages = {};
  },
);

it('keeps the copy of a project that is closed before it is back', async () => {
  await openRecorded('early');
  draw(rectangle('a'));
  await keepWork();
  await openEditor('early', false);
  await keepWork();
  // The project isn't open yet and its copy is marked "unsaved", so `closeUnchanged` skips
  // `discardRecovery`.
  await useProjectStore().closeUnchanged();
  expect(await readCopyState('early')).toBe('unsaved');
  await open('cache', 'early');
  expect(placesOf()).toHaveLength(1);
});
