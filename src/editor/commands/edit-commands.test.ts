// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import '@/project/testing/fake-host';
import '@/project/testing/database';
import { openEditor, rectangle } from '@/project/testing/open-editor';
import { noteImport } from '@/project/stores/editor/pending-changes';
import { editCommands } from './edit-commands';

it('takes back what was drawn while a photo comes in, and then the photo', async () => {
  const canvas = (await openEditor()).canvas!;
  const ids = () => canvas.exportCanvasJSON().map(({ id }) => id);
  // Keeps the given ids, by which the expectations recognise what was added.
  const add = (id: string) => canvas.importDisplayJSON([rectangle(id)], { createNewID: false });
  add('first');
  let arrive!: () => void;
  // Stands for a photo still on its way; it has come only when the test calls `arrive`.
  void noteImport(new Promise<void>(done => (arrive = done))).then(() => {});
  add('drawn');
  // `drawn` was made after the import began, so it is undone at once. Were undo to wait for the
  // photo, this line would never finish.
  await editCommands.undo.run('hotkey');
  expect(ids()).toEqual(['first']);
  await editCommands.redo.run('hotkey');
  expect(ids().toSorted()).toEqual(['drawn', 'first']);
  await editCommands.undo.run('hotkey');
  // Not awaited: the last step is now `first`, older than the import, so undo waits. The photo
  // arrives meanwhile and is what gets undone.
  const undone = editCommands.undo.run('hotkey');
  add('photo');
  arrive();
  await undone;
  expect(ids()).toEqual(['first']);
});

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
  // Has to outlast the longest wait of undo. `later` became the last step after undo was asked
  // for, so nothing is taken back.
  await vi.advanceTimersByTimeAsync(10_000);
  expect(ids()).toEqual(['later', 'first']);
  // This time `later` was already the last step when undo was asked for, so it goes.
  editCommands.undo.run('hotkey');
  await vi.advanceTimersByTimeAsync(10_000);
  expect(ids()).toEqual(['first']);
  vi.useRealTimers();
});
