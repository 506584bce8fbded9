/*
 * Alters the bytes of real fonts in memory, or writes a tiny SVG font, and checks what
 * readFontFile makes of them. Where tables are altered, fontkit first opens the same bytes to tell
 * where they lie; the bytes are then overwritten in place and read anew. The files on the disk
 * stay as they are.
 */
import { readFileSync } from 'node:fs';
import { create } from 'fontkit';
import { expect, it } from 'vitest';
import { rangesHave } from './code-points';
import { readFontFile } from './font-file';

const FILE = 'node_modules/@expo-google-fonts/lobster/400Regular/Lobster_400Regular.ttf';

it('has no glyph for a letter that is made of others without end', async () => {
  const bytes = Buffer.from(readFileSync(FILE));
  const font = create(bytes) as any;
  const [first, ...letters] = [...'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz'];
  const idOf = (letter: string): number => font.glyphForCodePoint(letter.codePointAt(0)).id;
  let before = idOf(first);
  // B becomes two A's, C two B's and so on through 51 letters, so z would be 2^51 A's.
  for (const letter of letters) {
    const start = font.directory.tables.glyf.offset + font.loca.offsets[idOf(letter)];
    // A contour count of -1 marks a glyph made of others; its parts follow the ten bytes of the
    // header.
    bytes.writeInt16BE(-1, start);
    // Twice the letter before it: first with the note that more follows.
    [0x20, before, 0, 0, before, 0].forEach((value, i) => bytes.writeUInt16BE(value, start + 10 + 2 * i));
    before = idOf(letter);
  }
  const [face] = await readFontFile(bytes);
  const outlineOf = (letter: string) => face.glyph(letter.codePointAt(0)!)?.outline(1);
  expect(outlineOf('B')).toBe(outlineOf('A')!.repeat(2));
  expect(outlineOf('z')).toBeUndefined();
});

it('has no glyph for a letter whose routines call one another without end', async () => {
  const bytes = Buffer.from(readFileSync('node_modules/@embedpdf/fonts-sc/fonts/NotoSansHans-Regular.otf'));
  const font = create(bytes) as any;
  const table = font['CFF '];
  const { id } = font.glyphForCodePoint('A'.codePointAt(0));
  const routines: { offset: number; length: number }[] = table.privateDictForGlyph(id).Subrs;
  // Fifteen calls of two bytes and a return take 31 bytes, hence routines longer than 30. Numbers
  // below 100 keep each operand in one byte.
  const long = routines.flatMap(({ length }, i) => (length > 30 && i < 100 ? [i] : [])).slice(0, 10);
  const [call, end] = [10, 14];
  // Each calls the next one fifteen times.
  const callsOf = (routine: number, times: number) =>
    Array(times)
      .fill([routine - 107 + 139, call])
      .flat();
  // Nine levels of fifteen calls would run the last routine 15^9 times, over 38 billion.
  long.forEach((routine, i) => {
    const { offset } = routines[routine];
    Buffer.from([...(i < 9 ? callsOf(long[i + 1], 15) : []), 11]).copy(bytes, offset);
  });
  Buffer.from([...callsOf(long[0], 1), end]).copy(bytes, table.topDict.CharStrings[id].offset);
  const [face] = await readFontFile(bytes);
  expect(face.glyph('A'.codePointAt(0)!)).toBeUndefined();
  expect(face.cluster!('A\u0301')).toBeUndefined();
  // One endless letter must not take the rest of the font with it.
  expect(face.glyph('B'.codePointAt(0)!)!.outline(1)).toMatch(/^M.*Z$/);
});

it('leaves out names in writings that nobody can read here', async () => {
  const bytes = Buffer.from(readFileSync(FILE));
  const { offset } = (create(bytes) as any).directory.tables.name;
  const records = Array.from({ length: bytes.readUInt16BE(offset + 2) }, (_, i) => offset + 6 + 12 * i);
  const FAMILY = 1;
  const [copyright] = records as [number];
  const family = records.find(at => bytes.readUInt16BE(at + 6) === FAMILY)!;
  // Its family's name once more, in the Turkish of old Macintoshes.
  bytes.copy(bytes, copyright, family, family + 12);
  // Just platform, encoding and language change; the name's kind, length and place stay those of
  // the family.
  [1, 0, 17].forEach((value, i) => bytes.writeUInt16BE(value, copyright + 2 * i));
  const [{ familyNames }] = await readFontFile(bytes);
  expect(familyNames).toEqual({ en: 'Lobster' });
});

it('finds in a font of symbols what the letters stand for', async () => {
  const bytes = Buffer.from(readFileSync(FILE));
  const font = create(bytes) as any;
  // A symbol font keeps A at 0xf041 instead of 0x41.
  const [first, last] = ['A', 'Z'].map(letter => 0xf000 + letter.codePointAt(0)!);
  const glyph: number = font.glyphForCodePoint('A'.codePointAt(0)).id;
  // Two tables, the second for symbols, with the same stretch of characters.
  // prettier-ignore
  const table = [0, 2, 0, 3, 0, 20, 3, 0, 0, 20, 4, 32, 0, 4, 4, 1, 0, last, 0xffff, 0, first, 0xffff, glyph - first, 1, 0, 0];
  // The step from character to glyph is negative here, and the mask wraps it into 16 bits.
  table.forEach((value, i) => bytes.writeUInt16BE(value & 0xffff, font.directory.tables.cmap.offset + 2 * i));
  const [face] = await readFontFile(bytes);
  const ranges = face.characterRanges();
  for (const letter of ['A', 'Z', '\uf041']) {
    const code = letter.codePointAt(0)!;
    expect([face.hasGlyph(code), rangesHave(ranges, code)]).toEqual([true, true]);
  }
  expect(rangesHave(ranges, 'a'.codePointAt(0)!)).toBe(false);
});

it('draws strokes through places that are written with an exponent', async () => {
  const glyph = '<glyph unicode="ß" d="M 1 2 L 220 2.84e-14 L 296 3"/>';
  const svg = `<svg><font horiz-adv-x="500"><font-face font-family="Own"/>${glyph}</font></svg>`;
  const [face] = await readFontFile(new TextEncoder().encode(svg));
  // The path's y axis points down, so 2 becomes -2, while 2.84e-14 rounds to 0.
  expect(face.glyph('ß'.codePointAt(0)!)?.outline(1)).toBe('M1 -2L220 0L296 -3');
});
