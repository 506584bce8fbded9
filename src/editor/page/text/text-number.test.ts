// @vitest-environment happy-dom
import '@/project/testing/fake-host';
import '@/project/testing/database';
import { expect, it } from 'vitest';
import { BUILT_IN_GLYPHS } from '@/canvas/model/text/built-in-glyphs';
import { TextGlyphs } from '@/canvas/model/text/text-glyphs';
import { openEditor, rectangle } from '@/project/testing/open-editor';
import { enter } from '@/ui/testing/enter';
import { mount } from '@/ui/testing/mount';
import TextNumber from './text-number.vue';
import { useTextAttrs } from './use-text-attrs';

// Types sizes into the real field and reads the font size back from the exported canvas, so it
// tests what is stored and not what the field shows. Measuring is replaced by built-in glyphs, so
// no font has to be loaded. The text keeps its id on import, because it is selected by that id
// afterwards. 12.5 is taken as typed, while 0 and −12 both end at 1.
it('lets no text vanish or turn over when its size is typed', async () => {
  const editor = await openEditor();
  Object.assign(TextGlyphs, { measureText: () => BUILT_IN_GLYPHS, isSingleLineFont: () => false });
  const canvas = editor.canvas!;
  const { width: _width, height: _height, ...text } = rectangle('name', { type: 'TEXT', text: 'HELLO' });
  canvas.importDisplayJSON([{ ...text, style: { fontSize: 20 } }], { createNewID: false });
  canvas.updateSelectedByIds(['name']);
  const { root } = await mount(TextNumber, { id: 'fontSize', label: 'Size', attrs: useTextAttrs() });
  const type = async (size: string) => {
    await enter(root.querySelector('input')!, size);
    await editor.changesEnd();
    return canvas.exportCanvasJSON()[0].style!.fontSize as number;
  };
  expect(await type('12.5')).toBeCloseTo(12.5);
  expect(await type('0')).toBeCloseTo(1);
  expect(await type('-12')).toBeCloseTo(1);
});
