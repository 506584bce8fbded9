// @vitest-environment happy-dom
import { expect, it } from 'vitest';
import '@/project/testing/fake-host';
import '@/project/testing/database';
import { openEditor, rectangle } from '@/project/testing/open-editor';
import { objectCommands } from './object-commands';

// The same pair is tried before and after locking, so the lock alone accounts for the change; the
// last pair shows that a locked element outside the selection doesn't matter.
it('uses up nothing that is locked, though others beside it are free', async () => {
  const editor = await openEditor();
  const canvas = editor.canvas!;
  // The given ids have to survive the import, because selecting and locking go by them.
  canvas.importDisplayJSON([rectangle('free'), rectangle('locked'), rectangle('other')], { createNewID: false });
  const { unite, subtract, makeCompoundPath } = objectCommands;
  const offered = (ids: string[]) => {
    canvas.updateSelectedByIds(ids);
    return [unite, subtract, makeCompoundPath].map(command => command.enabled!());
  };
  expect(offered(['free', 'locked'])).toEqual([true, true, true]);
  canvas.toggleLockStateByIds(['locked']);
  expect(offered(['free', 'locked'])).toEqual([false, false, false]);
  expect(offered(['free', 'other'])).toEqual([true, true, true]);
});
