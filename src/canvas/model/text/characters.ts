import { toArray } from 'lodash-es';

/**
 * The user-perceived characters of a text: letters with their combining marks, flags, and emoji with skin tones and
 * joiners stay whole.
 */
export function splitCharacters(text: string): string[] {
  const characters: string[] = toArray(text);
  if (!PARTS.test(text)) return characters;
  const joined: string[] = [];
  // Only between pictures does a joiner make one sign of whatever lies around it.
  for (const character of characters.flatMap(one => (one.includes(JOINER) && !PICTURE.test(one) ? [...one] : one))) {
    const before = joined.at(-1);
    const isPart =
      character.replace(PARTS, '') === '' ||
      (JOINS_NEXT.test(before ?? '') && JOINED.test(character)) ||
      TAMIL_SIGN.test(`${before}${character}`);
    if (before !== undefined && isPart) joined[joined.length - 1] += character;
    else joined.push(character);
  }
  return joined;
}

const JOINER = '\u200d';
const PICTURE = /\p{Extended_Pictographic}/u;

/**
 * What belongs to the letter before it, beyond a first accent: marks of any script, so that a font can put the vowels and
 * tones of Thai above each other, also in the two vowels that count as letters; the parts of Korean syllables, which file
 * names and texts of Macs hold apart; and the selectors that choose between the forms of a Chinese character, which
 * family names need.
 */
const PARTS = /[\p{M}\u0e33\u0eb3\u1160-\u11ff\u200d]+/u;

/**
 * In the scripts of India, Burma and Cambodia, this sign writes the next consonant together with the one before it; in
 * that of Sri Lanka only with a joiner, and in Tamil in two signs alone.
 */
const JOINS_NEXT = /(?:[\u094d\u09cd\u0a4d\u0acd\u0b4d\u0c4d\u0ccd\u0d4d\u1039\u17d2]\u200d?|\u0dca\u200d)$/;
const TAMIL_SIGN = /^(?:\u0b95\u0bcd\u0bb7|[\u0bb6\u0bb8]\u0bcd\u0bb0)$/;
const JOINED = /^[\u0900-\u0dff\u1000-\u109f\u1780-\u17ff]/;

export function splitTextToLines(text: string): string[] {
  return text.split(/\r\n|\r|\n/);
}

/** Words as other programs copy them: what parts their cells and lines is no letter here, and words would run together. */
export function readCopiedWords(text: string): string {
  return text.replace(/\r\n?|[\v\f\u0085\u2028\u2029]/g, '\n').replaceAll('\t', ' ');
}
