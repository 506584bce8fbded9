import { toArray } from 'lodash-es';

/**
 * The user-perceived characters of a text: letters with their combining marks, flags, and emoji with skin tones and
 * joiners stay whole.
 */
export function splitCharacters(text: string): string[] {
  return toArray(text);
}

export function splitTextToLines(text: string): string[] {
  return text.split(/\r\n|\r|\n/);
}
