import { readdirSync, readFileSync } from 'node:fs';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { entity, line, write, type Group } from '@/io/dxf/testing/write-dxf';
import { damage } from './helpers/damage';
import { type ModulePage, openModulePage } from './helpers/module-page';
import { sheet, zip } from './helpers/pack';
import { inRandomRounds, Random } from './helpers/random';
import { randomDrawing } from './helpers/random-drawing';
import type { ReaderTools } from './helpers/readers-in-page';

/** Milliseconds, on a computer that has much else to do. */
const LONGEST_READING = 90_000;
const LONGEST_SILENCE = 15_000;

let opened: ModulePage;
beforeAll(async () => {
  opened = await openModulePage('tests/helpers/readers-in-page.ts');
});
afterAll(() => opened?.close());

/** What the user gets of a file. Fails when the page is silent for long. */
async function read(name: string, bytes: Uint8Array | string): Promise<string> {
  const file = { name, content: Buffer.from(bytes).toString('base64') };
  let timer: NodeJS.Timeout | undefined;
  const reading = opened.page.evaluate(given => (window as unknown as ReaderTools).readStrangeFile(given), file);
  const end = new Promise<never>((_, fail) => {
    timer = setTimeout(() => fail(new Error(`${name} never ends`)), LONGEST_READING);
  });
  const { result, silence } = await Promise.race([reading, end]).finally(() => clearTimeout(timer));
  if (silence > LONGEST_SILENCE) throw new Error(`${name} silences the page for ${silence} ms: ${result}`);
  return result;
}

const svg = (content: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="100" height="100"><defs>${content}<rect width="9" height="9"/></svg>`;
const levels = (count: number, write: (level: number) => string) =>
  Array.from({ length: count }, (_, i) => write(i)).join('');

const nestedUses = svg(
  `<path id="l0" d="M0 0h9"/>${levels(12, i => `<g id="l${i + 1}">${`<use href="#l${i}"/>`.repeat(10)}</g>`)}</defs>`,
);
const pictureOf = (drawing: string) =>
  svg(`</defs><image width="99" height="99" href="data:image/svg+xml;base64,${btoa(drawing)}"/>`);
const nestedClips = svg(
  `<clipPath id="c0"><path d="M0 0h9v9z"/></clipPath>${levels(24, i => `<clipPath id="c${i + 1}">${`<rect width="9" height="${i + 1}" clip-path="url(#c${i})"/>`.repeat(2)}</clipPath>`)}</defs><circle r="9" clip-path="url(#c24)"/>`,
);
const clippedGroups = svg(
  `${levels(400, i => `<clipPath id="c${i}"><circle cx="${i % 7}" r="${50 + (i % 11)}"/></clipPath>`)}</defs>${levels(400, i => `<g clip-path="url(#c${i})"><circle cx="${i % 60}" r="8"/>`)}${'</g>'.repeat(400)}`,
);
const clipOfCopies = svg(
  `<clipPath id="c">${'<path d="M0 0 60 9 70 80 50 60 20 90 30 40z"/>'.repeat(500)}</clipPath></defs><circle r="90" clip-path="url(#c)"/>`,
);
const fills = levels(200, i => `<path fill="url(#g${i % 60})" d="M0 ${i}h9v9"/>`);
const openGradients = svg(
  `</defs>${fills}${levels(60, i => `<linearGradient id="g${i}" href="#g${i + 1}"><stop stop-color="red"/>`)}${fills}`,
);
const dashes = svg('</defs><path d="M0 0H1e308V1e308" stroke="red" stroke-dasharray="1"/>');
const manyDashes = svg(`</defs>${levels(400, i => `<path d="M0 ${i}H90" stroke="red" stroke-dasharray=".0005"/>`)}`);

/** A damaged file of 111 bytes that says to be 2,882 pixels wide and 62,151 high. */
const hugePicture = Buffer.from(
  'R0lGODlhQgAXAIAAAExpcdAgkCH5BAUAAAAALAAAAABCC8fyTNf2jed6WQAAOwAXAAACJoyPqcvtD6OctNqLs968+w+GiabqyrbuC8fyTNf2jed6WQAAO+JIluaJpurKtu4Lx/JM1/aN53pZAAA7',
  'base64',
);

const far = line(0, 0, 1e20, 1e20);
const rows: Group[] = [[2, 'B'], [70, 1e6], [71, 1e6], [44, 1], [45, 1]]; // prettier-ignore
const block = (...content: Group[]) => ({ blocks: [...entity('BLOCK', [2, 'B']), ...content, ...entity('ENDBLK')] });

/** One table, whose second row is said to be the two thousand millionth. */
const farSheet = () =>
  zip({
    'xl/workbook.xml': Buffer.from(
      '<workbook xmlns="http://schemas.openxmlformats.org/spreadsheetml/2006/main" xmlns:r="http://schemas.openxmlformats.org/officeDocument/2006/relationships"><sheets><sheet name="A" sheetId="1" r:id="a"/></sheets></workbook>',
    ),
    'xl/_rels/workbook.xml.rels': Buffer.from(
      '<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships"><Relationship Id="a" Type="http://schemas.openxmlformats.org/officeDocument/2006/relationships/worksheet" Target="worksheets/sheet1.xml"/></Relationships>',
    ),
    'xl/worksheets/sheet1.xml': Buffer.from(
      '<worksheet xmlns="http://schemas.openxmlformats.org/spreadsheetml/2006/main"><sheetData><row r="1"><c r="A1" t="str"><v>Name</v></c></row><row r="2147483648"><c r="B2147483648" t="str"><v>Ann</v></c></row></sheetData></worksheet>',
    ),
    '[Content_Types].xml': Buffer.from(
      '<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types"><Override PartName="/xl/workbook.xml" ContentType="application/vnd.openxmlformats-officedocument.spreadsheetml.sheet.main+xml"/><Override PartName="/xl/worksheets/sheet1.xml" ContentType="application/vnd.openxmlformats-officedocument.spreadsheetml.worksheet+xml"/></Types>',
    ),
  });

it.each<[string, string, () => string | Promise<Buffer>, string]>([
  ['references within references', 'a.svg', () => nestedUses, '1 elements'],
  ['references within references, in a picture of the drawing', 'a.svg', () => pictureOf(nestedUses), '2 elements'],
  ['clips within clips', 'a.svg', () => nestedClips, '2 elements'],
  ['a clip of the same part again and again', 'a.svg', () => clipOfCopies, 'without clip'],
  ['thousands of clipped groups within one another', 'a.svg', () => clippedGroups, 'elements'],
  [
    'an address that never ends',
    'a.svg',
    () => svg(`</defs><path fill="${'url(#a'.repeat(60_000)}" d="M0 0h9v9"/>`),
    '2 elements',
  ],
  ['a beginning again and again', 'a.svg', () => '<svg '.repeat(100_000), 'refused'],
  ['gradients within gradients', 'a.svg', () => openGradients, '200 elements'],
  ['dashes without end', 'a.svg', () => dashes, 'elements'],
  ['dashes of many lines', 'a.svg', () => manyDashes, 'without effect'],
  ['millions of pixels in a hundred bytes', 'a.gif', () => Promise.resolve(hugePicture), 'refused'],
  ['a line to where numbers end', 'a.dxf', () => write(far), '1 elements'],
  [
    'nothing in a million rows',
    'a.dxf',
    () => write([...entity('INSERT', ...rows), ...line(0, 0, 9, 9)], block()),
    '1 elements',
  ],
  ['a cell far below', 'a.xlsx', farSheet, '2 rows'],
])('ends %s', async (_, name, make, expected) => expect(await read(name, await make())).toContain(expected));

const FLAGS = 'node_modules/flag-icons/flags/4x3';

const drawDxf = (random: Random) => {
  const number = () => Number(random.between(-90, 90).toFixed(3));
  const lines = Array.from({ length: 5 }, () => line(number(), number(), number(), number())).flat();
  const curve = entity('SPLINE', [70, 8], [71, 3], [72, 8], [73, 4], ...[0, 0, 0, 0, 1, 1, 1, 1].map((knot): Group => [40, knot]), ...Array.from({ length: 4 }, (): Group[] => [[10, number()], [20, number()]]).flat()); // prettier-ignore
  const insert = entity('INSERT', [2, 'B'], [10, number()], [20, number()], [41, 2], [50, number()], [70, 3], [71, 2], [44, 9], [45, 9]); // prettier-ignore
  const arcs = [...entity('ARC', [10, 1], [20, 2], [40, 9], [50, 10], [51, 200]), ...entity('ELLIPSE', [10, 0], [20, 0], [11, 9], [21, 1], [40, 0.5], [41, 0], [42, 4])]; // prettier-ignore
  return write(
    [...lines, ...curve, ...insert, ...arcs],
    block(...line(0, 0, 5, 5), ...entity('CIRCLE', [10, 0], [20, 0], [40, 3])),
  );
};

const project = (random: Random) => {
  const place = () => ({
    x: random.between(0, 90),
    y: 9,
    scale: { x: 1, y: 1 },
    angle: random.below(360),
    width: 30,
    height: 20,
  });
  const stroke = {
    visible: true,
    color: 0xff0000,
    width: 1,
    cap: 'butt',
    join: 'miter',
    miterLimit: 4,
    alignment: 0.5,
  };
  const displays = [
    { type: 'RECT', id: 'a', ...place(), radius: 3, stroke, groupTag: 'g' },
    { type: 'PATH', id: 'b', ...place(), dPath: 'M0 0C5 5 9 9 20 0L9 30Z', fillRule: 'evenodd', stroke, groupTag: 'g' },
    { type: 'CIRCLE', id: 'c', ...place(), fill: { visible: true, color: 255, alpha: 0.5 } },
    { type: 'LINE', id: 'd', ...place(), endPoint: { x: 30, y: 20 }, stroke: { ...stroke, dashArray: [2, 3] } },
    { type: 'TEXT', id: 'e', ...place(), text: 'Good morning', style: { fontSize: 20, fontFamily: 'Lato', letterSpacing: 1 } },
  ]; // prettier-ignore
  return JSON.stringify({
    canvasId: 'one',
    canvas: [{ id: 'one', title: 'One', layerData: {}, groupData: {}, displays }],
  });
};

const picture = (random: Random) =>
  sharp({
    create: { width: 20 + random.below(60), height: 20 + random.below(60), channels: 4, background: '#d0209080' },
  });
const table = () => [['Name', 'Day'], ['Ann', 46143], ['Bob', 0.5], ['Ümit', true]]; // prettier-ignore

const KINDS: Record<string, (random: Random) => string | Uint8Array | Promise<Uint8Array>> = {
  'flag.svg': random => readFileSync(`${FLAGS}/${random.pick(readdirSync(FLAGS))}`),
  'drawing.svg': randomDrawing,
  'plan.dxf': drawDxf,
  'work.kvx': project,
  'people.xlsx': () => sheet(table()),
  'people.xls': () => sheet(table(), 'biff8'),
  'people.csv': () => table().join('\n'),
  'a.png': random => picture(random).png().toBuffer(),
  'a.jpg': random => picture(random).jpeg().toBuffer(),
  'a.webp': random => picture(random).webp().toBuffer(),
  'a.gif': random => picture(random).gif().toBuffer(),
};

it.each(Object.entries(KINDS))('reads %s when it is whole', async (name, make) => {
  expect(await read(name, Buffer.from(await make(new Random(1))))).toMatch(/^[1-9]\d* (elements|canvases|rows)$/);
});

it('keeps names that every object has from reaching all of them', async () => {
  const text = project(new Random(1));
  for (const name of new Set(text.match(/"[^"]+"/g))) await read('work.kvx', text.replaceAll(name, '"__proto__"'));
});

it('ends with a drawing or a word, however a file was damaged', () =>
  inRandomRounds({ seed: 87, rounds: 60 }, async random => {
    const names = Object.keys(KINDS);
    const name = names[random.seed % names.length];
    const file = damage(random, Buffer.from(await KINDS[name](random)));
    await read(name, file);
  }));
