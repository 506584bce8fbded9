// @vitest-environment happy-dom
import '@/project/testing/fake-host';
import '@/project/testing/database';
import { expect, it } from 'vitest';
import { createApp } from 'vue';
import { openEditor, rectangle } from '@/project/testing/open-editor';
import LineStyle from './line-style.vue';
import { updateSelectedStyle } from './selected-style';

it('keeps each width when strokes that differ are shown, and gives one to a stroke that has none', async () => {
  const editor = await openEditor();
  const canvas = editor.canvas!;
  // Each width also serves as its rectangle's id, so the results can be looked up by it later. The
  // 0 makes the one stroke that is hidden.
  const widths = [2, 5, 0];
  canvas.importDisplayJSON(widths.map(width => rectangle(`${width}`, { stroke: { visible: width > 0, width } })));
  canvas.selectSpecDisplays(widths.map(String));
  // The shared style record has to be filled by hand before the component is mounted. Here it says
  // that the strokes differ in visibility and width.
  updateSelectedStyle(editor.selected.data);
  const app = createApp(LineStyle);
  app.mount(document.body.appendChild(document.createElement('div')));
  document.querySelector<HTMLElement>('#noStroke')!.click();
  const strokes = widths.map(id => canvas.getViewportDisplayObjects([`${id}`])[0].displayStyle?.stroke);
  // A single width for all would lose the 2 and the 5.
  expect(strokes.map(stroke => [stroke?.width, stroke?.visible])).toEqual([
    [2, true],
    [5, true],
    [1, true],
  ]);
  app.unmount();
});
