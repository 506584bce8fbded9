// @vitest-environment happy-dom
import '@/project/testing/fake-host';
import '@/project/testing/database';
import sharp from 'sharp';
import { afterEach, expect, it, vi } from 'vitest';
import { fileHelper } from '@/platform/bridge';
import { toContent } from '../data/contents';
import type { BatchVariable } from '../data/table';
import { importLibFile } from './import-files';

afterEach(() => vi.unstubAllGlobals());

it('knows what the template shows itself in a table that was exported with it', async () => {
  const draw = async (background: string) => {
    const picture = sharp({ create: { width: 6, height: 4, channels: 3, background } }).jpeg();
    return `data:image/jpeg;base64,${(await picture.toBuffer()).toString('base64')}`;
  };
  const base64 = await draw('teal');
  const folder: Record<string, Blob> = {
    '/list/list.csv': new Blob(['Name,Photo\nAnna,Photo_1\nBen,Ben\n']),
    '/list/Photo_1.jpeg': toContent(base64)!,
    '/list/Ben.jpg': toContent(await draw('plum'))!,
  };
  const readDirectory = async () => Object.keys(folder).map(path => ({ path }));
  Object.assign(fileHelper, { openDialog: async () => '/list', readDirectory });
  vi.stubGlobal('fetch', async (url: string) => new Response(folder[new URL(url).pathname.replace('/files', '')]));
  const attr = { fitType: 'fit', align: 'center' };
  const variables: BatchVariable[] = [
    { id: 'name', name: 'Name', type: 'TEXT', attr, sourceData: { text: 'Anna' } },
    { id: 'photo', name: 'Photo', type: 'BITMAP', attr, sourceData: { base64 } },
  ];
  const { table } = (await importLibFile({ variables, isDir: true }))!;
  expect([...table.values()].map(({ data }) => data.map(({ isOwn }) => Boolean(isOwn)))).toEqual([
    [false, true],
    [false, false],
  ]);
});
