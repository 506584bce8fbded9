import { expect, it } from 'vitest';
import { decodeSvg } from './decode-svg';

const drawing = (code: string) => `<?xml version="1.0" encoding="${code}"?><svg><text>Grüße</text></svg>`;
const bytesOf = (text: string, code: BufferEncoding) => new Uint8Array(Buffer.from(text, code)).buffer;

it.each([
  ['UTF-8', 'utf8', ''],
  ['iso-8859-1', 'latin1', ''],
  ['iso-8859-1', 'utf8', ''],
  ['unheard-of', 'latin1', ''],
  ['UTF-8', 'latin1', ''],
  ['UTF-16', 'utf16le', '\uFEFF'],
  ['UTF-16', 'utf16le', ''],
] as const)('reads the letters of a drawing that names %s and is written in %s', (name, code, mark) => {
  expect(decodeSvg(bytesOf(mark + drawing(name), code))).toBe(drawing(name));
});
