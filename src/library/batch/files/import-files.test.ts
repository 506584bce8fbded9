// @vitest-environment happy-dom
import '@/project/testing/fake-host';
import '@/project/testing/database';
import sharp from 'sharp';
import { afterEach, expect, it, vi } from 'vitest';
import { fileHelper } from '@/platform/bridge';
import { FakeWorker } from '@/workers/fake-worker.test-helper';
import { digestOf } from '../data/contents';
import type { BatchVariable } from '../data/table';
import { importLibFile } from './import-files';
import { markAsOwn } from './own-mark';
import { readSheet } from './read-sheet';

afterEach(() => vi.unstubAllGlobals());

it('knows again what the template showed itself when the table was exported', async () => {
  const draw = async (background: string) => {
    const picture = sharp({ create: { width: 6, height: 4, channels: 3, background } }).jpeg();
    return new Blob([new Uint8Array(await picture.toBuffer())], { type: 'image/jpeg' });
  };
  const own = await draw('teal');
  const folder: Record<string, Blob> = {
    '/list/list.csv': new Blob(['Name,Photo,Logo\nAnna,Photo_1,Photo_1\nBen,Ben,Ben\n']),
    '/list/Photo_1.jpeg': await markAsOwn(own, 'photo'),
    '/list/Ben.jpg': await draw('plum'),
  };
  const readDirectory = async () => Object.keys(folder).map(path => ({ path }));
  Object.assign(fileHelper, { openDialog: async () => '/list', readDirectory });
  vi.stubGlobal('fetch', async (url: string) => new Response(folder[new URL(url).pathname.replace('/files', '')]));
  vi.stubGlobal('Worker', FakeWorker.bind(null, { readSheet }));
  const attr = { fitType: 'fit', align: 'center' };
  const variables: BatchVariable[] = [
    { id: 'name', name: 'Name', type: 'TEXT', attr },
    { id: 'photo', name: 'Photo', type: 'BITMAP', attr },
    { id: 'logo', name: 'Logo', type: 'BITMAP', attr },
  ];
  const { table } = (await importLibFile({ variables, isDir: true }))!;
  expect([...table.values()].map(({ data }) => data.map(({ isOwn }) => Boolean(isOwn)))).toEqual([
    [false, true, false],
    [false, false, false],
  ]);
  const [, photo] = [...table.values()][0].data;
  expect(await digestOf(photo.currentFile!)).toBe(await digestOf(own));
});
