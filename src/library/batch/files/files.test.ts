import { write, utils } from '@e965/xlsx';
import { expect, it } from 'vitest';
import { findFile, isLeftover, readNames } from './file-names';
import { findBody, readSheet } from './read-sheet';

const PICTURES = ['jpg', 'jpeg', 'png', 'bmp', 'webp'];

it.each([
  ['Logo_1', ['Logo_10.jpg', 'Logo_1.png'], 'Logo_1.png'],
  ['logo', ['logo.png', 'logo.jpg'], 'logo.jpg'],
  ['logo.png', ['logo.jpg', 'Fotos/LOGO.PNG'], 'Fotos/LOGO.PNG'],
  ['Jo\u0308rg', ['J\u00f6rg.jpeg'], 'J\u00f6rg.jpeg'],
  ['v1.2', ['v1.2.png'], 'v1.2.png'],
  ['anna', ['anna portrait.jpg'], 'anna portrait.jpg'],
  ['anna', ['annabel.jpg'], undefined],
  ['anna', ['anna.svg'], undefined],
  ['', ['a.png'], undefined],
])('finds for the cell “%s” among %j the file %s', (cell, paths, found) => {
  const files = paths.map(path => ({ names: [path] }));
  expect(findFile(files, cell, PICTURES)?.names[0]).toBe(found);
});

it('reads names that old programs have packed, and passes over what isn’t the user’s', () => {
  expect(readNames(new Uint8Array([0x81, 0x2e]))).toContain('ü.');
  expect(readNames(new TextEncoder().encode('ü名'))).toEqual(['ü名']);
  const leftovers = ['~$data.xlsx', '__MACOSX/a.png', 'x/._data.xlsx', 'a.~x.csv'];
  expect(leftovers.filter(name => !isLeftover(name))).toEqual([]);
  expect(isLeftover('data.xlsx')).toBe(false);
});

const text = (content: string) => new Blob([content]);

it('reads tables with quotes, zeros, other separators and other alphabets', async () => {
  const quoted = 'Text_1,Text_2,,\r\n"Smith, J.","say ""hi"""\r\n\r\n0,007,,,\r\n';
  expect(findBody(await readSheet(text(quoted), 'csv'), ['Text_1', 'Text_2'])).toEqual([
    ['Smith, J.', 'say "hi"'],
    ['0', '007'],
  ]);
  expect(await readSheet(text('a;b\n1,5;2'), 'csv')).toEqual([
    ['a', 'b'],
    ['1,5', '2'],
  ]);
  const chinese = new Blob([new Uint8Array([0xd6, 0xd0, 0xce, 0xc4, 0x2c, 0x31])]);
  expect(await readSheet(chinese, 'csv')).toEqual([['中文', '1']]);
  for (const bookType of ['xlsx', 'biff8'] as const) {
    const book = utils.book_new(
      utils.aoa_to_sheet([['Read this'], [], ['Name', 'No.'], ['Ümit', 0], [0.1 + 0.2, 4006381333931]]),
    );
    const file = new Blob([write(book, { type: 'array', bookType }) as ArrayBuffer]);
    expect(findBody(await readSheet(file, 'xlsx'), ['Name', 'No.'])).toEqual([
      ['Ümit', '0'],
      ['0.3', '4006381333931'],
    ]);
  }
});

it('takes the columns of the variables and no others', () => {
  const names = ['Text_1', 'Image_1'];
  expect(findBody([[...names, 'Note'], ['a', 'b', 'c'], ['d']], names)).toEqual([
    ['a', 'b'],
    ['d', ''],
  ]);
  expect(() =>
    findBody(
      [
        ['Image_1', 'Text_1'],
        ['b', 'a'],
      ],
      names,
    ),
  ).toThrow('header content error');
  expect(() => findBody([names], names)).toThrow('body content error');
});
