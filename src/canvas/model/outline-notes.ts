import { PathData } from '@/geometry/path-data';
import { deepCopy } from './deep-copy';
import { followRings, ringsOf, type Ring } from './outline-rings';

/** What a machine notes on single closed outlines of an element, such as lead lines: `ring` says on which of them. */
interface OutlineNote {
  ring: number;
}
type CustomData = Record<string, unknown> | undefined;

const isNotes = (value: unknown): value is OutlineNote[] =>
  Array.isArray(value) && value.length > 0 && value.every(note => Number.isInteger((note as OutlineNote)?.ring));

const notesOf = (customData: CustomData) =>
  Object.entries(customData ?? {}).filter((entry): entry is [string, OutlineNote[]] => isNotes(entry[1]));

const renumber = (notes: readonly OutlineNote[], find: (ring: number) => number | undefined): OutlineNote[] =>
  notes.flatMap(note => {
    const ring = find(note.ring);
    return ring === undefined ? [] : { ...deepCopy(note), ring };
  });

/** An element before its path was changed. Undo may bring outlines back that are gone by now. */
export interface NotedPath {
  customData: CustomData;
  /** Each outline as it was last seen, only where something is noted. */
  outlines?: readonly Ring[];
}

export const rememberNotes = (customData: CustomData, path: () => PathData): NotedPath => ({
  customData,
  ...(notesOf(customData).length && { outlines: ringsOf(path()) }),
});

/** After each step, since nobody finds an outline again that has been both reshaped and moved away. */
export function lookAgain(noted: NotedPath, path: () => PathData): NotedPath {
  const { outlines } = noted;
  if (!outlines) return noted;
  const now = ringsOf(path());
  const rings = followRings(outlines, now);
  return { ...noted, outlines: outlines.map((last, ring) => (rings.has(ring) ? now[rings.get(ring)!] : last)) };
}

/** What is noted on an element whose path has changed: notes go with their outline, and end with it. */
export function followOutlines({ customData, outlines }: NotedPath, after: () => PathData): CustomData {
  if (!outlines) return customData;
  const rings = followRings(outlines, ringsOf(after()));
  const moved = notesOf(customData).map(([key, notes]) => [key, renumber(notes, ring => rings.get(ring))]);
  return { ...customData, ...Object.fromEntries(moved) };
}

interface Part {
  customData?: CustomData;
  toPathData(): PathData;
}

/** What is noted on a path that holds those of these elements, one behind the other. */
export function joinNotes(elements: readonly Part[]): CustomData {
  if (!elements.some(({ customData }) => notesOf(customData).length)) return undefined;
  const joined: Record<string, OutlineNote[]> = {};
  let before = 0;
  for (const element of elements) {
    const start = before;
    for (const [key, notes] of notesOf(element.customData))
      joined[key] = [...(joined[key] ?? []), ...renumber(notes, ring => start + ring)];
    before += ringsOf(element.toPathData()).length;
  }
  return joined;
}

/** The same for a path that was made of others before: what was noted on those is gone. */
export function renewNotes(customData: CustomData, elements: readonly Part[]): CustomData {
  const joined = joinNotes(elements);
  const former = notesOf(customData).map(([key]) => [key, []]);
  return former.length || joined ? { ...customData, ...Object.fromEntries(former), ...joined } : customData;
}

/** What is noted on each part of a path, once it is an element of its own. */
export function divideNotes(customData: CustomData, parts: () => readonly PathData[]): CustomData[] {
  const noted = notesOf(customData);
  if (!noted.length) return [];
  let before = 0;
  return parts().map(part => {
    const start = before;
    before += ringsOf(part).length;
    const end = before;
    const isIn = (ring: number) => ring >= start && ring < end;
    return Object.fromEntries(
      noted.map(([key, notes]) => [key, renumber(notes, ring => (isIn(ring) ? ring - start : undefined))]),
    );
  });
}

/** The same for elements that together take the place of another one, each as it lies there. */
export function handOnNotes(noted: NotedPath, parts: readonly PathData[]): CustomData[] {
  const whole = () => new PathData().addString(parts.join(''));
  return divideNotes(followOutlines(noted, whole), () => parts);
}
