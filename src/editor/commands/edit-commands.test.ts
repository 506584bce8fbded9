// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import '@/project/testing/fake-host';
import '@/project/testing/database';
import { openEditor, rectangle } from '@/project/testing/open-editor';
import { editCommands } from './edit-commands';

it('undoes nothing that has come while an older change kept undo waiting', async () => {
  const editor = await openEditor();
  const canvas = editor.canvas!;
  const ids = () => canvas.exportCanvasJSON().map(({ id }) => id);
  const add = (id: string) => canvas.importDisplayJSON([rectangle(id)], { createNewID: false });
  add('first');
  vi.useFakeTimers();
  // A photo whose question is open.
  void editor.noteChange(new Promise(() => {}));
  editCommands.undo.run('hotkey');
  add('later');
  await vi.advanceTimersByTimeAsync(10_000);
  expect(ids()).toEqual(['later', 'first']);
  editCommands.undo.run('hotkey');
  await vi.advanceTimersByTimeAsync(10_000);
  expect(ids()).toEqual(['first']);
  vi.useRealTimers();
});
