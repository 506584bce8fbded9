// @vitest-environment happy-dom
import '@/project/testing/fake-host';
import '@/project/testing/database';
import { expect, it, vi } from 'vitest';
import { DIContainer, SKIA_BOOL_WORKER } from '@/canvas/model/services';
import { BUILT_IN_GLYPHS } from '@/canvas/model/text/built-in-glyphs';
import { TextGlyphs } from '@/canvas/model/text/text-glyphs';
import { delay } from '@/platform/async';
import { useOperationStore } from '@/project/history/operation-store';
import { openEditor, rectangle } from '@/project/testing/open-editor';
import { textCommands } from './text-commands';

// Turns a text into a path while its union is still under way, and expects the united outline
// instead of five separate letters.
it('makes one path of a text whose letters are still being united', async () => {
  const editor = await openEditor();
  // Built-in glyphs stand in for measuring, so no font has to be loaded.
  Object.assign(TextGlyphs, { measureText: () => BUILT_IN_GLYPHS, isSingleLineFont: () => false });
  const united = { dPath: 'M0 0L30 0L30 10Z', fillRule: 'evenodd' };
  // The 50 ms keep the union unfinished when the command below starts.
  const runTask = () => delay(50).then(() => united);
  DIContainer.getInstance().instances.set(SKIA_BOOL_WORKER, { bool: () => ({ runTask, cancelTask: () => {} }) });
  const canvas = editor.canvas!;
  const { width: _width, height: _height, ...text } = rectangle('name', { type: 'TEXT', text: 'HELLO' });
  canvas.importDisplayJSON([{ ...text, style: { isWeld: true } }], { createNewID: false });
  textCommands.textToPath.run('menu');
  // The command isn't awaited itself; this waits for the changes it has begun.
  await editor.changesEnd();
  const [path] = canvas.exportCanvasJSON();
  expect(path).toMatchObject({ type: 'PATH', sourceId: 'name', fillRule: 'evenodd' });
  // The worker's answer has a single "M", so one match means that its outline was used.
  expect(path.dPath!.match(/M/g)).toHaveLength(1);
  await useOperationStore().undo();
  // The restored text may appear a little after the undo, hence the repeated look.
  await vi.waitFor(() => expect(canvas.exportCanvasJSON()).toMatchObject([{ id: 'name' }]));
});
