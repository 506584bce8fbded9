// @vitest-environment happy-dom
import { files } from '../testing/fake-host';
import '../testing/database';
import { beforeEach, expect, it, vi } from 'vitest';
import { DIContainer, SKIA_BOOL_WORKER } from '@/canvas/model/services';
import { stringifyObject } from '@/platform/files/map-json';
import { useCloudStorageActionStore } from '@/recovery/change-recorder';
import { QCanvasManager } from '../canvases/registry';
import { isProjectChanged } from '../document/live-document';
import { useFontStore } from '../stores/font-store';
import { useProjectStore } from '../stores/project-store';
import { openEditor, rectangle } from '../testing/open-editor';
import {
  FILE,
  beginAfresh,
  draw,
  open,
  openFileRecorded,
  placesOf,
  readFile,
  renderFile,
} from '../testing/project-file';

beforeEach(beginAfresh);

it('gives a project without canvases one to draw on', async () => {
  await openEditor();
  await useProjectStore().projectSave();
  files.set(FILE, stringifyObject({ ...readFile(), canvas: [] }));
  await open();
  draw(rectangle('a'));
  expect(await useProjectStore().projectSave()).toBe(true);
  expect(readFile().canvas.map(({ displays }) => displays.length)).toEqual([1]);
});

it('refuses what only another program can show, and says what is no project', async () => {
  files.set(FILE, JSON.stringify({ canvas: [{ id: 'c', displays: [{ id: 's', type: 'STAR' }] }], version: '2.0.0' }));
  await expect(open()).rejects.toThrow('open file error');
  expect(useProjectStore()).toMatchObject({ showUnsupportedDisplayModal: true, isProjectFileError: false });
  files.set(FILE, '{"canvas"');
  await expect(open()).rejects.toThrow('open file error');
  expect(useProjectStore().isProjectFileError).toBe(true);
});

it('writes nothing over a file that it can’t open', async () => {
  files.set(FILE, '{"canvas":{},"version":"2.5.0"}');
  await expect(open()).rejects.toThrow('open file error');
  expect(isProjectChanged()).toBe(false);
  expect(await useProjectStore().projectSave()).toBe(false);
  expect(useProjectStore().status).toBe('openError');
});

it('writes nothing over a file that it is still reading', async () => {
  const content = JSON.stringify({ canvas: [{ id: 'c', displays: [rectangle('a')] }], version: '2.5.0' });
  files.set(FILE, content);
  await openEditor('reading', false);
  const opening = renderFile('reading');
  const isReading = () => useProjectStore().projectLoading;
  for (; isReading(); await new Promise(done => setTimeout(done)))
    expect(await useProjectStore().projectSave()).toBe(false);
  await opening;
  expect(files.get(FILE)).toBe(content);
  expect(placesOf()).toHaveLength(1);
});

it('keeps canvases and elements apart that share an id, and passes over what is none', async () => {
  const picture = (letter: string) => `data:image/png;base64,${letter.repeat(16_000)}`;
  const canvas = (id: string | undefined, letter: string) => ({
    id,
    layerData: { '#000000': null },
    displays: [null, rectangle('p', { type: 'BITMAP', base64: picture(letter) })],
  });
  const canvases = [canvas('c', 'A'), null, canvas('c', 'B'), canvas(undefined, 'C')];
  files.set(FILE, JSON.stringify({ canvas: canvases, version: '2.5.0' }));
  await openFileRecorded('alike');
  const pictures = () =>
    [...QCanvasManager.canvasList.values()].map(({ id }) =>
      QCanvasManager.getCanvas(id)!
        .exportCanvasProjectJSON()
        .displays.map(({ base64 }) => base64.at(-1)),
    );
  expect(pictures()).toEqual([['A'], ['B'], ['C']]);
  await useCloudStorageActionStore().flush();
  await open('cache', 'alike');
  expect(pictures()).toEqual([['A'], ['B'], ['C']]);
});

it('puts outlines where the texts were whose fonts are missing', async () => {
  const glyph = { type: 'PATH', dPath: 'M0 0L5 0L5 9Z', x: 10, y: 20, width: 5, height: 9, scale: { x: 1, y: 1 } };
  const style = { fontFamily: 'Gone', fontSubfamily: 'Regular', fontSource: 'system' };
  const text = (id: string, zOrder: number) =>
    rectangle(id, { type: 'TEXT', text: 'ab', zOrder, style, fontData: {}, charJSONs: [glyph, glyph] });
  const shape = (id: string, zOrder: number) => rectangle(id, { zOrder });
  const mask = { ...text('m', 1), charJSONs: [glyph, { ...glyph, offsetX: 8 }] };
  const photo = rectangle('low', { zOrder: 1, type: 'BITMAP', base64: '', originWidth: 50, originHeight: 50, mask });
  const welded = { ...text('w', 6), visibleState: false, visible: false, style: { ...style, isWeld: true } };
  const displays = [text('name', 7), welded, shape('top', 5), text('t2', 4), shape('mid', 3), text('t1', 2), photo];
  const batchData = { varList: [{ id: 'name' }] };
  files.set(FILE, JSON.stringify({ canvas: [{ id: 'c', displays, batchData }], version: '2.5.0' }));
  const opening = open();
  const fonts = await vi.waitUntil(() => useFontStore().lossFontsPromises.length && useFontStore(), 5000);
  const runTask = async () => ({ dPath: 'M10 20L15 20L15 29Z', fillRule: 'evenodd' });
  DIContainer.getInstance().instances.set(SKIA_BOOL_WORKER, { bool: () => ({ runTask, cancelTask: () => {} }) });
  fonts.updateLossFontsProcessMode('to-paths');
  fonts.confirmLossFontsModal();
  await opening;
  const [filled, ...found] = QCanvasManager.canvas!.exportCanvasProjectJSON().displays;
  // A table writes other texts there.
  expect(filled).toMatchObject({ id: 'name', type: 'TEXT' });
  expect(found.map(({ id, sourceId }) => sourceId ?? id)).toEqual(['w', 'top', 't2', 't2', 'mid', 't1', 't1', 'low']);
  expect(found[0]).toMatchObject({ fillRule: 'evenodd', x: 10, y: 20, width: 5, visibleState: false });
  expect(found[2].groupTag).toBe(found[3].groupTag);
  // A picture has one mask.
  expect(found.at(-1)!.mask).toMatchObject({ id: 'm', type: 'PATH', width: 13, height: 9, offsetX: 0, offsetY: 0 });
});
