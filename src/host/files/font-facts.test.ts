import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { create } from 'fontkit';
import { expect, it } from 'vitest';
import { readFontFacts } from './font-facts';

const { resolve } = createRequire(import.meta.url);
const fonts = ['Regular', 'Bold'].map((weight, i) =>
  readFileSync(resolve(`@expo-google-fonts/caveat/${400 + i * 300}${weight}/Caveat_${400 + i * 300}${weight}.ttf`)),
);
const folder = mkdtempSync(join(tmpdir(), 'loomwork-fonts-'));
const write = (name: string, ...parts: Uint8Array[]) => {
  const file = join(folder, name);
  writeFileSync(file, Buffer.concat(parts));
  return file;
};

/** Both in one file: the places of tables count from its beginning. */
function collect(): Buffer {
  const header = Buffer.alloc(12 + fonts.length * 4);
  header.write('ttcf');
  header.writeUInt32BE(0x00010000, 4);
  header.writeUInt32BE(fonts.length, 8);
  let place = header.length;
  const members = fonts.map((font, i) => {
    const member = Buffer.from(font);
    header.writeUInt32BE(place, 12 + i * 4);
    for (let k = 0; k < member.readUInt16BE(4); k++)
      member.writeUInt32BE(member.readUInt32BE(20 + k * 16) + place, 20 + k * 16);
    place += member.length;
    return member;
  });
  return Buffer.concat([header, ...members]);
}

const facts = (bytes: Uint8Array) => {
  const opened = create(bytes as Buffer) as any;
  return (opened.fonts ?? [opened]).map((font: any) => {
    const { fullName, numGlyphs, characterSet, ascent, unitsPerEm, capHeight } = font;
    return { fullName, numGlyphs, characterSet, ascent, unitsPerEm, capHeight, scripts: font.GPOS.scriptList.length };
  });
};

it.each([
  ['a font', fonts[0]],
  ['a collection', collect()],
])('keeps all that tells of %s, in a much smaller file', async (name, whole) => {
  const read = await readFontFacts(write(name, whole));
  expect(facts(read!)).toEqual(facts(whole));
  expect(read!.length).toBeLessThan(whole.length / 2);
});

it('leaves files alone that are no such font, or damaged', async () => {
  const [font] = fonts as [Buffer];
  const strange = Buffer.from(font);
  strange.writeUInt32BE(0xffffffff, strange.indexOf('cmap') + 12);
  for (const file of [
    write('short', font.subarray(0, 3)),
    write('cut', font.subarray(0, 5000)),
    write('text', strange),
  ])
    expect(await readFontFacts(file)).toBeUndefined();
});
