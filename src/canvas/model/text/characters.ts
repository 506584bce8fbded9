import { toArray } from 'lodash-es';

/**
 * The user-perceived characters of a text: letters with their combining marks, flags, and emoji with skin tones and
 * joiners stay whole.
 */
export function splitCharacters(text: string): string[] {
  const characters: string[] = toArray(text);
  if (!PARTS.test(text)) return characters;
  const joined: string[] = [];
  for (const character of characters)
    if (joined.length && character.replace(PARTS, '') === '') joined[joined.length - 1] += character;
    else joined.push(character);
  return joined;
}

/**
 * What belongs to the letter before it, beyond a first accent: further accents, the marks of Hebrew and Arabic, the sound
 * marks of Japanese and the parts of Korean syllables, which file names and texts of Macs hold apart, and the selectors
 * that choose between the forms of a Chinese character, which family names need.
 */
const PARTS = new RegExp(
  [
    '[\\u0300-\\u036f\\u1160-\\u11ff\\u3099\\u309a\\u{e0100}-\\u{e01ef}',
    '\\u0591-\\u05bd\\u05bf\\u05c1\\u05c2\\u05c4\\u05c5\\u05c7',
    '\\u0610-\\u061a\\u064b-\\u065f\\u0670\\u06d6-\\u06dc\\u06df-\\u06e4\\u06e7\\u06e8\\u06ea-\\u06ed]+',
  ].join(''),
  'u',
);

export function splitTextToLines(text: string): string[] {
  return text.split(/\r\n|\r|\n/);
}
