import type { Random } from './random';

interface Columns {
  texts: number;
  pictures: number;
  /** How many there are to choose from. */
  photos: number;
}

/** What people write, and what programs take for something else. */
const WORDS = [
  'Müller',
  'José',
  '007',
  '1,5',
  'a; b',
  'say "hi"',
  '5" pipe',
  '=1+1',
  'Иван',
  '小明',
  'Zoë & Co.',
  '<b>',
];

/** A row has a text at least: without any it's no row. */
export const makeTable = ({ texts, pictures, photos }: Columns, random: Random): string[][] =>
  Array.from({ length: 1 + random.below(8) }, () => [
    ...Array.from({ length: texts }, (_, i) =>
      i && random.chance(0.2) ? '' : random.pick(WORDS) + random.pick(['', ` ${random.below(99)}`]),
    ),
    ...Array.from({ length: pictures }, () => (random.chance(0.2) ? '' : `photo ${random.below(photos)}`)),
  ]);

export function writeText(rows: readonly string[][], random: Random): Buffer {
  const separator = random.pick([',', ';', '\t']);
  const write = (cell: string) =>
    random.chance(0.3) || /["\n]/.test(cell) || cell.includes(separator) ? `"${cell.replaceAll('"', '""')}"` : cell;
  return Buffer.from(rows.map(row => row.map(write).join(separator)).join(random.pick(['\n', '\r\n'])));
}

/** With notes beside it, heads on each page, and blanks that fill a column. */
export function writeAsPeopleDo(heads: string[], rows: readonly string[][], random: Random): string[][] {
  const notes = [[...heads.map(() => ''), 'as of May'], ...(heads.length > 1 ? [heads] : [])];
  const fill = (cell: string) => cell && cell + random.pick(['', '', '   ']);
  return [heads, ...rows.flatMap(row => [...(random.chance(0.2) ? [random.pick(notes)] : []), row.map(fill)])];
}
