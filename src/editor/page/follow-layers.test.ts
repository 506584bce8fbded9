// @vitest-environment happy-dom
import '@/project/testing/fake-host';
import '@/project/testing/database';
import { expect, it, onTestFinished } from 'vitest';
import { effectScope, nextTick } from 'vue';
import { useOperationStore } from '@/project/history/operation-store';
import { editorChangeCanvas, renderCanvas } from '@/project/stores/editor/canvas-list';
import { openEditor, rectangle } from '@/project/testing/open-editor';
import { followLayers } from './follow-layers';

it('draws on the layer that the list shows, also on a canvas that was opened or brought back', async () => {
  const editor = await openEditor('layers', false);
  // `followLayers` sets up watchers and a clean-up outside any component, so a scope has to own
  // them. Stopping it ends the watchers and cancels a pending choice of layer.
  const scope = effectScope();
  scope.run(followLayers);
  onTestFinished(() => scope.stop());
  const red = '#fe0002';
  const displays = [rectangle('a', { layerTag: red, layerColor: red })];
  await renderCanvas({ canvas: ['one', 'two'].map(id => ({ id, title: id, displays })) as never });
  await editorChangeCanvas('two');
  await editorChangeCanvas('one');

  // Gives the layer that the list marks as current and the one that a new element lands on. The
  // new rectangle names no layer itself, so its tag shows what the canvas takes for current.
  const draw = async () => {
    await nextTick();
    const shown = editor.canvasList.find(({ id }) => id === editor.currentId)!.currentLayer;
    const [added] = editor.canvas!.importDisplayJSON([{ type: 'RECT', width: 9, height: 9 }]) as { layerTag: string }[];
    return [shown, added.layerTag];
  };
  expect(await draw()).toEqual([red, red]);
  // Undoing the removal brings the canvas back, and it has to be told its current layer again.
  await editor.editorRemoveCanvas({ id: 'one' });
  await useOperationStore().undo();
  expect(editor.currentId).toBe('one');
  expect(await draw()).toEqual([red, red]);
});
