import { readFileSync } from 'node:fs';
import { create, type Font } from 'fontkit';

const font = create(readFileSync('node_modules/lato-font/fonts/lato-normal/lato-normal.woff')) as Font;

/** A letter as large as in a text of that size, in millimetres. */
export const letterPath = (letter: string, x: number, y: number, size: number): string => {
  const scale = size / font.unitsPerEm;
  return font.glyphForCodePoint(letter.codePointAt(0)!).path.scale(scale, -scale).translate(x, y).toSVG();
};
