import { readFile } from 'node:fs/promises';
import { write, utils } from '@e965/xlsx';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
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
  // Those of others.
  ['anna', ['anna-lena.jpg'], undefined],
  ['anna', ['anna-lena.jpg', 'anna portrait.jpg'], 'anna portrait.jpg'],
  ['müller', ['müller peter.jpg', 'müller paul.jpg'], undefined],
])('finds for the cell “%s” among %j the file %s', (cell, paths, found) => {
  const files = paths.map(path => ({ names: [path] }));
  expect(findFile(files, cell, PICTURES, new Set([cell, 'anna-lena']))?.names[0]).toBe(found);
});

it('reads names that old programs have packed, and passes over what isn’t the user’s', () => {
  expect(readNames(new Uint8Array([0x81, 0x2e]))).toContain('ü.');
  expect(readNames(new TextEncoder().encode('ü名'))).toEqual(['ü名']);
  const leftovers = ['~$data.xlsx', '__MACOSX/a.png', 'x/._data.xlsx', 'a.~x.csv'];
  expect(leftovers.filter(name => !isLeftover(name))).toEqual([]);
  expect(isLeftover('data.xlsx')).toBe(false);
});

const text = (content: string) => new Blob([content]);
/** As a spreadsheet program has written it. */
const fixture = async (name: string) => new Blob([await readFile(new URL(`fixtures/${name}`, import.meta.url))]);
const read = async (file: Blob, ending: string, names: string[], locale = 'en-US') =>
  findBody(await readSheet({ bytes: new Uint8Array(await file.arrayBuffer()), ending, names, locale }), names);

it('reads tables with quotes and zeros, and numbers with all their digits', async () => {
  const quoted = 'Text_1,Text_2,,\r\n"Smith, J.","say ""hi"""\r\n\r\n0,007,,,\r\n';
  expect(await read(text(quoted), 'csv', ['Text_1', 'Text_2'])).toEqual([
    ['Smith, J.', 'say "hi"'],
    ['0', '007'],
  ]);
  for (const bookType of ['xlsx', 'biff8'] as const) {
    const book = utils.book_new(
      utils.aoa_to_sheet([['Read this'], [], ['Name', 'No.'], ['Ümit', 0], [0.1 + 0.2, 4006381333931]]),
    );
    const file = new Blob([write(book, { type: 'array', bookType }) as ArrayBuffer]);
    expect(await read(file, 'xlsx', ['Name', 'No.'])).toEqual([
      ['Ümit', '0'],
      ['0.3', '4006381333931'],
    ]);
  }
});

it.each([
  ['Text_1\nHauptstr. 3; Hinterhaus\nTor 5, links', [['Hauptstr. 3; Hinterhaus'], ['Tor 5, links']]],
  ['Text_1;Text_2\n1,5;2,5\n1,5,5;x', [['1,5', '2,5'], ['1,5,5', 'x']]], // prettier-ignore
  ['Text_1\tText_2\na;b\tc, d', [['a;b', 'c, d']]],
  ['sep=;\r\nText_1;Text_2\r\na;b', [['a', 'b']]],
  ['"Read, this; first"\n"Text_1";"Text_2"\na;b', [['a', 'b']]],
])('takes from the head what stands between the columns: %j', async (content, body) => {
  const names = ['Text_1', 'Text_2'].slice(0, body[0].length);
  expect(await read(text(content), 'csv', names)).toEqual(body);
});

it('reads a table whose first variable begins like another kind of file', async () =>
  expect(await read(text('ID;Name\n7;Jörg'), 'csv', ['ID', 'Name'])).toEqual([['7', 'Jörg']]));

it.each([
  ['western', 'de', 'Müller Größe_5;_rot José Café,_Noël Zoë 5_£'],
  ['western', 'zh-CN', 'Müller Größe_5;_rot José Café,_Noël Zoë 5_£'],
  ['central-european', 'sl', 'Łukasz Święta Žiga Čaj,_Škofja_Loka Dvořák Příliš'],
  ['cyrillic', 'ru', 'Иван ПЕТРОВ Анна Олег,_Пётр Мария Київ'],
  ['japanese', 'ja', '田中 東京 ﾔﾏﾀﾞ カタカナ,_ひらがな 鈴木 大阪'],
  ['korean', 'ko', '김민수 서울 이영희 부산,_대구 박 한글'],
  ['traditional-chinese', 'zh-Hant', '王小明 臺北 陳美玲 高雄,_台中 李 香港'],
  ...['zh-CN', 'en-US', 'ru', 'zh-Hant'].map(locale => ['chinese', locale, '王小明 北京 陈美玲 上海,_深圳 李 朱镕基']),
])('reads a %s table of a program in “%s”', async (name, locale, words) => {
  const body = await read(await fixture(`${name}.csv`), 'csv', ['Text_1', 'Text_2'], locale);
  expect(body.flat()).toEqual(words.split(' ').map(word => word.replaceAll('_', ' ')));
});

it.each([
  ['es', 'cdf1', 'igo', 'Íñigo'],
  ['zh-Hant', 'b0aab6af', '', '高雄'],
  ['en-US', 'c9cfbaa3', '', '上海'],
])('reads a table of one short name in “%s”', async (locale, bytes, rest, name) => {
  const content = Buffer.concat([Buffer.from('Text_1\n'), Buffer.from(bytes, 'hex'), Buffer.from(rest)]);
  expect(await read(new Blob([content]), 'csv', ['Text_1'], locale)).toEqual([[name]]);
});

/** Node.js takes bytes from 0x80 to 0x9f for control characters, where browsers know letters. */
const WINDOWS = '€\x81‚ƒ„…†‡ˆ‰Š‹Œ\x8dŽ\x8f\x90‘’“”•–—˜™š›œ\x9džŸ';
const NodeDecoder = TextDecoder;
beforeAll(() =>
  vi.stubGlobal(
    'TextDecoder',
    class extends NodeDecoder {
      override decode(bytes?: Uint8Array): string {
        const text = super.decode(bytes);
        if (this.encoding !== 'windows-1252') return text;
        return text.replace(/[\x80-\x9f]/g, letter => WINDOWS[letter.charCodeAt(0) - 0x80]);
      }
    },
  ),
);
afterAll(() => vi.unstubAllGlobals());

/** What a Mac of 2005 writes for letters beyond those of English. */
const MAC_LETTERS = {
  ä: 0x8a,
  ö: 0x9a,
  ü: 0x9f,
  ß: 0xa7,
  é: 0x8e,
  í: 0x92,
  ñ: 0x96,
  ç: 0x8d,
  ã: 0x8b,
  Ä: 0x80,
  É: 0x83,
};
it.each(['Müller', 'Jörg', 'René', 'María', 'Muñoz', 'François', 'João', 'Ägypten', 'Élodie', 'Größe'])(
  'reads “%s” in a table of an older Mac',
  async name => {
    const bytes = [...`Text_1\r${name}\r`].map(
      letter => MAC_LETTERS[letter as keyof typeof MAC_LETTERS] ?? letter.charCodeAt(0),
    );
    expect(await read(new Blob([new Uint8Array(bytes)]), 'csv', ['Text_1'], 'de')).toEqual([[name]]);
  },
);

it.each([
  ['8a6b6f6461', 'Škoda'],
  ['4475 9a 616e', 'Dušan'],
  ['53 9c 7572', 'Sœur'],
  ['4f 92 4e65696c', 'O’Neil'],
  ['416e6e61 92 73', 'Anna’s'],
  ['35 20 80', '5 €'],
  ['a9 20 4a 6f 73 e9', '© José'],
])('reads %s as the “%s” of other computers', async (bytes, name) => {
  const content = Buffer.concat([Buffer.from('Text_1\n'), Buffer.from(bytes.replaceAll(' ', ''), 'hex')]);
  expect(await read(new Blob([content]), 'csv', ['Text_1'], 'de')).toEqual([[name]]);
});

it('reads the first sheet that people see', async () => {
  const book = utils.book_new(utils.aoa_to_sheet([['Name'], ['hidden']]), 'Lists');
  utils.book_append_sheet(book, utils.aoa_to_sheet([['Name'], ['Anna']]), 'People');
  utils.book_append_sheet(book, utils.aoa_to_sheet([['Dish'], ['Soup']]), 'Menu');
  book.Workbook = { Sheets: [{ Hidden: 1 }, { Hidden: 0 }, { Hidden: 0 }] };
  for (const bookType of ['xlsx', 'biff8'] as const) {
    const file = new Blob([write(book, { type: 'array', bookType }) as ArrayBuffer]);
    expect(await read(file, 'xlsx', ['Name'])).toEqual([['Anna']]);
  }
});

it('refuses an old table whose folders lead back to themselves', async () => {
  const bytes = new Uint8Array(write(utils.book_new(utils.aoa_to_sheet([['Name'], ['Ann']])), { type: 'array', bookType: 'biff8' })); // prettier-ignore
  const view = new DataView(bytes.buffer);
  const folders = (view.getUint32(48, true) + 1) * 512;
  for (const [entry, next] of [[1, 2], [2, 1]]) view.setUint32(folders + entry * 128 + 68, next, true); // prettier-ignore
  await expect(read(new Blob([bytes]), 'xls', ['Name'])).rejects.toThrow('folders');
});

it('refuses a small file that would fill the memory', async () => {
  const book = write(utils.book_new(utils.aoa_to_sheet([['Name'], ['Ann']])), { type: 'array', compression: true });
  const bytes = new Uint8Array(book as ArrayBuffer);
  expect(await read(new Blob([bytes]), 'xlsx', ['Name'])).toEqual([['Ann']]);
  const view = new DataView(bytes.buffer);
  const entry = bytes.findLastIndex((_, at) => at < bytes.length - 4 && view.getUint32(at, true) === 0x02014b50);
  view.setUint32(entry + 24, 300 << 20, true);
  await expect(read(new Blob([bytes]), 'xlsx', ['Name'])).rejects.toThrow('too much');
});

it('shows dates and numbers as the program did', async () => {
  const names = ['Tag', 'Fest', 'Preis', 'Jour', 'Anteil', 'Uhrzeit', 'Nummer'];
  expect(await read(await fixture('german.xlsx'), 'xlsx', names, 'de')).toEqual([
    ['01.05.2026', '7. März 2026', '1.234,50 €', '1 mai', '12,5 %', '18:30', '4006381333931'],
    ['31.12.2025', '24. Dezember 2025', '-3,75 €', '31 décembre', '100,0 %', '07:05', '0,5'],
  ]);
});

it.each([
  ['de', 'm/d/yy', '01.05.2026'],
  ['en-US', 'm/d/yy', '5/1/2026'],
  ['de', 'dd/mm/yy', '01.05.26'],
  ['ru', 'd mmmm yyyy', '1 мая 2026'],
  ['en-US', '[$-422]d mmmm yyyy', '1 травня 2026'],
  ['en-US', '[$-C0A]dddd', 'viernes'],
  ['de', '[$-40B]d. mmmm yyyy', '1. toukokuuta 2026'],
  ['en-US', '[$-411]ggge"年"m"月"d"日"', '令和8年5月1日'],
  ['ja-JP', 'ge.m.d', 'R8.5.1'],
  ['en-US', '[$-404]e/m/d', '115/5/1'],
])('shows a day to a reader of “%s” in the format %s', async (locale, z, shown) => {
  const book = utils.book_new(utils.aoa_to_sheet([['Day'], [{ t: 'n', v: 46143, z }]]));
  const file = new Blob([write(book, { type: 'array', bookType: 'xlsx' }) as ArrayBuffer]);
  expect(await read(file, 'xlsx', ['Day'], locale)).toEqual([[shown]]);
});

it.each([
  ['de', '[$-407]General', 4006381333931, '4006381333931'],
  ['de', '@', 4006381333931, '4006381333931'],
  ['de', 'General', 0.000012345, '0,000012345'],
  ['de', '0.00E+00', 1234.5, '1,23E+03'],
  ['de', '_-* #,##0.00 "€"_-', 1234.5, '1.234,50 €'],
  ['en-US', '# ?/?', 7, '7'],
])('shows a number to a reader of “%s” in the format %s', async (locale, z, v, shown) => {
  const book = utils.book_new(utils.aoa_to_sheet([['Number'], [{ t: 'n', v, z }]]));
  const file = new Blob([write(book, { type: 'array', bookType: 'xlsx' }) as ArrayBuffer]);
  expect(await read(file, 'xlsx', ['Number'], locale)).toEqual([[shown]]);
});

it('reads a list as people see it: merged cells, notes beside it, heads on each page, blanks that fill a column', async () => {
  const heads = ['Room', 'View'];
  const rows = [
    ['Rooms of the hotel'],
    heads,
    ['007', 'Lake', 'all day'],
    ['008'],
    [],
    ['', '', 'closed'],
    ['009'],
    heads,
    ['010 ', ' Hills  \nand\ttrees '],
    ['', '', 'as of May'],
  ];
  const sheet = utils.aoa_to_sheet(rows);
  const merge = (top: number, bottom: number, column: number) => ({
    s: { r: top, c: column },
    e: { r: bottom, c: column },
  });
  sheet['!merges'] = [{ s: { r: 0, c: 0 }, e: { r: 0, c: 2 } }, merge(2, 6, 1), merge(8, 9, 1)];
  for (const bookType of ['xlsx', 'biff8'] as const) {
    const file = new Blob([write(utils.book_new(sheet), { type: 'array', bookType }) as ArrayBuffer]);
    expect(await read(file, 'xlsx', heads)).toEqual([
      ['007', 'Lake'],
      ['008', 'Lake'],
      ['009', 'Lake'],
      ['010', 'Hills\nand trees'],
    ]);
  }
});

it.each([';', ',', '\t'])('says which column has another name, also behind "%s"', async separator => {
  const rows = [
    ['Name', 'Titel'],
    ['Anna', 'Dr.'],
  ].map(row => row.join(separator));
  const misnamed = { column: 2, needed: 'Title' };
  await expect(read(text(rows.join('\n')), 'csv', ['Name', 'Title'])).rejects.toMatchObject(misnamed);
});

it('takes the columns of the variables and no others', () => {
  const names = ['Text_1', 'Image_1'];
  expect(
    findBody(
      [
        [...names, 'Note'],
        ['a', 'b', 'c'],
        ['d', ' '],
      ],
      names,
    ),
  ).toEqual([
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
