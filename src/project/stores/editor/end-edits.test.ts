// @vitest-environment happy-dom
import { files, host } from '../../testing/fake-host';
import '../../testing/database';
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { BATCH_CREATE_TYPE } from '@/canvas/enums';
import { DIContainer, SKIA_BOOL_WORKER } from '@/canvas/model/services';
import type { ElementRecord } from '@/canvas/model/record';
import { BUILT_IN_GLYPHS } from '@/canvas/model/text/built-in-glyphs';
import { TextGlyphs } from '@/canvas/model/text/text-glyphs';
import { delay } from '@/platform/async';
import { useMessageStore } from '@/platform/message-store';
import { EXPORT_SVG_NO_TEXT_TIPS } from '@/protocol/processing';
import { openEditor, rectangle } from '../../testing/open-editor';
import type { EditorStore } from '../editor-store';
import { useImportStore } from '../import-store';
import { ExtraApp, useExtraAppStore } from '../extra-app-store';
import { changesEnd } from './pending-changes';

let editor: EditorStore;
/**
 * Keeps the ids of the records, by which the tests find their elements again.
 */
const draw = (...records: ElementRecord[]) => editor.canvas!.importDisplayJSON(records, { createNewID: false });
/**
 * Exports through the fake host, which answers the save dialog with a path, and parses the file
 * that was written there.
 */
const exported = async (options?: Parameters<EditorStore['exportSVG']>[0]) => {
  host.answer = event => (event === 'saveDialog' ? '/disk/drawing.svg' : undefined);
  await editor.exportSVG(options);
  return new DOMParser().parseFromString(files.get('/disk/drawing.svg') as string, 'image/svg+xml');
};
/**
 * Two closed contours, a square of 60 with one of 20 inside it, so that there is something to edit
 * in COMPOUND_PATH_EDIT.
 */
const frame: ElementRecord = { id: 'frame', type: 'PATH', dPath: 'M0 0H60V60H0ZM20 20H40V40H20Z', x: 100, y: 10 };

beforeEach(async () => {
  localStorage.setItem(EXPORT_SVG_NO_TEXT_TIPS, 'true');
  editor = await openEditor();
  let letters = BUILT_IN_GLYPHS;
  // Plays a font that takes 50 ms to load. Until then measureText answers without the glyph of a
  // new letter; afterwards the letter has the shape of the built-in O.
  const preloadFontAndGlyphs = async ([text]: string[]) => {
    await delay(50);
    letters = { ...BUILT_IN_GLYPHS, glyphData: { ...letters.glyphData, [text]: BUILT_IN_GLYPHS.glyphData.O } };
  };
  Object.assign(TextGlyphs, { measureText: () => letters, isSingleLineFont: () => false, preloadFontAndGlyphs });
});

it('has a path among the others whose contours are being edited', async () => {
  draw(frame, rectangle('a'));
  editor.canvas!.updateSubEditMode('COMPOUND_PATH_EDIT', { target: 'frame' });
  const ids = () => editor.canvas!.getInteractiveElements().map(({ id }) => id);
  // The path being edited is missing from the interactive elements until endEdits puts it back.
  expect(ids()).toEqual(['a']);
  await editor.endEdits();
  expect(ids().toSorted()).toEqual(['a', 'frame']);
});

it('shows in a drawing of a selected group what the group shows', async () => {
  draw(rectangle('a'), rectangle('b'));
  const { canvas } = editor;
  canvas!.selectAll();
  editor.createGroup();
  canvas!.toggleVisibleStateByIds(['a']);
  const hidden = async () => (await exported({ onlySelected: true })).querySelectorAll('[display="none"]').length;
  expect(await hidden()).toBe(1);
  // Selected by itself, the same element is written without the attribute, although it is still
  // hidden on the canvas.
  canvas!.selectSpecDisplays(['a']);
  expect(await hidden()).toBe(0);
});

it('says that a drawing lacks what could not be written', async () => {
  draw(rectangle('a'), rectangle('b'));
  const broken = editor.canvas!.getInteractiveElements().find(({ id }) => id === 'a')!;
  const fail = () => {
    throw new Error('no outline');
  };
  // Both ways of writing the element fail, so only b can get into the file.
  Object.assign(broken, { getSVGData: fail, exportAsSVGPath: fail });
  const pushMessage = vi.spyOn(useMessageStore(), 'pushMessage');
  expect((await exported()).querySelectorAll('rect, path')).toHaveLength(1);
  expect(pushMessage).toHaveBeenCalledWith(expect.objectContaining({ contentI18nArgs: { count: '1' } }));
  // The state tells of a failure even though a file with the remaining element was written.
  expect(editor.exportSvgState).toBe('fail');
});

it('writes a letter into a drawing that was typed a moment ago, united with the others', async () => {
  const runTask = () => delay(50).then(() => ({ dPath: 'M0 0L30 0L30 10Z', fillRule: 'evenodd' }));
  let united = 0;
  const bool = ({ pathInfos }: { pathInfos: unknown[] }) => {
    // Remembers how many paths the latest union was given, which is one for each letter here.
    united = pathInfos.length;
    return { runTask, cancelTask: () => {} };
  };
  DIContainer.getInstance().instances.set(SKIA_BOOL_WORKER, { bool });
  // The text is drawn without the size that rectangle() gives it.
  const { width: _width, height: _height, ...text } = rectangle('name', { type: 'TEXT', text: 'HELLO' });
  draw({ ...text, style: { isWeld: true } });
  editor.canvas!.updateSubEditMode('TEXT_EDIT', { target: 'name', selection: 'all' });
  const area = document.querySelector('textarea')!;
  area.value = 'Ö';
  // Setting value from code raises no input event, so the editor has to be told.
  area.dispatchEvent(new Event('input'));
  const drawing = await exported();
  // One path went into the union, for the single Ö and not for the five letters of HELLO, and one
  // came out in the drawing. The export has thus waited for the letter's glyph.
  expect([united, drawing.querySelectorAll('path').length]).toEqual([1, 1]);
});

it('hides in a drawing what the canvas hides', async () => {
  draw(rectangle('a'), rectangle('b', { x: 50 }));
  editor.canvas!.toggleVisibleState(['b'], true);
  const drawing = await exported();
  // In drawing order: a has no display attribute, b has 'none'.
  expect([...drawing.querySelectorAll('rect')].map(shape => shape.getAttribute('display'))).toEqual([null, 'none']);
  // Others see a page of this size.
  expect(drawing.documentElement.getAttribute('width')).toBe('20mm');
});

it('has what an array is tried out with, and the array no more', async () => {
  draw(rectangle('a'), rectangle('b', { x: 50 }));
  const { canvas } = editor;
  canvas!.selectSpecDisplays(['a']);
  useExtraAppStore().updateCurrentPanel(ExtraApp.LinerCreate);
  canvas!.batchCreateOnTemp(BATCH_CREATE_TYPE.LINER, { colNum: 2, colSpace: 5, rowNum: 1, rowSpace: 5 });
  const seen = () => canvas!.getInteractiveElements({ excludeHidden: true }).map(({ id }) => id);
  // While the array is tried out, its original a is out of sight and only b is listed.
  expect(seen()).toEqual(['b']);
  await editor.endEdits();
  // Afterwards a is seen again, the temporary layer is empty and the panel is closed.
  expect([seen(), canvas!.tempLayer.children, useExtraAppStore().activePanel]).toEqual([['a', 'b'], [], '']);
});

it('tears nobody out of a word whose file comes in', async () => {
  draw(rectangle('name', { type: 'TEXT', text: 'HELLO', width: undefined, height: undefined }));
  const file = new File([], 'line.svg');
  const source = new DOMParser().parseFromString('<svg xmlns="http://www.w3.org/2000/svg"/>', 'image/svg+xml');
  // The parsed drawing is handed over along with the file, which itself is empty.
  const drawing = { name: 'svg', data: { source: source.documentElement, width: 9, height: 9 } };
  const press = () => document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 'a', bubbles: true }));
  const arrival = useImportStore().openImage({ file, fileToResMap: new Map([[file, drawing]]) } as never);
  // Keeps a rejection from counting as unhandled during the key presses; whether the import
  // succeeds doesn't matter here.
  void arrival.catch(() => {});
  // Editing starts after the import was called but before it is awaited, so the two overlap.
  editor.canvas!.updateSubEditMode('TEXT_EDIT', { target: 'name' });
  editor.subOpMode = 'TEXT_EDIT';
  // Five presses 100 ms apart keep the user busy for about half a second, and the text must stay
  // in editing after each.
  for (let key = 0; key < 5; key++) {
    press();
    await delay(100);
    expect(editor.canvas!.subEditMode).toBe('TEXT_EDIT');
  }
  await arrival.catch(() => {});
  // Once the typing has stopped, the import ends the editing. Null and undefined both count as no
  // mode.
  expect(editor.canvas!.subEditMode ?? undefined).toBeUndefined();
});

it('takes a template in when something is being edited, and shows nothing that is hidden there', async () => {
  draw(frame, rectangle('a'));
  const canvas = editor.canvas!;
  canvas.updateSubEditMode('COMPOUND_PATH_EDIT', { target: 'frame' });
  const displays = [rectangle('b'), rectangle('c', { visible: false, groupTag: 'g-1' })];
  canvas.importCanvasJSONAsTemplate({ canvasData: { displays } });
  expect(canvas.subEditMode).toBeFalsy();
  // The hidden element is selected along with the visible one, but stays hidden.
  expect(canvas.selected.map(({ visible }) => visible)).toEqual([true, false]);
  // A single undo takes away both elements of the template; the path that was being edited is
  // there again.
  canvas.undo();
  expect(
    canvas
      .getInteractiveElements()
      .map(({ id }) => id)
      .toSorted(),
  ).toEqual(['a', 'frame']);
});

it('lets nobody wait for a template whose server doesn’t answer', async () => {
  // A promise that never settles, like a server that stays silent.
  const ask = vi.fn(() => new Promise(() => {}));
  vi.stubGlobal('fetch', ask);
  onTestFinished(() => void vi.unstubAllGlobals());
  // Not awaited, since it would never end.
  void useImportStore().importTemplateByUrl({ url: '/template.kvx' });
  // Makes sure that the request is under way; before that, the check below would prove nothing.
  await vi.waitFor(() => expect(ask).toHaveBeenCalled());
  // Undefined means that no change is pending which others would have to wait for.
  expect(changesEnd()).toBeUndefined();
});
