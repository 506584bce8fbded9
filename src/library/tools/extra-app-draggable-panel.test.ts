// @vitest-environment happy-dom
import '@/project/testing/fake-host';
import '@/project/testing/database';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { createApp, nextTick, type App } from 'vue';
import { addFeature } from '@/project/feature';
import { useBatchCreateStore } from '@/project/stores/batch-create-store';
import type { EditorStore } from '@/project/stores/editor-store';
import { ExtraApp, useExtraAppStore } from '@/project/stores/extra-app-store';
import { openEditor, rectangle } from '@/project/testing/open-editor';
import Radial from './radial.vue';
import ExtraAppDraggablePanel from './extra-app-draggable-panel.vue';
import Liner from './liner.vue';

/**
 * Both are set anew before each test, so no canvas or panel is carried over by these variables.
 */
let editor: EditorStore;
let app: App;
/**
 * The ids of the elements that can be seen, by which the tests tell whether the originals are
 * hidden or back.
 */
const visible = () =>
  editor.canvas!.viewport.getInteractiveElements().flatMap(({ id, visible: isVisible }) => (isVisible ? id : []));
const button = (name: string) => document.querySelector<HTMLElement>(name)!;

beforeEach(async () => {
  editor = await openEditor();
  addFeature({ extraApps: { linerCreateApp: Liner, radialCreateApp: Radial } });
  // 'b' is hidden from the start. Where ['a'] is expected below, bringing the originals back must
  // not show 'b' as well.
  editor.canvas!.importDisplayJSON([rectangle('a'), rectangle('b', { visible: false })]);
  editor.canvas!.selectSpecDisplays(['a']);
  app = createApp(ExtraAppDraggablePanel);
  app.mount(document.body.appendChild(document.createElement('div')));
});
// The panel is unmounted while its elements are still in the page; only then is the page emptied.
afterEach(() => {
  app.unmount();
  document.body.innerHTML = '';
});

/**
 * The form need not be there after one tick, so this waits until it is found.
 */
async function open(tool: ExtraApp): Promise<void> {
  useExtraAppStore().updateCurrentPanel(tool);
  await nextTick();
  await vi.waitFor(() => expect(document.querySelector('.array-form')).toBeTruthy());
}

it('brings the originals back when another tool takes the place, and when it closes', async () => {
  await open(ExtraApp.LinerCreate);
  // The original is hidden while the tool is open.
  expect(visible()).toEqual([]);
  await open(ExtraApp.RadialCreate);
  // The second tool must start from the original again, not from what the first one left in the
  // drawing.
  expect(editor.canvas!.sourceDisplays.map(({ id }) => id)).toEqual(['a']);
  useExtraAppStore().closePanel();
  await nextTick();
  expect(visible()).toEqual(['a']);
});

it('makes one step of an array that is accepted', async () => {
  await open(ExtraApp.LinerCreate);
  useBatchCreateStore().liner.colNum = 3;
  await nextTick();
  button('.array-form .n-button--primary-type').click();
  await nextTick();
  expect(visible()).toHaveLength(6);
  expect(useExtraAppStore().activePanel).toBe(ExtraApp.None);
  // A single undo has to lead back to the lone original, which shows that accepting has recorded
  // one step and that the preview has recorded none of its own.
  editor.canvas!.undo();
  expect(visible()).toEqual(['a']);
});

it('turns an array around what is selected now', async () => {
  editor.canvas!.importDisplayJSON([rectangle('c', { x: 90, y: 70 })]);
  editor.canvas!.selectSpecDisplays(['c']);
  // Stands for values left from earlier use. Opening the tool must replace them: the centre has to
  // lie beyond the upper left corner of the bounds of 'c', and the copies go from 3 to 8.
  Object.assign(useBatchCreateStore().radial, { x: 1, y: 1, copies: 3 });
  await open(ExtraApp.RadialCreate);
  const { x, y } = editor.canvas!.getDisplaysBounds(editor.canvas!.sourceDisplays);
  expect(useBatchCreateStore().radial.x).toBeGreaterThan(x);
  expect(useBatchCreateStore().radial.y).toBeGreaterThan(y);
  expect(useBatchCreateStore().radial.copies).toBe(8);
});
