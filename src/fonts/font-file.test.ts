import { readFileSync } from 'node:fs';
import { create } from 'fontkit';
import { expect, it } from 'vitest';
import { readFontFile } from './font-file';

const FILE = 'node_modules/@expo-google-fonts/lobster/400Regular/Lobster_400Regular.ttf';

it('has no glyph for a letter that is made of others without end', async () => {
  const bytes = Buffer.from(readFileSync(FILE));
  const font = create(bytes) as any;
  const [first, ...letters] = [...'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz'];
  const idOf = (letter: string): number => font.glyphForCodePoint(letter.codePointAt(0)).id;
  let before = idOf(first);
  for (const letter of letters) {
    const start = font.directory.tables.glyf.offset + font.loca.offsets[idOf(letter)];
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
