import createBidi from 'bidi-js';
import { splitCharacters } from './characters';

/** The characters of one line as they are drawn. All lists follow the order in which they were typed. */
export interface LineForms {
  characters: readonly string[];
  /** What each is drawn as, the key of its glyph; empty for one that is part of the sign before it. */
  forms: readonly string[];
  /** Their indices from the left to the right. */
  order: readonly number[];
  isRightToLeft(index: number): boolean;
}

const NEEDS_ARRANGING = /[\u0590-\u08ff\u200f\u202a-\u202e\u2066-\u2069\ufb1d-\ufdff\ufe70-\ufefc]/;

/** Says what a letter beside it would say: that both are written in one stroke. */
const JOINER = '\u200d';
const LAM = /^\u0644/;
const ALEF = /^[\u0622\u0623\u0625\u0627]/;
/** Letters that end a stroke, and those that also begin one. */
const ENDS_STROKE =
  /^[\u0622-\u0625\u0627\u0629\u062f-\u0632\u0648\u0671-\u0673\u0675-\u0677\u0688-\u0699\u06c0\u06c3-\u06cb\u06cd\u06cf\u06d2\u06d3\u06d5\u06ee\u06ef\u0759-\u075b\u076b\u076c\u0771\u0773\u0774\u0778\u0779\u08aa-\u08ac\u08ae\u08b1\u08b2\u08b9]/;
const GOES_ON =
  /^[\u0620\u0626\u0628\u062a-\u062e\u0633-\u0647\u0649\u064a\u066e\u066f\u0678-\u0687\u069a-\u06bf\u06c1\u06c2\u06cc\u06ce\u06d0\u06d1\u06fa-\u06fc\u06ff\u0750-\u0758\u075c-\u076a\u076d-\u0770\u0772\u0775-\u0777\u077a-\u077f\u08a0-\u08a9\u08af\u08b0\u08b3\u08b4\u08b6-\u08b8\u08ba-\u08c7\u200d]/;

const isJoined = (before = '', after = '') => GOES_ON.test(before) && (GOES_ON.test(after) || ENDS_STROKE.test(after));

let bidi: ReturnType<typeof createBidi> | undefined;

function arrange(line: string, characters: readonly string[]): LineForms {
  bidi ??= createBidi();
  const embedding = bidi.getEmbeddingLevels(line);
  const mirrored = bidi.getMirroredCharactersMap(line, embedding.levels);
  const starts: number[] = [];
  let length = 0;
  for (const character of characters) {
    starts.push(length);
    length += character.length;
  }
  const forms = characters.map((character, i) => {
    const before = isJoined(characters[i - 1], character);
    if (before && LAM.test(characters[i - 1]) && ALEF.test(character)) return '';
    const next = characters[i + 1];
    if (LAM.test(character) && next && ALEF.test(next)) return (before ? JOINER : '') + character + next;
    const form = mirrored.get(starts[i]) ?? character;
    return (before ? JOINER : '') + form + (isJoined(character, next) ? JOINER : '');
  });
  const indices = new Map(starts.map((start, i) => [start, i]));
  const order = bidi.getReorderedIndices(line, embedding).flatMap(start => indices.get(start) ?? []);
  return { characters, forms, order, isRightToLeft: index => (embedding.levels[starts[index]] ?? 0) % 2 === 1 };
}

const isWithinStroke = (form = '') => !form || form.startsWith(JOINER);

/** Words, or parts of them, that are written in one stroke, by the index of their first letter. */
function* strokesIn({ characters, forms }: LineForms): Generator<[number, string]> {
  for (let i = 0; i < forms.length; i++) {
    const begin = i;
    while (i + 1 < forms.length && isWithinStroke(forms[i + 1])) i++;
    if (i > begin) yield [begin, characters.slice(begin, i + 1).join('')];
  }
}

function withStrokes(line: LineForms, drawn: Readonly<Record<string, unknown>>): LineForms {
  const strokes = [...strokesIn(line)].filter(([, stroke]) => drawn[stroke]);
  if (!strokes.length) return line;
  const forms = [...line.forms];
  for (const [begin, stroke] of strokes) {
    forms[begin] = stroke;
    for (let i = begin + 1; i < forms.length && isWithinStroke(line.forms[i]); i++) forms[i] = '';
  }
  return { ...line, forms };
}

/** Fonts whose letters hang from one another draw each of these as one. */
export const strokesOfLine = (line: string): string[] =>
  NEEDS_ARRANGING.test(line) ? [...strokesIn(formsOfLine(line))].map(([, stroke]) => stroke) : [];

/** A text is laid out by several functions, one after the other. */
let last: { line: string; arranged: LineForms } | undefined;

/**
 * The order and the forms that a script asks for: Hebrew and Arabic run from right to left, and Arabic letters take the
 * form that joins them with their neighbours. Of `drawn`, whole strokes come before single letters.
 */
export function formsOfLine(line: string, drawn?: Readonly<Record<string, unknown>>): LineForms {
  if (drawn) return NEEDS_ARRANGING.test(line) ? withStrokes(formsOfLine(line), drawn) : formsOfLine(line);
  if (last?.line === line) return last.arranged;
  const characters = splitCharacters(line);
  const arranged = NEEDS_ARRANGING.test(line)
    ? arrange(line, characters)
    : { characters, forms: characters, order: characters.map((_, i) => i), isRightToLeft: () => false };
  last = { line, arranged };
  return arranged;
}
