import { toArray } from 'lodash-es';

/**
 * The user-perceived characters of a text: letters with their combining marks, flags, and emoji with skin tones and
 * joiners stay whole.
 */
export function splitCharacters(text: string): string[] {
  const characters: string[] = toArray(text);
  if (!VOWEL_SIGNS.test(text)) return characters;
  const joined: string[] = [];
  for (const character of characters)
    if (joined.length && character.replace(VOWEL_SIGNS, '') === '') joined[joined.length - 1] += character;
    else joined.push(character);
  return joined;
}

/** The marks of Hebrew and Arabic, which stand on the letter before them. */
const VOWEL_SIGNS =
  /[\u0591-\u05bd\u05bf\u05c1\u05c2\u05c4\u05c5\u05c7\u0610-\u061a\u064b-\u065f\u0670\u06d6-\u06dc\u06df-\u06e4\u06e7\u06e8\u06ea-\u06ed]+/;

export function splitTextToLines(text: string): string[] {
  return text.split(/\r\n|\r|\n/);
}
